// Finds the passages of a chat's documents that match its question.
import type { FileContext } from '../../../base/plugin/chat'
import { messageOf, textOf } from '../../../base/values'
import type { PluginChatConfig } from '../../../bridge/plugins'
import { appLogger } from '../../host'
import { requestEmbeddings } from '../embedding'
import { resolveEmbeddingService } from '../retrieval/model-choice'
import { openVectorStore } from '../vectors'

const MAX_PASSAGES_PER_FILE = 10
const MIN_SIMILARITY = 0.45

/**
 * Returns one entry for each file that has vectors, or none when nothing matches. A failed search finds nothing
 * either: the question is then answered from the whole files.
 */
export async function findPassages(
  query: string,
  fileIds: string[],
  config: PluginChatConfig,
  signal: AbortSignal,
): Promise<FileContext[]> {
  if (fileIds.length === 0) return []
  try {
    const found = await search(query, fileIds, config, signal)
    return found.some(({ text }) => text) ? found : []
  } catch (error) {
    if (!signal.aborted) appLogger.warn('[chat][embedding-search][failed]', { message: messageOf(error) })
    return []
  }
}

async function search(query: string, fileIds: string[], config: PluginChatConfig, signal: AbortSignal) {
  const { service, modelId, modelKey } = await resolveEmbeddingService({
    serviceId: config.embeddingServiceId || config.serviceId,
    modelId: config.embeddingModelId || config.modelId,
  })
  const [question] = await requestEmbeddings(service, modelId, [query], 'query', signal)
  if (!question) return []
  const store = await openVectorStore(modelKey)
  const found: FileContext[] = []
  for (const fileId of fileIds) {
    if (!(await store.hasVectorsForFile(fileId))) continue
    const hits = await store.search(question.embedding, {
      topK: MAX_PASSAGES_PER_FILE,
      threshold: MIN_SIMILARITY,
      fileIds: [fileId],
    })
    found.push({
      text: hits.map(({ text }) => text).join('\n'),
      fileName: textOf(hits[0]?.metadata.fileName),
    })
  }
  return found
}
