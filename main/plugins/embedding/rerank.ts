// Asks a reranking service how well each of the given texts answers a question.
import type { StoredAgentService } from '../../../bridge/ai'
import type { OpenRecord } from '../../../bridge/records'
import { askProvider } from './provider-request'

const TIMEOUT_MS = 45_000

export interface Ranking {
  /** The position of the text in the request. */
  index: number
  score: number
}

/** Returns the results with the best first. */
export async function requestRerank(
  service: StoredAgentService,
  modelId: string,
  query: string,
  documents: string[],
  topN?: number,
  signal?: AbortSignal,
): Promise<Ranking[]> {
  if (!query.trim() || documents.length === 0) return []
  const items = await askProvider({
    service,
    path: '/rerank',
    body: { model: modelId, query: query.trim(), documents, top_n: topN },
    listNames: ['results', 'data'],
    timeoutMs: TIMEOUT_MS,
    failure: 'Rerank request failed',
    signal,
  })
  return (items as OpenRecord[])
    .map((item, position) => ({
      index: finite(item?.index ?? item?.document_index, position),
      score: finite(item?.score ?? item?.relevance_score, 0),
    }))
    .filter(({ index }) => Object.hasOwn(documents, index))
    .sort((a, b) => b.score - a.score)
}

function finite(value: unknown, otherwise: number): number {
  const number = Number(value ?? otherwise)
  return Number.isFinite(number) ? number : otherwise
}
