// Large lists that are read often stay parsed for a while. From outside this is no cache: each reading compares the
// file, so that a change by anybody is seen at once.
import { isEqual } from 'es-toolkit'
import { isRecord } from '../../../base/values'
import { stampOfFile } from './file-stamp'
import { loadJson, settled } from './json-file'

interface Kept {
  /** What tells this state of the file from any other. */
  stamp: string
  value: Promise<unknown>
  records: RecordsById
  timer: NodeJS.Timeout
}

/** A hundred thousand documents take some 300 MB: too much to hold on to when nobody asks any more. */
const KEPT_MS = 5 * 60 * 1000

const kept = new Map<string, Kept>()

/** Readers share the answer: it is never to be changed. `idField` tells the records of a list apart. */
export async function readKeptJson<T>(path: string, fallback: T, idField: string): Promise<T> {
  await settled(path)
  return loadKeptJson(path, fallback, idField)
}

/**
 * The equal record of a list that is kept, or the given one. A long list that comes back with few changes then takes
 * hardly any memory of its own: to free so much again holds up the host for up to a tenth of a second.
 */
export function keptRecord(record: unknown): unknown {
  for (const { records } of kept.values()) {
    const known = records.find(record)
    if (known) return known
  }
  return record
}

/** The same without waiting: for whoever stands in the file's queue already. */
export async function loadKeptJson<T>(path: string, fallback: T, idField: string): Promise<T> {
  const stamp = await stampOfFile(path)
  if (!stamp) return fallback
  const known = kept.get(path)
  const isCurrent = known?.stamp === stamp
  const records = isCurrent ? known.records : new RecordsById(idField)
  const value = isCurrent ? (known.value as Promise<T>) : loadSharing(path, fallback, records, known?.records)
  clearTimeout(known?.timer)
  const timer = setTimeout(() => kept.delete(path), KEPT_MS).unref()
  kept.set(path, { stamp, value, records, timer })
  value.catch(() => kept.delete(path))
  return value
}

/** Apart from `loadKeptJson`, whose timer would hold on to the earlier records as well. */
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

  /** The equal one, if there is one. */
  find(record: unknown): unknown {
    const known = isRecord(record) ? this.#records.get(record[this.idField]) : undefined
    return isEqual(known, record) ? known : undefined
  }
}
