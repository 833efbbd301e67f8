// Finds the passages of the given documents that are most similar to a question.

import { cutText } from '../../../base/cut-text'
import { textOf } from '../../../base/values'
import type { RetrievalHit, RetrievalResult, RetrieveContextsRequest } from '../../../bridge/ai'
import { appLogger } from '../../host'
import { requestEmbeddings, requestRerank } from '../embedding'
import { openVectorStore } from '../vectors'
import { ensureDocumentEmbedded } from './embed-document'
import { findLibraryDocuments, usableFiles } from './library-documents'
import { describeChunkLocation } from './locator'
import { type ModelChoice, resolveEmbeddingService, resolveRerankService } from './model-choice'

/**
 * Runs the search in a fixed order: embed what is missing, find candidates by similarity, rerank
 * them, then apply the limits and group. An error in embedding or searching rejects the call,
 * whereas a failed reranking is only reported in `rerank`.
 */
export async function retrieveContexts(
  request: RetrieveContextsRequest,
  signal: AbortSignal,
): Promise<RetrievalResult> {
  const query = textOf(request.query)
  const files = usableFiles(request.files)
  const limits = readLimits(request)
  const stats = { queryLength: query.length, fileCount: files.length }
  appLogger.info('[plugin:retrieve-contexts][request]', { ...stats, ...limits, ...choicesOf(request) })
  // Returns before a model is chosen, so an empty request succeeds even when no embedding service
  // is set up.
  if (!query || files.length === 0) return { hits: [], grouped: [], stats: { ...stats, hitCount: 0 } }

  const choice = await resolveEmbeddingService({
    serviceId: request.embeddingServiceId,
    modelId: request.embeddingModelId,
  })
  const candidates = await findCandidates(query, request, choice, limits, signal)
  const { hits: ranked, rerank } = await rerankHits(query, candidates, request, signal)
  // The limits come after the reranking, so a passage with a low similarity can still move up and
  // be kept.
  const hits = capHits(ranked, limits)
  const grouped = groupHits(hits)

  const { topKPerFile, maxChunksPerFile, maxChunksTotal, similarityThreshold } = limits
  const result: RetrievalResult = {
    hits,
    grouped,
    stats: {
      ...stats,
      hitCount: hits.length,
      groupedCount: grouped.length,
      topKPerFile,
      maxChunksPerFile,
      maxChunksTotal,
      similarityThreshold,
    },
    embedding: { serviceId: choice.service.id, modelId: choice.modelId, modelKey: choice.modelKey },
    rerank,
  }
  const { modelKey } = choice
  appLogger.info('[plugin:retrieve-contexts][response]', { ...result.stats, modelKey, rerank })
  return result
}

type Limits = ReturnType<typeof readLimits>

/**
 * Missing or unusable limits get defaults. A threshold of 0 is finite and therefore kept, while a
 * count of 0 is replaced by its default.
 */
const readLimits = (request: RetrieveContextsRequest) => ({
  topKPerFile: countOf(request.topKPerFile, 8),
  maxChunksPerFile: countOf(request.maxChunksPerFile, 3),
  maxChunksTotal: countOf(request.maxChunksTotal, 12),
  similarityThreshold: Number.isFinite(request.similarityThreshold)
    ? (request.similarityThreshold as number)
    : 0.4,
  chunkMaxChars: countOf(request.chunkMaxChars, 1800, 300),
})

/**
 * With a default of 8, 2.9 gives 2, -5 gives 1, and 0 or "abc" gives 8. A `chunkMaxChars` of 100
 * is raised to its minimum of 300.
 */
const countOf = (value: unknown, otherwise: number, least = 1): number =>
  Math.max(least, Math.trunc(Number(value) || otherwise))

const choicesOf = (request: RetrieveContextsRequest) => ({
  ensureEmbeddings: request.ensureEmbeddings !== false,
  embeddingServiceId: request.embeddingServiceId,
  embeddingModelId: request.embeddingModelId,
  rerankServiceId: request.rerankServiceId,
  rerankModelId: request.rerankModelId,
  rerankTopN: request.rerankTopN,
})

