// Stores the embeddings of a document's passages, once for each model.
import { stat } from 'node:fs/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { retryOnRateLimit } from '../../../base/rate-limit'
import type { OpenRecord } from '../../../bridge/records'
import { inSlices } from '../../host'
import { requestEmbeddings } from '../embedding'
import type { VectorRecord, VectorStore } from '../vectors'
import { type ChangingText, loadChangingText } from './changing-text'
import { splitText } from './chunks'
import type { LibraryDocument } from './library-documents'
import type { ModelChoice } from './model-choice'
import { type DocumentSource, loadSource } from './sources'

export interface ChunkOptions {
  /** The length of a passage in characters. */
  chunkSize: number
  chunkOverlap: number
  /** The number of passages in a request. */
  batchSize: number
}

export const defaultChunkOptions: ChunkOptions = { chunkSize: 1400, chunkOverlap: 200, batchSize: 24 }

const running = new Map<string, { count: Promise<number>; signal?: AbortSignal }>()

/** Returns the number of stored passages, which is 0 when the document has vectors already, or no text. */
export async function ensureDocumentEmbedded(
  choice: ModelChoice,
  store: VectorStore,
  document: LibraryDocument,
  options = defaultChunkOptions,
  signal?: AbortSignal,
): Promise<number> {
  const key = `${choice.modelKey}:${document.fileId}`
  for (let job = running.get(key); job; job = running.get(key)) {
    try {
      return await job.count
    } catch (error) {
      // When only the other request was stopped, this one has to do the work itself.
      if (!job.signal?.aborted) throw error
    }
  }
  const count = embedDocument(key, choice, store, document, options, signal).finally(() =>
    running.delete(key),
  )
  running.set(key, { count, signal })
  return count
}

/**
 * The state of files without text by path, so that a scan without a text layer is not read again for every question.
 */
const withoutText = new Map<string, string>()

async function embedDocument(
  key: string,
  choice: ModelChoice,
  store: VectorStore,
  document: LibraryDocument,
  { chunkSize, chunkOverlap, batchSize }: ChunkOptions,
  signal?: AbortSignal,
): Promise<number> {
  const changing = await loadChangingText(document)
  if (await isEmbedded(store, document, changing)) return 0
  const state = changing ? '' : await stateOf(document)
  if (state && withoutText.get(document.filePath) === state) return 0
  const source = changing ?? (await loadSource(document))
  const passages = await toPassages(document, source, chunkSize, chunkOverlap)
  if (passages.length === 0) {
    if (state) withoutText.set(document.filePath, state)
    else if (await store.hasVectorsForFile(document.fileId)) await store.replaceVectors(document.fileId, [])
    return 0
  }
  const texts = passages.map(({ text }) => text)
  const vectors = await embedTexts(key, choice, texts, batchSize, signal)
  const records = passages.flatMap((passage): VectorRecord[] => {
    const embedding = vectors.get(passage.text)
    return embedding ? [{ text: passage.text, embedding, metadata: passage.metadata }] : []
  })
  if (changing) await store.replaceVectors(document.fileId, records)
  else await store.addVectors(document.fileId, records)
  unfinished.delete(key)
  return records.length
}

/** Returns true when the document's passages can be searched. For a text that changes, they must also be up to date. */
export async function isEmbedded(
  store: VectorStore,
  document: LibraryDocument,
  changing?: ChangingText,
): Promise<boolean> {
  const text = changing ?? (await loadChangingText(document))
  return text
    ? (await store.readDigest(document.fileId)) === text.digest
    : store.hasVectorsForFile(document.fileId)
}

/**
 * Returns "" for a missing file. `parseData` is part of the state, because a conversion changes only the record and
 * not the file.
 */
async function stateOf({ filePath, parseData }: LibraryDocument): Promise<string> {
  const facts = await stat(filePath).catch(() => undefined)
  return facts ? `${facts.size} ${facts.mtimeMs} ${JSON.stringify(parseData)}` : ''
}

interface Passage {
  text: string
  metadata: OpenRecord
}

/** This many passages take about a millisecond. The host can only answer requests when the loop pauses. */
const PASSAGES_PER_SLICE = 100

async function toPassages(
  document: LibraryDocument,
  { pieces, source, sourceType, digest }: DocumentSource & { digest?: string },
  size: number,
  overlap: number,
): Promise<Passage[]> {
  const { fileId, workspaceId, fileName } = document
  const passages: Passage[] = []
  for (const piece of pieces) {
    for (const { text, lines } of splitText(piece.text, size, overlap)) {
      const chunkIndex = passages.length
      const metadata = {
        ...piece.metadata,
        loc: { ...(piece.metadata.loc as OpenRecord | undefined), lines },
        fileId,
        workspaceId,
        source,
        sourceType,
        fileName,
        chunkIndex,
        digest,
      }
      passages.push({ text, metadata })
      if (passages.length % PASSAGES_PER_SLICE === 0) await nextTurn()
    }
  }
  return passages
}

type Vectors = Map<string, number[]>

/** Vectors of failed jobs, the latest last. The user has paid for them, so the next attempt continues from there. */
const unfinished = new Map<string, Vectors>()
const MAX_UNFINISHED = 3 // The vectors of a textbook take 100 MB.

/** Returns the vectors by text. Texts for which the service returns no vector are missing. */
async function embedTexts(
  key: string,
  { service, modelId }: ModelChoice,
  texts: string[],
  batchSize: number,
  signal?: AbortSignal,
): Promise<Vectors> {
  const vectors: Vectors = unfinished.get(key) ?? new Map()
  unfinished.delete(key)
  unfinished.set(key, vectors)
  for (const oldest of [...unfinished.keys()].slice(0, -MAX_UNFINISHED)) unfinished.delete(oldest)

  const missing = await findMissing(texts, vectors)
  for (let start = 0; start < missing.length; start += batchSize) {
    signal?.throwIfAborted()
    const batch = missing.slice(start, start + batchSize)
    const embeddings = await retryOnRateLimit(
      () => requestEmbeddings(service, modelId, batch, 'document', signal),
      signal,
    )
    if (embeddings.length === 0) throw new Error(`"${modelId}" of ${service.name} answered without vectors`)
    for (const { index, embedding } of embeddings) {
      const text = batch[index]
      if (text !== undefined) vectors.set(text, embedding)
    }
  }
  return vectors
}

/** Returns the texts without a vector, each of them once. */
async function findMissing(texts: string[], vectors: Vectors): Promise<string[]> {
  const missing = new Set<string>()
  for await (const text of inSlices(texts, PASSAGES_PER_SLICE)) if (!vectors.has(text)) missing.add(text)
  return [...missing]
}
