// Retrieves the passages of the sources that match a query best.
import { pick, uniqBy } from 'es-toolkit'
import { restoreError } from '../../../../base/errors/coded-error'
import { isRecord } from '../../../../base/values'
import type { RetrievalHit, RetrieveContextsRequest } from '../../../../bridge/ai'
import {
  normalizeCitation,
  toNumber,
  toOptionalText,
  toRecords,
  toText,
  type WikiCitation,
} from '../../record'
import type { ReadyFile } from '../../store/sources'
import type { ReadOptions } from '../../store/types'
import type { Asker } from './ask'

/**
 * Sent to the host as the limit for a single passage.
 */
const MAX_HIT_CHARS = 1500
/** Overlapping passages begin with the same text, so only this much of it is compared. */
const COMPARED_CHARS = 160

export interface RetrievalLimits
  extends Pick<
    RetrieveContextsRequest,
    'topKPerFile' | 'maxChunksPerFile' | 'maxChunksTotal' | 'similarityThreshold'
  > {
  /**
   * Applied here after duplicates are removed; the other limits go to the host with the request.
   */
  maxHits: number
}

/** An `Asker` for questions about the documents of the workspace. */
export interface SourceAsker extends Asker {
  options: ReadOptions
}

/**
 * Unlike ask, which returns a failure as an answer, this throws when the host reports one.
 */
export async function retrieveHits(
  { host, job, options }: SourceAsker,
  files: ReadyFile[],
  query: string,
  { maxHits, ...limits }: RetrievalLimits,
): Promise<RetrievalHit[]> {
  const reply = await job.request(host, 'service', (signalId) =>
    host.plugin.retrieveContexts({
      query,
      signalId,
      files: files.map((file) => pick(file, ['fileId', 'name', 'path', 'workspaceId', 'classify'])),
      ...limits,
      chunkMaxChars: MAX_HIT_CHARS,
      ensureEmbeddings: true,
      ...normalizeRetrievalConfig(options.retrieval),
    }),
  )
  if (!reply.success) throw restoreError(reply.error, 'retrievalFailed')
  // Duplicates go before the cut. The other way round they would take up places, and fewer than
  // maxHits distinct passages might remain.
  return dedupeHits(normalizeRetrievalHits(reply.data.hits)).slice(0, maxHits)
}

/**
 * A hit needs a file id and a text, since both identify it in dedupeHits. A missing file name is
 * replaced by the file id.
 */
export const normalizeRetrievalHits = (hits: unknown): RetrievalHit[] =>
  toRecords(hits)
    .map((hit) => ({
      fileId: toText(hit.fileId),
      fileName: toText(hit.fileName) || toText(hit.fileId),
      text: toText(hit.text),
      source: toOptionalText(hit.source),
      locator: toOptionalText(hit.locator),
      similarity: toNumber(hit.similarity),
      rerankScore: toNumber(hit.rerankScore),
    }))
    .filter(({ fileId, text }) => fileId && text)

/**
 * The first of several equal passages stays, so the order of the hits decides which scores
 * survive.
 */
export const dedupeHits = (hits: RetrievalHit[]): RetrievalHit[] =>
  uniqBy(hits, ({ fileId, locator = '', text }) => `${fileId}:${locator}:${text.slice(0, COMPARED_CHARS)}`)

/**
 * The notes count from 1 in the order of the array, so the hits must already be in their final
 * order. A rerank score replaces the similarity even when it is 0.
 */
export const buildCitations = (hits: RetrievalHit[]): WikiCitation[] =>
  hits.map(({ text, rerankScore, similarity, ...hit }, index) =>
    normalizeCitation({
      ...hit,
      note: `[${index + 1}]`,
      similarity: rerankScore ?? similarity,
      chunkCount: 1,
      excerpts: [text],
    }),
  )

/** Reads the setting "qaRetrieval", which may be nested or one flat record. */
export function normalizeRetrievalConfig(settings: unknown) {
  // A nested value wins over its flat counterpart.
  const flat = toRecord(settings)
  const embedding = toRecord(flat.embedding)
  const rerank = toRecord(flat.rerank)
  // Only an explicit false switches reranking off; a missing setting leaves the ids in place.
  const isReranked = rerank.enabled !== false
  // A nested 0 also wins over a flat number and then counts as no limit given. Fractions are
  // rounded down, but not below 1: 3.7 becomes 3 and 0.5 becomes 1.
  const topN = toNumber(rerank.topN) ?? toNumber(flat.rerankTopN) ?? 0
  return {
    embeddingServiceId: toOptionalText(embedding.serviceId) ?? toOptionalText(flat.embeddingServiceId),
    embeddingModelId: toOptionalText(embedding.modelId) ?? toOptionalText(flat.embeddingModelId),
    rerankServiceId: isReranked
      ? (toOptionalText(rerank.serviceId) ?? toOptionalText(flat.rerankServiceId))
      : undefined,
    rerankModelId: isReranked
      ? (toOptionalText(rerank.modelId) ?? toOptionalText(flat.rerankModelId))
      : undefined,
    rerankTopN: topN > 0 ? Math.max(1, Math.floor(topN)) : undefined,
  }
}

/**
 * Turns anything that is no record into an empty one, so that nested settings can be read without
 * checks.
 */
const toRecord = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})
