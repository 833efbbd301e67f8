// Vectors of the documents that were searched last. To read those of a textbook takes half a second, to search them a
// hundredth of that.
import { stat } from 'node:fs/promises'
import { loadJson, settled } from '../../host'
import type { VectorRecord } from './vector-store'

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
  const stamp = `${facts.ino} ${facts.mtimeMs} ${facts.size}`
  const known = kept.get(path)
  kept.delete(path)
  const records = known?.stamp === stamp ? known.records : loadJson<VectorRecord[]>(path, [])
  kept.set(path, { stamp, bytes: facts.size, records })
  records.catch(() => kept.delete(path))
  forgetOldest()
  return records
}

function forgetOldest() {
  let bytes = 0
  for (const entry of kept.values()) bytes += entry.bytes
  for (const [path, entry] of kept) {
    if (bytes <= MOST_BYTES) return
    kept.delete(path)
    bytes -= entry.bytes
  }
}
