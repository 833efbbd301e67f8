// Remarks beside the text. They would join its lines, so they are found first, and are read beside the paragraph next to them.
import { difference, minBy, partition } from 'es-toolkit'
import { areNear, type Box, boxAround, overlapX, overlapY, widthOf } from '../box'
import type { Block, BlockKind, Segment } from '../model'
import { mostCommon, shareOf } from '../statistics'
import { toBlock } from './blocks'
import { MIN_COLUMN_WIDTH_EM } from './columns'
import { isPageNumber } from './margins'
import { isCode, isProse, startsWithMark, usualEdges } from './segments'

const MIN_GAP_EM = 0.4
const MIN_WIDE_GAP_EM = 2
const MAX_WIDTH_EM = 12
const FLUSH_TOLERANCE_EM = 0.5
const MIN_TEXT_LINES = 3
/** Notes in smaller type than the text may fill a wide column. */
const MAX_SMALL_SIZE_RATIO = 0.95
const MAX_SMALL_WIDTH_EM = 18
const MAX_SMALL_WIDTH_RATIO = 0.6
const EDGE_TOLERANCE_PT = 1
const MIN_NOTE_WIDTH_EM = 8
/**
 * The name of a LaTeX command in the margin may be long, or stand close to a numbered line. Neither makes it the start of a
 * listing.
 */
const CODE_LINE = /^\S+ [^\\\d][^\\]*$/
const DATE = /^(?:\d{4}[./-]\d\d?[./-]\d\d?|\d\d?[./-]\d\d?[./-]\d{4})(?!\d)/

const TEXT_KINDS: readonly BlockKind[] = ['paragraph', 'listItem', 'reference', 'code']

const isDate = ({ text }: Segment) => DATE.test(text)
/** The numbers and bullets of lists may stand in the margin too. */
const isRemark = (one: Segment) => /\p{L}{2}/u.test(one.text) || isDate(one)

export function findMarginNotes(segments: readonly Segment[], bodySize: number): Segment[] {
  const small = findSmallNotes(segments, bodySize)
  return [...small, ...findNarrowNotes(difference(segments, small), bodySize)]
}

function findSmallNotes(segments: readonly Segment[], bodySize: number): Segment[] {
  const [small, usual] = partition(segments, ({ size }) => size < bodySize * MAX_SMALL_SIZE_RATIO)
  const prose = usual.filter(isProse)
  if (prose.length < MIN_TEXT_LINES) return []
  const text = { ...boxAround(prose), ...usualEdges(prose) }
  const maxWidth = Math.min(bodySize * MAX_SMALL_WIDTH_EM, widthOf(text) * MAX_SMALL_WIDTH_RATIO)
  const listed = findListings(small, text)
  // On the left, the numbers of footnotes and of lines of code stand there too, and short lines of listings. On the right,
  // there may be listings, or the ends of wide ones, but an address with the mark of a note belongs to the notes.
  const isOther = (one: Segment) =>
    one.left > text.left
      ? isCode(one) && !startsWithMark(one)
      : /^\d+$/.test(one.text) || listed.includes(one)
  const beside = small.filter((one) => overlapX(text, one) < -bodySize * MIN_GAP_EM && !isOther(one))
  return partition(beside, ({ left }) => left < text.left).flatMap((side) => {
    const shareEdge = (edge: 'left' | 'right') => {
      const usualEdge = mostCommon(side, (one) => Math.round(one[edge])) ?? 0
      return shareOf(side, (one) => Math.abs(one[edge] - usualEdge) < EDGE_TOLERANCE_PT) > 0.6
    }
    // Terms in front of their definitions begin at one edge too, but are shorter than the lines of a note.
    const areLong = shareOf(side, (one) => widthOf(one) > one.size * MIN_NOTE_WIDTH_EM) > 0.5
    const isOnRight = boxAround(side).left > text.left
    // The end of a line that sticks out has other text closely around it.
    const others = difference(segments, side)
    const isWithinText = (one: Segment) => others.some((other) => areNear(one, other, bodySize))
    const areNotes =
      (!isOnRight || shareOf(side, isWithinText) < 0.5) &&
      widthOf(boxAround(side)) < maxWidth &&
      shareOf(side, isRemark) > 0.6 &&
      shareOf(side, (one) => overlapY(text, one) > 0) > 0.5 &&
      (shareEdge('left') ? isOnRight || areLong || shareEdge('right') : shareEdge('right'))
    return areNotes ? side : []
  })
}

