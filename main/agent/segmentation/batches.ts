// Splits a long transcript into batches that each fit into one request.
import { countChars, isSegmentBoundary, type TranscriptUnit } from './units'

export const MAX_UNITS_PER_BATCH = 80
export const MAX_CHARS_PER_BATCH = 1400

/** A cut is not moved back further than this, since smaller batches aren't worth a request. */
const MIN_UNITS_PER_BATCH = 9
const MIN_UNITS_TO_MOVE_CUT = 13
const MAX_UNITS_MOVED_BACK = 18

/** One or more consecutive units. */
export type SegmentBatch = [TranscriptUnit, ...TranscriptUnit[]]

/** Cuts after sentences and before long pauses where possible. */
export function planSegmentBatches(units: readonly TranscriptUnit[]): SegmentBatch[] {
  const batches: SegmentBatch[] = []
  let start = 0
  while (start < units.length) {
    const end = endOfBatch(units, start)
    batches.push(units.slice(start, end) as SegmentBatch)
    start = end
  }
  return batches
}

function endOfBatch(units: readonly TranscriptUnit[], start: number): number {
  let end = start
  let chars = 0
  for (const { text } of units.slice(start, start + MAX_UNITS_PER_BATCH)) {
    chars += countChars(text)
    if (end > start && chars > MAX_CHARS_PER_BATCH) break
    end++
  }
  if (end === units.length || end - start < MIN_UNITS_TO_MOVE_CUT) return end
  const earliest = Math.max(start + MIN_UNITS_PER_BATCH, end - MAX_UNITS_MOVED_BACK + 1)
  for (let cut = end; cut >= earliest; cut--) {
    const unit = units[cut - 1]
    if (unit && isSegmentBoundary(unit, units[cut])) return cut
  }
  return end
}

/**
 * Parses the batches that a model proposes, one "[first-last]" a line. Returns undefined unless they cover all units
 * in order.
 */
export function parseWindowPlan(
  answer: string,
  units: readonly TranscriptUnit[],
): SegmentBatch[] | undefined {
  const ranges = answer
    .split('\n')
    .flatMap((line) => {
      const numbers = /^\[(\d+)\s*-\s*(\d+)\]$/.exec(line.trim())?.slice(1).map(Number)
      return numbers ? [{ first: Math.min(...numbers), last: Math.max(...numbers) }] : []
    })
    .sort((a, b) => a.first - b.first)
  const batches: SegmentBatch[] = []
  let start = 0
  for (const { first, last } of ranges) {
    const end = units.findIndex(({ index }, position) => position >= start && index === last) + 1
    if (end <= start || units[start]?.index !== first) return undefined
    batches.push(units.slice(start, end) as SegmentBatch)
    start = end
  }
  return start === units.length ? batches : undefined
}
