// Remarks beside the text. They would join its lines, so they are found first, and are read beside the paragraph next to them.
import { minBy, partition } from 'es-toolkit'
import { boxAround, overlapX, overlapY, widthOf } from '../box'
import type { Block, BlockKind, Segment } from '../model'
import { shareOf } from '../statistics'
import { toBlock } from './blocks'
import { MIN_COLUMN_WIDTH_EM } from './columns'
import { isPageNumber } from './margins'
import { isProse } from './segments'

const MIN_GAP_EM = 0.4
const MIN_WIDE_GAP_EM = 2
const MAX_WIDTH_EM = 12
const FLUSH_TOLERANCE_EM = 0.5
const MIN_TEXT_LINES = 3

const TEXT_KINDS: readonly BlockKind[] = ['paragraph', 'listItem', 'reference', 'code']

export function findMarginNotes(segments: readonly Segment[], bodySize: number): Segment[] {
  const prose = segments.filter(isProse)
  const text = boxAround(prose)
  const gapEm = (one: Segment) => -overlapX(text, one) / bodySize
  const widthEm = (notes: Segment[]) => widthOf(boxAround(notes)) / bodySize
  const beside = segments.filter((one) => gapEm(one) > MIN_GAP_EM)
  return partition(beside, ({ left }) => left < text.left).flatMap((side) => {
    // The numbers and bullets of lists may stand there too.
    const hasWords = (one: Segment) => /\p{L}{2}/u.test(one.text)
    const farOff = side.filter((one) => gapEm(one) > MIN_WIDE_GAP_EM)
    const words = side.filter((one) => hasWords(one) && !isPageNumber(one))
    // Close to the text, terms in front of their definitions look alike, but they don't end at one edge.
    const nearest = Math.min(...words.map(gapEm))
    const areFlush = shareOf(words, (one) => gapEm(one) - nearest < FLUSH_TOLERANCE_EM) > 0.8
    const areBesideText = shareOf(words, (one) => prose.some((line) => overlapY(line, one) > 0)) >= 0.5
    if (prose.length >= MIN_TEXT_LINES && areFlush && areBesideText && widthEm(words) < MAX_WIDTH_EM)
      return words
    return farOff.every(hasWords) && widthEm(farOff) < MIN_COLUMN_WIDTH_EM ? farOff : []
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
