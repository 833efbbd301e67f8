// Caches large parsed lists that are read often. Each read checks whether the file has changed, so that changes by
// other programs are seen at once.
import { isEqual } from 'es-toolkit'
import { isRecord } from '../../../base/values'
import { isAmbiguous, stampOfFile } from './file-stamp'
import { loadJson, settled } from './json-file'

interface CachedFile {
  /** The file's stamp when it was read. */
  stamp: string
  /** When this stamp was first seen. */
  seenSince: number
  /** Whether another version of the file may have the same stamp. */
  isDoubtful: boolean
  value: Promise<unknown>
  records: RecordsById
  timer: NodeJS.Timeout
}

/** A list of 100,000 documents takes some 300 MB, so it is released when nothing has read it for a while. */
const CACHE_MS = 5 * 60 * 1000

/** Versions that look the same are stored within a second, if the clocks of the computers agree. */
const DOUBTFUL_MS = 3000

const cache = new Map<string, CachedFile>()

/** Callers share the returned list and must not change it. `idField` is the field that identifies its records. */
export async function readCachedJson<T>(path: string, fallback: T, idField: string): Promise<T> {
  await settled(path)
  return loadCachedJson(path, fallback, idField)
}

/**
 * Returns the equal record of a cached list, or else the given one. A long list that the window sends back with few
 * changes then needs hardly any memory of its own, whose release would block the host for up to 0.1 seconds.
 */
export function findCachedRecord(record: unknown): unknown {
  for (const { records } of cache.values()) {
    const known = records.find(record)
    if (known) return known
  }
  return record
}

/** Like `readCachedJson`, but for callers within a write of the file, so it doesn't wait for pending ones. */
export async function loadCachedJson<T>(path: string, fallback: T, idField: string): Promise<T> {
  const stamp = await stampOfFile(path)
  if (!stamp) return fallback
  const known = cache.get(path)
  const isSameStamp = known?.stamp === stamp
  const isCurrent = isSameStamp && !known.isDoubtful
  const seenSince = isSameStamp ? known.seenSince : Date.now()
  const isDoubtful = isAmbiguous(stamp) && Date.now() - seenSince < DOUBTFUL_MS
  const records = isCurrent ? known.records : new RecordsById(idField)
  const value = isCurrent ? (known.value as Promise<T>) : loadSharing(path, fallback, records, known?.records)
  clearTimeout(known?.timer)
  const timer = setTimeout(() => cache.delete(path), CACHE_MS).unref()
  cache.set(path, { stamp, seenSince, isDoubtful, value, records, timer })
  value.catch(() => cache.delete(path))
  return value
}

/** A function of its own, because the timer in `loadCachedJson` would otherwise keep the earlier records in memory. */
function loadSharing<T>(path: string, fallback: T, records: RecordsById, earlier?: RecordsById): Promise<T> {
  return loadJson(path, fallback, (record) => records.add(earlier?.find(record) ?? record))
}

class RecordsById {
  readonly #records = new Map<unknown, unknown>()

  constructor(private readonly idField: string) {}

  add(record: unknown): unknown {
    if (isRecord(record)) this.#records.set(record[this.idField], record)
    return record
  }

  /** Returns the stored record that is equal to this one. */
  find(record: unknown): unknown {
    const known = isRecord(record) ? this.#records.get(record[this.idField]) : undefined
    return isEqual(known, record) ? known : undefined
  }
}
