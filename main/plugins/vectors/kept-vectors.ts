// Vectors of the documents that were searched last. To read those of a textbook takes half a second, to search them a
// hundredth of that.
import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { OpenRecord } from '../../../bridge/records'
import { loadJson, settled } from '../../host'

export interface VectorRecord {
  text: string
  embedding: number[]
  metadata: OpenRecord
}

interface Kept {
  /** What tells this state of the file from any other. */
  stamp: string
  bytes: number
  records: Promise<VectorRecord[]>
}

/** Of files; in memory a vector takes less than half of that. */
const MOST_BYTES = 600_000_000

/** The one used last stands at the end. */
const kept = new Map<string, Kept>()

/** Empty when there is no file. Never to be changed: others read the same list. */
export async function readVectors(path: string): Promise<VectorRecord[]> {
  await settled(path)
  const facts = await stat(path).catch(() => undefined)
  if (!facts) return []
  const known = kept.get(path)
  const isCurrent = known?.stamp === stampOf(facts)
  return keep(path, facts, isCurrent ? known.records : loadJson<VectorRecord[]>(path, []))
}

/** What has just been written is searched next. */
export const keepVectors = async (path: string, records: VectorRecord[]): Promise<VectorRecord[]> =>
  keep(path, await stat(path), Promise.resolve(records))

function keep(path: string, facts: Stats, records: Promise<VectorRecord[]>): Promise<VectorRecord[]> {
  kept.delete(path)
  kept.set(path, { stamp: stampOf(facts), bytes: facts.size, records })
  records.catch(() => kept.delete(path))
  forgetOldest()
  return records
}

const stampOf = ({ ino, mtimeMs, size }: Stats): string => `${ino} ${mtimeMs} ${size}`

function forgetOldest() {
  let bytes = 0
  for (const entry of kept.values()) bytes += entry.bytes
  for (const [path, entry] of kept) {
    if (bytes <= MOST_BYTES) return
    kept.delete(path)
    bytes -= entry.bytes
  }
}
