// The entries of a table of contents: a title, often a row of dots, and a page number at the right edge.
import type { Glyph, Line } from '../model'
import { LEADER } from './patterns'

const PAGE_NUMBER = /^(?:\d{1,4}|[ivxlc]{1,7})$/
const MIN_ENTRIES = 3
const MIN_NUMBER_GAP_EM = 1.5

/** Returns how many lines, from `start` on, are entries without dots. Their numbers end at one edge, and rise. */
export function countPlainEntries(lines: readonly Line[], start: number): number {
  const first = lines[start]
  let [end, highest] = [start, 0]
  for (let line = first; line && first; line = lines[end]) {
    const number = plainNumberOf(line)
    const isAligned = Math.abs(line.right - first.right) < 1.5
    if (!number || !isAligned || Number(number) < highest) break
    highest = Number(number) || highest
    end++
  }
  return end - start < MIN_ENTRIES ? 0 : end - start
}

/** Returns the row of dots and the page number, or undefined if the line doesn't end an entry. */
export function entryEndOf(line: Line, isPlainEntry = false): { dots: Glyph[]; number: Glyph[] } | undefined {
  const text = isPlainEntry ? plainNumberOf(line) : LEADER.exec(line.text)?.[0]
  const length = text?.replace(/\s/g, '').length ?? 0
  if (!length || length >= line.glyphs.length) return undefined
  const glyphs = line.glyphs.slice(-length)
  const isDot = ({ text }: Glyph) => /^[.·…]$/.test(text)
  return { dots: glyphs.filter(isDot), number: glyphs.filter((glyph) => !isDot(glyph)) }
}

function plainNumberOf({ segments, size }: Line): string | undefined {
  const [before, last] = segments.slice(-2)
  const isApart = before && last && last.left - before.right > size * MIN_NUMBER_GAP_EM
  return isApart && /\p{L}{2}/u.test(before.text) && PAGE_NUMBER.test(last.text) ? last.text : undefined
}