/** Returns the hits with the best first. */
async function findCandidates(
  query: string,
  { files, ensureEmbeddings }: RetrieveContextsRequest,
  choice: ModelChoice,
  { topKPerFile, similarityThreshold, chunkMaxChars }: Limits,
  signal: AbortSignal,
): Promise<RetrievalHit[]> {
  const documents = await findLibraryDocuments(files)
  const store = await openVectorStore(choice.modelKey)
  // With `false` nothing is embedded, and the search sees only vectors that are stored already,
  // which may be older than an edited text.
  if (ensureEmbeddings !== false) {
    for (const document of documents) {
      signal.throwIfAborted()
      // `undefined` selects the default chunk options.
      await ensureDocumentEmbedded(choice, store, document, undefined, signal)
    }
  }
  // The question must be embedded by the same model as the documents, because vectors of different
  // models can't be compared.
  const [embedded] = await requestEmbeddings(choice.service, choice.modelId, [query], 'query', signal)
  if (!embedded) throw new Error('Failed to generate query embedding')

  // Files with the same id become one entry, and the last of them supplies the name and path used
  // below.
  const byId = new Map(documents.map((document) => [document.fileId, document]))
  const found = await store.search(embedded.embedding, {
    topK: topKPerFile,
    threshold: similarityThreshold,
    fileIds: [...byId.keys()],
  })
  return found
    .flatMap(({ text, metadata, similarity }): RetrievalHit[] => {
      // Leaves out results that don't belong to a requested document or have no text. The name and
      // source stored with the vector come before those of the request.
      const document = byId.get(textOf(metadata.fileId))
      if (!document || !textOf(text)) return []
      const { fileId, fileName, sourcePath } = document
      return [
        {
          fileId,
          fileName: textOf(metadata.fileName) || fileName,
          text: shorten(text.trim(), chunkMaxChars),
          similarity,
          source: textOf(metadata.source) || sourcePath,
          locator: describeChunkLocation(metadata),
        },
      ]
    })
    .sort((a, b) => (b.similarity ?? 0) - (a.similarity ?? 0))
}

/**
 * The mark is added after the cut, so a shortened text can be longer than `length`. The reranker
 * gets this text too.
 */
const shorten = (text: string, length: number): string =>
  text.length <= length ? text : `${cutText(text, length)}\n...[chunk truncated]`

type Ranked = Required<Pick<RetrievalResult, 'hits' | 'rerank'>>

/** Keeps the original order when reranking fails. */
async function rerankHits(
  query: string,
  hits: RetrievalHit[],
  request: RetrieveContextsRequest,
  signal: AbortSignal,
): Promise<Ranked> {
  try {
    return await rerankBy(query, hits, request, signal)
  } catch (error) {
    // A stopped request has to end here; otherwise the abort would pass for a failed reranking and
    // the search would return hits.
    signal.throwIfAborted()
    const message = (error instanceof Error && error.message) || 'rerank failed'
    const { rerankServiceId, rerankModelId } = request
    appLogger.warn('[plugin:retrieve-contexts][rerank][failed]', { message, rerankServiceId, rerankModelId })
    return { hits, rerank: { applied: false, error: message } }
  }
}

async function rerankBy(
  query: string,
  hits: RetrievalHit[],
  { rerankServiceId, rerankModelId, rerankTopN = 0 }: RetrieveContextsRequest,
  signal: AbortSignal,
): Promise<Ranked> {
  // Fewer than two hits, no reranking model and an empty ranking all lead to this result, which is
  // not an error.
  const unchanged: Ranked = { hits, rerank: { applied: false } }
  if (hits.length < 2) return unchanged
  const choice = await resolveRerankService({ serviceId: rerankServiceId, modelId: rerankModelId })
  if (!choice) return unchanged
  // Without a positive, finite `rerankTopN` all hits are ranked. A fraction such as 0.5 becomes 1.
  const topN = rerankTopN > 0 && Number.isFinite(rerankTopN) ? countOf(rerankTopN, 1) : hits.length
  const texts = hits.map(({ text }) => text)
  const ranking = await requestRerank(choice.service, choice.modelId, query, texts, topN, signal)
  if (ranking.length === 0) return unchanged

  // Holds the hits that are not ranked yet, in their order by similarity. They follow the ranked
  // ones, so a small `topN` reorders the list without losing hits.
  const rest = new Set(hits)
  const ranked = ranking.flatMap(({ index, score }) => {
    const hit = hits[index]
    // An index outside the list gives no hit, and `delete` returns false for a repeated one, so no
    // hit appears twice.
    return hit && rest.delete(hit) ? [{ ...hit, rerankScore: score }] : []
  })
  const { service, modelId } = choice
  return {
    hits: [...ranked, ...rest],
    rerank: { applied: true, serviceId: service.id, modelId, totalCandidates: hits.length, topN },
  }
}

/**
 * Keeps the order and limits each file before the total. With limits of 3 and 4, hits from files
 * a, a, a, a, b give a, a, a, b; cutting to the total first would lose b.
 */
function capHits(hits: RetrievalHit[], { maxChunksPerFile, maxChunksTotal }: Limits): RetrievalHit[] {
  const taken = new Map<string, number>()
  return hits
    .filter(({ fileId }) => {
      const count = taken.get(fileId) ?? 0
      taken.set(fileId, count + 1)
      return count < maxChunksPerFile
    })
    .slice(0, maxChunksTotal)
}

/**
 * A `Map` keeps the order of insertion, so the groups are ordered by their best hit, and the hits
 * in a group keep their rank.
 */
function groupHits(hits: RetrievalHit[]): RetrievalResult['grouped'] {
  const groups = new Map<string, RetrievalResult['grouped'][number]>()
  for (const hit of hits) {
    const { fileId, fileName } = hit
    const group = groups.get(fileId) ?? { fileId, fileName, hits: [] }
    group.hits.push(hit)
    groups.set(fileId, group)
  }
  return [...groups.values()]
}
