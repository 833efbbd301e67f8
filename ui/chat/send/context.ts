// Gathers what the model reads with a question: passages found in documents, texts of documents, and marked passages.
import { sumBy } from 'es-toolkit'
import { CodedError, reasonOf, restoreError } from '../../../base/errors/coded-error'
import { promiseWithTimeout } from '../../../base/timeout'
import { messageOf } from '../../../base/values'
import type { ContextPayload, RetrieveContextsRequest } from '../../../bridge/ai'
import type { QARetrievalSettings } from '../../common/ai-services'
import { type AgentService, listSearchServices, pickPreferredServiceModel } from '../../common/ai-services'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { ChatContextFile, ChatMode, FileOmission, Omission } from '../types'
import type { RequestDocuments } from './documents'
import { shareSpace } from './share-space'

/**
 * Serves as the length asked of the host for each document, as the space that `shareSpace` divides
 * in `composeContext`, and as the limit for document texts while no model has refused a longer
 * one.
 */
export const PLUGIN_CONTEXT_MAX_CHARS = 30_000
const RETRIEVAL_TIMEOUT_MS = 30_000

/** Addresses both agents, which have tools to read documents, and models that see only the text after this. */
const INSTRUCTION =
  '以下 fileIndex 是用户为这个问题选定的文档。请优先在这些文档的范围内回答：下文给出的片段和正文可直接引用；' +
  '若可以使用工具，请用 doc.read(fileId) 直接阅读它们，不要先做全局的 doc.search 或 doc.list。' +
  '只有当这些文档中的证据不足时才可扩大范围，并说明原因。'

type Chunk = NonNullable<ContextPayload['retrievalChunks']>[number]
type FileText = NonNullable<ContextPayload['fileContexts']>[number]

/** The host may have shortened the text already; `totalChars` is its length before that. */
type ReadText = FileText & { totalChars: number }

export interface GatheredContext {
  /** The documents whose text or passages the model needs. */
  needed: ChatContextFile[]
  /**
   * A needed document that is neither here nor among the found passages is reported as unreadable
   * by `findOmission`.
   */
  texts: ReadText[]
  found: ContextPayload & { retrievalChunks: Chunk[] }
  /**
   * Stays undefined when no search was needed, and also when no embedding service is set, so
   * neither case is reported to the user as a failure.
   */
  searchFailure?: unknown
}

/** What a model accepts. It is known only after a longer text was refused. */
export interface TextLimit {
  /**
   * Stored with the omission, because `amountBefore` takes over a limit only for the model that it
   * belongs to.
   */
  model: string
  chars: number
}

export interface ContextSources {
  query: string
  /** Whether the question is about the whole text, for which single passages are not enough. */
  isAboutWholeText: boolean
  documents: RequestDocuments
  mode: ChatMode
  services: readonly AgentService[]
  retrieval: QARetrievalSettings
  /** The id under which the host can cancel the search. */
  signalId: string
  /**
   * Asked after each wait in `gatherContext`, so that a stopped question starts no further search
   * or reading.
   */
  isStopped(): boolean
}

/** Returns undefined when the question was stopped. */
export async function gatherContext(
  host: Sivu,
  sources: ContextSources,
): Promise<GatheredContext | undefined> {
  const { documents, mode } = sources
  const outside = await readTexts(host, documents.ofOutside)
  if (sources.isStopped()) return undefined
  const { chunks: retrievalChunks, failure: searchFailure } = await retrieve(host, sources)
  if (sources.isStopped()) return undefined

  // An agent reads documents itself. Other models know only what is sent to them.
  const searched = new Set(retrievalChunks.map(({ fileId }) => fileId))
  // In agent mode this is empty, so library documents are neither read here nor reported as
  // omitted. They still appear in `fileIndex`.
  const needed = mode === 'service' ? documents.ofLibrary : []
  // A document with passages is not read as well. With documents A and B and hits only in A, the
  // model gets the passages of A and the text of B. This must run after the search, whose result
  // decides what is read.
  const inside = await readTexts(
    host,
    needed.filter(({ fileId }) => !searched.has(fileId)),
  )
  if (sources.isStopped()) return undefined
  const fileIndex = documents.ofLibrary.map(({ fileId, fileName }) => ({ fileId, fileName }))
  return {
    needed: [...needed, ...documents.ofOutside],
    texts: [...inside, ...outside],
    found: { instruction: INSTRUCTION, fileIndex, retrievalChunks },
    searchFailure,
  }
}

