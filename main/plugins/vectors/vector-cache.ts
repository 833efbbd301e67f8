// Caches the vectors of the documents that were searched last. Reading those of a textbook takes half a second,
// searching them a hundredth of that.
import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { OpenRecord } from '../../../bridge/records'
import { loadJson, settled } from '../../host'

export interface VectorRecord {
  text: string
  embedding: number[]
  metadata: OpenRecord
}

interface CacheEntry {
  /** Identifies the state of the file. */
  state: string
  bytes: number
  records: Promise<VectorRecord[]>
}

/** The limit for the total size of the cached files. In memory, vectors take less than half of that. */
const MAX_BYTES = 600_000_000

/** The cached vectors by path, the most recently used last. */
const cache = new Map<string, CacheEntry>()

/** Returns an empty list when there is no file. Callers share the list and must not change it. */
export async function readVectors(path: string): Promise<VectorRecord[]> {
  await settled(path)
  const facts = await stat(path).catch(() => undefined)
  if (!facts) return []
  const known = cache.get(path)
  const isCurrent = known?.state === stateOf(facts)
  return addToCache(path, facts, isCurrent ? known.records : loadJson<VectorRecord[]>(path, []))
}

/** Caches vectors that have just been written, because they are usually searched next. */
export const cacheVectors = async (path: string, records: VectorRecord[]): Promise<VectorRecord[]> =>
  addToCache(path, await stat(path), Promise.resolve(records))

function addToCache(path: string, facts: Stats, records: Promise<VectorRecord[]>): Promise<VectorRecord[]> {
  cache.delete(path)
  cache.set(path, { state: stateOf(facts), bytes: facts.size, records })
  records.catch(() => cache.delete(path))
  evictOldest()
  return records
}

const stateOf = ({ ino, mtimeMs, size }: Stats): string => `${ino} ${mtimeMs} ${size}`

function evictOldest() {
  let bytes = 0
  for (const entry of cache.values()) bytes += entry.bytes
  for (const [path, entry] of cache) {
    if (bytes <= MAX_BYTES) return
    cache.delete(path)
    bytes -= entry.bytes
  }
}