/** Returns the code in all rows that begin with a listing, which itself begins left of the text and reaches into it. */
function findListings(segments: readonly Segment[], { left: edge }: Box): Segment[] {
  const code = segments.filter(isCode)
  const areClose = (a: number, b: number) => Math.abs(a - b) < EDGE_TOLERANCE_PT
  const wide = code.filter(({ text, glyphs, right }) => {
    const secondWord = glyphs[text.indexOf(' ')]
    return CODE_LINE.test(text) && secondWord && secondWord.left < edge - EDGE_TOLERANCE_PT && right > edge
  })
  const starts = code.filter(({ left }) => wide.some((line) => areClose(line.left, left)))
  return code.filter((one) =>
    starts.some(({ left, baseline }) => left <= one.left && areClose(baseline, one.baseline)),
  )
}

function findNarrowNotes(segments: readonly Segment[], bodySize: number): Segment[] {
  const prose = segments.filter(isProse)
  const text = boxAround(prose)
  const gapEm = (one: Segment) => -overlapX(text, one) / bodySize
  const widthEm = (notes: Segment[]) => widthOf(boxAround(notes)) / bodySize
  const beside = segments.filter((one) => gapEm(one) > MIN_GAP_EM)
  return partition(beside, ({ left }) => left < text.left).flatMap((side) => {
    const farOff = side.filter((one) => gapEm(one) > MIN_WIDE_GAP_EM)
    const remarks = side.filter((one) => isRemark(one) && !isPageNumber(one))
    // Close to the text, terms in front of their definitions look alike, but they don't end at one edge and have no dates.
    const nearest = Math.min(...remarks.map(gapEm))
    const areFlush = shareOf(remarks, (one) => gapEm(one) - nearest < FLUSH_TOLERANCE_EM) > 0.8
    const areBesideText = shareOf(remarks, (one) => prose.some((line) => overlapY(line, one) > 0)) >= 0.5
    if (
      prose.length >= MIN_TEXT_LINES &&
      (areFlush || remarks.some(isDate)) &&
      areBesideText &&
      widthEm(remarks) < MAX_WIDTH_EM
    )
      return remarks
    return farOff.every(isRemark) && widthEm(farOff) < MIN_COLUMN_WIDTH_EM ? farOff : []
  })
}

/** Places each note before the block to its right, or after the block to its left. */
export function insertMarginNotes(blocks: readonly Block[], found: readonly Block[]): Block[] {
  const placed = new Map<Block | undefined, Block[]>()
  // Names of commands may stand closely below each other although each belongs to a paragraph of its own.
  const notes = found.flatMap((note) =>
    note.kind === 'code' ? note.lines.map((line) => toBlock(note.kind, [line], note.column)) : note,
  )
  for (const note of notes) {
    const neighbour = minBy(blocks, (block) => distanceBetween(block, note))
    placed.set(neighbour, joinCode([...(placed.get(neighbour) ?? []), note]))
  }
  for (const note of [...placed.values()].flat()) if (TEXT_KINDS.includes(note.kind)) note.kind = 'marginNote'
  const withNotes = blocks.flatMap((block) => {
    const [before, after] = partition(placed.get(block) ?? [], ({ left }) => left < block.left)
    return [...before, block, ...after]
  })
  return [...withNotes, ...(placed.get(undefined) ?? [])]
}

/** The vertical distance counts first, then the horizontal one. */
const distanceBetween = (block: Block, note: Block) =>
  Math.max(0, -overlapY(block, note.lines[0] ?? note)) * 100 - overlapX(block, note)

function joinCode(notes: Block[]): Block[] {
  const [last, note] = notes.slice(-2)
  if (last?.kind !== 'code' || note?.kind !== 'code') return notes
  return [...notes.slice(0, -2), toBlock('code', [...last.lines, ...note.lines], last.column)]
}