/**
 * Adds the passages that the user has marked, and shortens the texts to the space that is left. The payload is undefined
 * when there is nothing to read.
 */
export function composeContext(
  { needed, texts, found, searchFailure }: GatheredContext,
  passages: string[],
  limit?: TextLimit,
): { payload?: ContextPayload; omissions: Omission[] } {
  // Marked passages are shortened before the document texts and count as part of `rest`
  // afterwards, so the documents share only what the passages leave. In the reverse order, long
  // documents could crowd out what the user marked.
  const textContexts = shortenPassages(passages, found)
  const rest = { ...found, textContexts }
  // Two bounds apply: the space for everything together, and the limit for document texts alone,
  // which is lower once the model has refused more. `totalChars` is taken out because it serves
  // only the omissions and is not part of the payload.
  const fileContexts = shareSpace(
    texts.map(({ totalChars, ...text }) => text),
    rest,
    PLUGIN_CONTEXT_MAX_CHARS,
    limit?.chars ?? PLUGIN_CONTEXT_MAX_CHARS,
  )
  const sent = { ...rest, fileContexts }
  // The instruction is not in this list, because it is present even when there is no document or
  // passage that it could refer to.
  const lists = [found.fileIndex, found.retrievalChunks, fileContexts, textContexts]
  const isEmpty = !lists.some((list) => list?.length)
  const omissions: Omission[] = needed.flatMap((file) => findOmission(file, texts, sent, limit) ?? [])
  const totalChars = passages.join('').length
  const sentChars = textContexts.join('').length
  // All passages share one entry, whose `fileId` is a fixed word and not the id of a document. If
  // 28,000 of 40,000 characters remain, those two sums are stored. Without a `model` in the entry,
  // `amountBefore` skips it, so this shortening does not limit later questions.
  if (sentChars < totalChars) {
    const fileName = storeMessage('sivu67', '文本内容')
    omissions.push({ fileId: 'passages', fileName, kind: 'shortened', sentChars, totalChars })
  }
  if (searchFailure) omissions.push({ kind: 'search', reason: reasonOf(searchFailure) })
  return { payload: isEmpty ? undefined : sent, omissions }
}

function shortenPassages(passages: string[], found: ContextPayload): string[] {
  const texts = passages.map((content) => ({ fileId: '', fileName: '', content }))
  const shortened = shareSpace(texts, found, PLUGIN_CONTEXT_MAX_CHARS, PLUGIN_CONTEXT_MAX_CHARS)
  return shortened.map(({ content }) => content)
}

function findOmission(
  { fileId, fileName }: ChatContextFile,
  texts: ReadText[],
  sent: { retrievalChunks: Chunk[]; fileContexts: FileText[] },
  limit: TextLimit | undefined,
): FileOmission | undefined {
  // Passages are checked first, since a document that has some was not read and would otherwise
  // look unreadable. Two passages of 800 and 1,150 characters give a `sentChars` of 1,950.
  const isOfFile = (part: { fileId: string }) => part.fileId === fileId
  const passageChars = sumBy(sent.retrievalChunks.filter(isOfFile), ({ text }) => text.length)
  if (passageChars) return { fileId, fileName, kind: 'passages', sentChars: passageChars }
  const totalChars = texts.find(isOfFile)?.totalChars
  if (totalChars === undefined) return { fileId, fileName, kind: 'unreadable' }
  // Compared with the length before the host's own cut. For a document of 80,000 characters, of
  // which the host returned 30,000 and 15,000 are sent, the entry says 15,000 of 80,000. A text
  // that got no space at all counts as 0.
  const sentChars = sent.fileContexts.find(isOfFile)?.content.length ?? 0
  if (sentChars >= totalChars) return undefined
  const refused = limit && { model: limit.model, limitChars: limit.chars }
  return { fileId, fileName, kind: 'shortened', sentChars, totalChars, ...refused }
}

async function readTexts(host: Sivu, files: ChatContextFile[]): Promise<ReadText[]> {
  // The documents are read at the same time. `readText` catches its errors, so one failed document
  // does not reject the whole list.
  const texts = await Promise.all(files.map((file) => readText(host, file)))
  return texts.filter((text) => text !== undefined)
}

