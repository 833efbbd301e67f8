// Stores the passages of documents with their vectors. Each model has a folder, because vectors of two models can't be
// compared, and each document has a file in it.
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { textOf } from '../../../base/values'
import type { OpenRecord } from '../../../bridge/records'
import {
  appLogger,
  ensureFolder,
  entryOf,
  getAppPaths,
  inSlices,
  isDamagedCopy,
  isUnplacedFile,
  loadJson,
  removeFile,
  updateJson,
  writeJson,
} from '../../host'
import { migrateLegacyVectors } from './legacy-vectors'
import { cacheVectors, readVectors, type VectorRecord } from './vector-cache'

export interface VectorHit {
  text: string
  metadata: OpenRecord
  similarity: number
}

export interface SearchOptions {
  /** The number of passages for each document. */
  topK?: number
  threshold?: number
  /** If this is missing, all documents of the model are searched. */
  fileIds?: string[]
}

export async function openVectorStore(modelKey: string): Promise<VectorStore> {
  const base = getAppPaths().vector.path
  await ensureFolder(base)
  await migrateLegacyVectors(base)
  const folder = join(base, ...modelKey.split('/').map(folderName))
  await ensureFolder(folder)
  return new VectorStore(folder)
}

const DEFAULT_TOP_K = 5
const DEFAULT_THRESHOLD = 0.7
const MAX_LISTED_VECTORS = 100
/** Comparing this many vectors takes about a millisecond. The host can only answer requests when the loop pauses. */
const VECTORS_PER_SLICE = 200

/**
 * Names of models may contain characters that are not allowed in folder names, or parts such as ".." that lead to
 * another folder.
 */
const folderName = (part: string): string => part.replace(/[%<>:"\\|?*\p{Cc}]|[. ]$/gu, escaped) || '%'

const escaped = (character: string): string =>
  `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`

export class VectorStore {
  constructor(private readonly folder: string) {}

  hasVectorsForFile = async (fileId: string): Promise<boolean> => Boolean(await this.#readFirst(fileId))

  /** Returns the digest of the text from which the stored passages were made. */
  async readDigest(fileId: string): Promise<string> {
    return textOf((await this.#readFirst(fileId))?.metadata?.digest)
  }

  async replaceVectors(fileId: string, records: VectorRecord[]): Promise<void> {
    const path = this.#pathOf(fileId)
    await writeJson(path, records, 2)
    await cacheVectors(path, records)
  }

  /** Adds vectors to those that the document already has. */
  async addVectors(fileId: string, records: VectorRecord[]): Promise<void> {
    const path = this.#pathOf(fileId)
    const all = await updateJson<VectorRecord[]>(
      path,
      [],
      (stored) => [...stored, ...records],
      2,
      (path, missing) =>
        loadJson(path, missing).catch((error) => {
          if (!(error instanceof SyntaxError)) throw error
          appLogger.error(`Error reading existing vectors for ${fileId}:`, error)
          return missing
        }),
    )
    await cacheVectors(path, all)
  }

  /** Deletes the vectors of a document, and returns their number. Only tests call it so far. */
  async removeVectorsByFilePath(fileId: string): Promise<number> {
    const count = await this.getVectorCountForFile(fileId)
    await removeFile(this.#pathOf(fileId))
    return count
  }

  getVectorCountForFile = async (fileId: string): Promise<number> => (await this.#readAll(fileId)).length

  /** Returns whole documents only, so the last one may exceed the limit. Only tests call it so far. */
  async getAllVectorsForFiles(fileIds: string[], limit = MAX_LISTED_VECTORS): Promise<VectorHit[]> {
    const hits: VectorHit[] = []
    for (const fileId of fileIds) {
      if (hits.length >= limit) break
      for (const { text, metadata } of await this.#readAll(fileId))
        hits.push({ text, metadata, similarity: 1 })
    }
    return hits
  }

  /** Part of the store's public interface; only tests call it so far. */
  async getAllDocuments(): Promise<{ pageContent: string; metadata: OpenRecord }[]> {
    const documents: { pageContent: string; metadata: OpenRecord }[] = []
    for (const fileId of await this.#listFileIds()) {
      for (const { text, metadata } of await this.#readAll(fileId))
        documents.push({ pageContent: text, metadata: { ...metadata } })
    }
    return documents
  }

  /** Part of the store's public interface; only tests call it so far. */
  async clearVectors(): Promise<void> {
    const entries = await readdir(this.folder, { withFileTypes: true })
    for (const entry of entries) if (entry.isFile()) await removeFile(join(this.folder, entry.name))
    appLogger.info('Cleared all vectors from the database')
  }

  /** Returns the best passages of each document, the best first. Documents that can't be searched are left out. */
  async search(
    vector: number[],
    { topK = DEFAULT_TOP_K, threshold = DEFAULT_THRESHOLD, fileIds }: SearchOptions = {},
  ): Promise<VectorHit[]> {
    if (vector.length === 0) return []
    const hits: VectorHit[] = []
    for (const fileId of fileIds ?? (await this.#listFileIds()))
      hits.push(...(await this.#searchFile(fileId, vector, topK, threshold)))
    return hits
  }

  async #searchFile(fileId: string, vector: number[], topK: number, threshold: number): Promise<VectorHit[]> {
    const path = this.#pathOf(fileId)
    try {
      const hits: VectorHit[] = []
      for await (const { text, metadata, embedding } of inSlices(
        await readVectors(path),
        VECTORS_PER_SLICE,
      )) {
        const similarity = cosineSimilarity(embedding, vector)
        if (similarity >= threshold) hits.push({ text, metadata, similarity })
      }
      return hits.sort((a, b) => b.similarity - a.similarity).slice(0, topK)
    } catch (error) {
      appLogger.error(`Error searching in file ${path}:`, error)
      return []
    }
  }

  #readFirst = async (fileId: string): Promise<VectorRecord | undefined> => (await this.#readAll(fileId))[0]

  /** Returns an empty list when the document's file can't be read. */
  async #readAll(fileId: string): Promise<readonly VectorRecord[]> {
    try {
      return await readVectors(this.#pathOf(fileId))
    } catch (error) {
      appLogger.error(`Error reading the vectors of ${fileId}:`, error)
      return []
    }
  }

  /** Leaves out copies of damaged files, and subfolders, which belong to models whose names begin with this model's. */
  async #listFileIds(): Promise<string[]> {
    const entries = await readdir(this.folder, { withFileTypes: true })
    return entries
      .filter((entry) => entry.isFile() && !isUnplacedFile(entry.name) && !isDamagedCopy(entry.name))
      .map(({ name }) => name)
  }

  #pathOf = (fileId: string) => entryOf(this.folder, fileId)
}

/** Outside this module, only tests call it. */
export function cosineSimilarity(a: number[], b: number[]): number {
  if (a.length !== b.length) throw new Error('Vectors must have the same dimensions')
  let product = 0
  let squareA = 0
  let squareB = 0
  for (let i = 0; i < a.length; i++) {
    const x = a[i] as number
    const y = b[i] as number
    product += x * y
    squareA += x * x
    squareB += y * y
  }
  return squareA && squareB ? product / Math.sqrt(squareA * squareB) : 0
}
