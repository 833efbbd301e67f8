// The entries of a table of contents: a title, often a row of dots, and a page number, mostly at the right edge.
import { centerX } from '../box'
import type { Glyph, Line } from '../model'
import { inReadingOrder } from '../text/characters'
import { LEADER } from './patterns'

const PAGE_NUMBER = String.raw`(?:\d{1,4}|[ivxlc]{1,7})`
const ENDS_WITH_NUMBER = new RegExp(String.raw`\p{L}{2}.*\s(${PAGE_NUMBER})$`, 'u')
const MIN_ENTRIES = 3
const MIN_NUMBER_GAP_EM = 0.9
const MAX_GAP_DIFFERENCE_EM = 1
const EDGE_TOLERANCE_PT = 1.5
/** The names of parts and the first lines of long titles stand between entries. */
const MAX_LINES_BETWEEN = 4

interface Entry {
  line: Line
  at: number
  number: number
  gap: number
  /** Dots or a wide gap lead to the number. Without them only the entries around it tell it from a number in a text. */
  isClear: boolean
}

/** Returns the lines that end an entry without dots. The numbers rise, and end at one edge or follow their titles. */
export function findPlainEntries(lines: readonly Line[]): Set<Line> {
  const entries = lines.flatMap((line, at) => toEntry(line, at) ?? [])
  const lists: Entry[][] = []
  for (const [at, entry] of entries.entries()) {
    const list = lists.at(-1)
    const next = entries.slice(at + 1).find(({ isClear }) => isClear)
    if (list && follows(list.at(-1) as Entry, entry, next)) list.push(entry)
    else if (entry.isClear) lists.push([entry])
  }
  const contents = lists.filter((list) => list.filter(({ isClear }) => isClear).length >= MIN_ENTRIES)
  return new Set(contents.flat().flatMap(({ line }) => (LEADER.test(line.text) ? [] : line)))
}

/** Tells whether `line` may end the entry that begins above it. A short line names a part of the book instead. */
export const mayEndEntry = (above: Line, line: Line) => above.right > centerX(line)

/** Returns the row of dots and the page number, or undefined if the line doesn't end an entry. */
export function entryEndOf(line: Line, isPlainEntry = false): { dots: Glyph[]; number: Glyph[] } | undefined {
  const text = isPlainEntry ? ENDS_WITH_NUMBER.exec(line.text)?.[1] : LEADER.exec(line.text)?.[0]
  const length = text?.replace(/\s/g, '').length ?? 0
  if (!length || length >= line.glyphs.length) return undefined
  const glyphs = inReadingOrder(line.glyphs).slice(-length)
  const isDot = ({ text }: Glyph) => /^[.·…]$/.test(text)
  return { dots: glyphs.filter(isDot), number: glyphs.filter((glyph) => !isDot(glyph)) }
}

function toEntry(line: Line, at: number): Entry | undefined {
  const [before, last] = line.segments.slice(-2)
  const number = ENDS_WITH_NUMBER.exec(line.text)?.[1]
  if (!number) return undefined
  const gap = before && last?.text === number ? last.left - before.right : 0
  const isClear = gap > line.size * MIN_NUMBER_GAP_EM || LEADER.test(line.text)
  return { line, at, number: Number(number) || 0, gap, isClear }
}

function follows(before: Entry, entry: Entry, next: Entry | undefined): boolean {
  const distance = entry.at - before.at
  const isAligned = Math.abs(before.line.right - entry.line.right) < EDGE_TOLERANCE_PT
  const haveSameGap =
    before.isClear &&
    entry.isClear &&
    Math.abs(before.gap - entry.gap) < entry.line.size * MAX_GAP_DIFFERENCE_EM
  if (!(isAligned || haveSameGap) || entry.number < before.number || distance > MAX_LINES_BETWEEN + 1)
    return false
  return entry.isClear || (next ? entry.number <= next.number : distance === 1)
}
