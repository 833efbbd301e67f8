// Finds short texts below each other that share their centre, like the authors of a paper and their institutes. By itself,
// a text that is as wide as its column doesn't show that it is centred.
import { groupBy } from 'es-toolkit'
import { centerX, overlapY, widthOf } from '../../common/pages/box'
import { haveSameSize } from '../../common/pages/layout/paragraphs'
import type { TextBlock } from '../../common/pages/model'
import { shareOf } from '../../common/pages/statistics'

const MAX_LINES = 3
const MAX_GAP_EM = 1
const CENTER_TOLERANCE_EM = 0.1
const MIN_INDENT_EM = 0.35

export function findCenteredStacks<T extends TextBlock>(blocks: readonly T[]): Set<T> {
  const pairs = blocks.flatMap((below, at) => {
    const above = blocks[at - 1]
    return above && isStack(above, below) ? [[above, below] as const] : []
  })
  const centered = new Set(pairs.filter(([above, below]) => isIndented(above, below)).flat())
  const isBesideCentered = (block: T) =>
    [...centered].some((other) => overlapY(other, block) > block.size * 0.5 && haveSameSize(other, block))
  for (const pair of pairs) if (pair.every(isBesideCentered)) for (const block of pair) centered.add(block)
  return centered
}

/** Returns the cells of centred columns. The widest cell of a column doesn't show by itself how it is aligned. */
export function findCenteredCells<T extends TextBlock>(blocks: readonly T[]): T[] {
  const cells = blocks.filter(({ kind }) => kind === 'cell')
  const columns = groupBy(cells, ({ column }) => `${Math.round(column.left)} ${Math.round(column.right)}`)
  return Object.values(columns).filter(isCenteredColumn).flat()
}

function isCenteredColumn(cells: TextBlock[]): boolean {
  const narrow = cells.filter((cell) => widthOf(cell) < widthOf(cell.column) - cell.size)
  const isCentered = (cell: TextBlock) => Math.abs(centerX(cell) - centerX(cell.column)) < cell.size * 0.2
  return narrow.length > 0 && shareOf(narrow, isCentered) > 0.7
}

function isStack(above: TextBlock, below: TextBlock): boolean {
  const lines = [...above.lines, ...below.lines]
  const centers = lines.map(centerX)
  return (
    [above, below].every(isPlainText) &&
    above.column === below.column &&
    above.lines.length <= MAX_LINES &&
    below.lines.length <= MAX_LINES &&
    below.top - above.bottom < below.size * MAX_GAP_EM &&
    Math.max(...centers) - Math.min(...centers) < below.size * CENTER_TOLERANCE_EM
  )
}

const isPlainText = ({ kind, marker }: TextBlock) =>
  (kind === 'paragraph' || kind === 'heading') && !marker.length

const isIndented = (above: TextBlock, below: TextBlock) =>
  Math.abs(above.left - below.left) > below.size * MIN_INDENT_EM
