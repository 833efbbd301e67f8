// Requests embeddings: vectors whose directions are similar when the texts have a similar meaning.
import type { StoredAgentService } from '../../../bridge/ai'
import { askProvider } from './provider-request'

const TIMEOUT_MS = 120_000

export interface Embedding {
  /** The position of the text in the request. */
  index: number
  embedding: number[]
}

/** The result leaves out texts for which the service returns no complete vector. */
export async function requestEmbeddings(
  service: StoredAgentService,
  modelId: string,
  texts: string[],
  inputType: 'document' | 'query' = 'document',
  signal?: AbortSignal,
): Promise<Embedding[]> {
  const input = texts.filter(Boolean)
  if (input.length === 0) return []
  const items = await askProvider({
    service,
    path: '/embeddings',
    body: { model: modelId, input, input_type: inputType, encoding_format: 'float' },
    listNames: ['data', 'embeddings'],
    timeoutMs: TIMEOUT_MS,
    failure: 'Embedding request failed',
    signal,
  })
  return items
    .map(readEmbedding)
    .filter(({ embedding }) => embedding.length > 0)
    .sort((a, b) => a.index - b.index)
}

function readEmbedding(item: unknown, position: number): Embedding {
  const { index, embedding } = (item ?? {}) as { index?: unknown; embedding?: unknown }
  const values = [embedding, item].find(Array.isArray) ?? []
  const vector: number[] = values.every(Number.isFinite) ? values : values.map(toNumber)
  const place = toNumber(index)
  return {
    index: Number.isFinite(place) ? place : position,
    // A vector with a missing number can't be compared with others, so it is dropped.
    embedding: vector.every(Number.isFinite) ? vector : [],
  }
}

/** Unlike `Number`, this returns NaN for null and empty text. */
const toNumber = (value: unknown): number =>
  typeof value === 'number' || (typeof value === 'string' && value.trim()) ? Number(value) : Number.NaN