async function readText(host: Sivu, file: ChatContextFile): Promise<ReadText | undefined> {
  const { fileId, fileName, path = '', workspaceId = '', classify } = file
  try {
    const answer = await host.plugin.getDocumentContext(
      { fileId, name: fileName, path, workspaceId, classify },
      { maxChars: PLUGIN_CONTEXT_MAX_CHARS },
    )
    if (!answer.success) return undefined
    const content = answer.data.text?.trim()
    // A text of nothing but white space is treated like a failed reading, so the document is
    // reported instead of being sent empty.
    return content ? { fileId, fileName, content, totalChars: answer.data.fullLength } : undefined
  } catch (error) {
    console.error('[chat][external-context][extract-failed]', { fileId, fileName, path }, error)
    return undefined
  }
}

/** When the search fails or takes too long, the question is sent without passages, and the failure is returned. */
async function retrieve(
  host: Sivu,
  { query, documents, services, retrieval, signalId, isAboutWholeText }: ContextSources,
): Promise<{ chunks: Chunk[]; failure?: unknown }> {
  // Documents without `classify` are not searched. In service mode they are then read in full,
  // like those without a hit.
  const files = documents.ofLibrary.flatMap(({ fileId, fileName: name, path = '', workspaceId, classify }) =>
    classify ? { fileId, name, path, workspaceId, classify } : [],
  )
  const isSearchNeeded = retrieval.enabled && files.length && !isAboutWholeText
  if (!isSearchNeeded) return { chunks: [] }
  const request = toRequest(query, files, services, retrieval)
  if (!request) {
    // A missing embedder is a failure only if the settings name a service. Otherwise the search is
    // skipped silently.
    const isServiceChosen = Boolean(retrieval.embedding.serviceId)
    return { chunks: [], failure: isServiceChosen ? new CodedError('noEmbeddingService', {}) : undefined }
  }
  try {
    const answer = await promiseWithTimeout(
      host.plugin.retrieveContexts({ ...request, signalId }),
      RETRIEVAL_TIMEOUT_MS,
      new CodedError('searchTimedOut', {}),
    )
    // Thrown so that a refused search takes the same way through the catch as a timeout.
    if (!answer.success) throw restoreError(answer.error, 'retrievalFailed')
    return { chunks: normalizeRetrievalChunkHints(answer.data.hits) }
  } catch (error) {
    const fileIds = files.map(({ fileId }) => fileId)
    console.warn('[chat][retrieval][skipped]', fileIds, messageOf(error))
    return { chunks: [], failure: error }
  }
}

/** Returns undefined when no service can search. */
function toRequest(
  query: string,
  files: RetrieveContextsRequest['files'],
  services: readonly AgentService[],
  { embedding, rerank }: QARetrievalSettings,
): RetrieveContextsRequest | undefined {
  const pick = (type: 'embedding' | 'rerank', wanted: { serviceId: string; modelId: string }) =>
    pickPreferredServiceModel(listSearchServices(services, type), wanted.serviceId, wanted.modelId)
  const embedder = pick('embedding', embedding)
  if (!embedder) return undefined
  // Reranking is optional: without a reranker its three fields are left out and the search still
  // runs, while a missing embedder ends it.
  const reranker = rerank.enabled ? pick('rerank', rerank) : null
  return {
    query,
    files,
    topKPerFile: 4,
    maxChunksPerFile: 2,
    maxChunksTotal: 6,
    similarityThreshold: 0.45,
    chunkMaxChars: 1200,
    ensureEmbeddings: true,
    embeddingServiceId: embedder.service.id,
    embeddingModelId: embedder.model.id,
    ...(reranker && {
      rerankServiceId: reranker.service.id,
      rerankModelId: reranker.model.id,
      rerankTopN: rerank.topN,
    }),
  }
}

function normalizeRetrievalChunkHints(hits: unknown): Chunk[] {
  if (!Array.isArray(hits)) return []
  // Hits without an id or text must be dropped. An empty one would mark its document as searched,
  // and `gatherContext` would then not read its text.
  return hits.flatMap((hit: Partial<Chunk> | null) => {
    const fileId = hit?.fileId?.trim()
    const text = hit?.text?.trim()
    if (!hit || !fileId || !text) return []
    return {
      fileId,
      fileName: hit.fileName?.trim() || fileId,
      text,
      similarity: Number.isFinite(hit.similarity) ? hit.similarity : undefined,
      locator: hit.locator?.trim() || undefined,
    }
  })
}
