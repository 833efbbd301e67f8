// Cuts a page into columns, in reading order. What stands across a gutter is read in its place between them.
import { orderBy, partition, sumBy, uniq } from 'es-toolkit'
import { type Box, boxAround, centerY, heightOf, overlapY, widthOf } from '../box'
import type { Segment } from '../model'
import { shareOf } from '../statistics'
import { isRightToLeft } from '../text/characters'
import type { Float } from './floats'
import { CAPTION } from './patterns'
import { findLines, isCode, isProse } from './segments'

export type Item = Segment | Float

export interface Column {
  /** The room for text. It is wider than the items if they are short lines above or below two columns. */
  area: Box
  items: Item[]
}

/** Items on both sides of a gutter that nothing crosses. */
interface Section {
  left: Item[]
  right: Item[]
}

const MIN_GUTTER_EM = 0.7
export const MIN_COLUMN_WIDTH_EM = 6
const MAX_OVERHANG_EM = 5
const MIN_LINES_BESIDE_OVERFULL = 8
const MAX_PITCH_WITHIN_PARAGRAPH_EM = 1.6

export const isSegment = (item: Item): item is Segment => 'glyphs' in item

export function findColumns(items: Item[], bodySize: number, area = boxAround(items)): Column[] {
  if (!items.length) return []
  const sections = gutterCandidates(items, bodySize).flatMap((x) => sectionsAlong(x, items, bodySize))
  const widest = orderBy(
    sections,
    [({ left, right }) => Math.min(weightOf(left), weightOf(right))],
    ['desc'],
  ).find((section) => isColumnPair(section, bodySize))
  if (!widest) return [{ area, items }]
  const section = besideFigures(widest)

  const inSection = new Set([...section.left, ...section.right])
  const middle = centerY(boxAround([...inSection]))
  const others = items.filter((item) => !inSection.has(item))
  const [above, below] = partition(others, (item) => centerY(item) < middle)
  const glyphs = [...inSection].filter(isSegment).flatMap((segment) => segment.glyphs)
  const sides = isRightToLeft(glyphs) ? [section.right, section.left] : [section.left, section.right]
  return [
    ...findColumns(above, bodySize, area),
    ...sides.flatMap((side) => findColumns(side, bodySize)),
    ...findColumns(below, bodySize, area),
  ]
}

/** If one side has only figures, leaves out the text above and below them, which isn't in a column. */
function besideFigures({ left, right }: Section): Section {
  const figures = [left, right].find((side) => !side.some(isSegment))
  if (!figures) return { left, right }
  const isBeside = (item: Item) => overlapY(boxAround(figures), item) > 0
  return { left: left.filter(isBeside), right: right.filter(isBeside) }
}

const weightOf = (items: Item[]) => sumBy(items, (item) => widthOf(item) * heightOf(item))

/** Returns the left edges of wide items, since a column may begin at each of them. */
function gutterCandidates(items: Item[], bodySize: number): number[] {
  const { left } = boxAround(items)
  const starts = items.filter((item) => widthOf(item) > bodySize * 4).map((item) => Math.floor(item.left))
  return uniq(starts).filter((x) => x > left + bodySize * MIN_COLUMN_WIDTH_EM)
}

function sectionsAlong(x: number, items: Item[], bodySize: number): Section[] {
  const crosses = (item: Item) => item.left < x - 1 && item.right > x - bodySize * MIN_GUTTER_EM
  const overfull = overfullLines(items.filter(crosses), items, x, bodySize)
  const [crossing, others] = partition(items, (item) => crosses(item) && !overfull.includes(item))
  const [lastLines, free] = partition(others, (item) => isLastLineOf(crossing, item, others))
  const barriers = [...crossing, ...lastLines].sort((a, b) => centerY(a) - centerY(b))
  const groups: Item[][] = Array.from({ length: barriers.length + 1 }, () => [])
  for (const item of free) {
    const y = centerY(item)
    if (barriers.some((barrier) => y > barrier.top && y < barrier.bottom)) continue
    groups[barriers.findLastIndex((barrier) => centerY(barrier) < y) + 1]?.push(item)
  }
  return groups
    .filter((group) => group.length > 1)
    .flatMap((group) => splitByFileOrder(group, x, bodySize))
    .map((group) => {
      const [left, right] = partition(group, (item) => item.left < x - 1)
      return { left, right }
    })
}

/** Tells whether `item` is the short last line of a paragraph that stands across the gutter. */
function isLastLineOf(crossing: readonly Item[], item: Item, others: readonly Item[]): boolean {
  if (!isSegment(item)) return false
  const pitchTo = (other: Item) =>
    isSegment(other) &&
    Math.abs(other.size - item.size) < item.size * 0.04 &&
    Math.abs(other.left - item.left) < 1
      ? (other.baseline - item.baseline) / item.size
      : Number.NaN
  const goesOn = crossing.some((other) => {
    const pitch = pitchTo(other)
    return pitch < 0 && pitch > -MAX_PITCH_WITHIN_PARAGRAPH_EM && isSegment(other) && isProse(other)
  })
  return (
    goesOn &&
    !others.some((other) => {
      const pitch = pitchTo(other)
      return pitch > 0 && pitch < MAX_PITCH_WITHIN_PARAGRAPH_EM
    })
  )
}

/** Returns lines that stick out of the left column, like code or an address, and have the right column beside them. */
function overfullLines(crossing: Item[], items: Item[], x: number, bodySize: number): Item[] {
  const rightColumn = items.filter(
    (item) => Math.abs(item.left - x) < bodySize * 2 && isSegment(item) && isProse(item),
  )
  if (rightColumn.length < MIN_LINES_BESIDE_OVERFULL) return []
  const { top, bottom } = boxAround(rightColumn)
  const overfull = crossing.filter(
    (item) =>
      item.left < x - bodySize * 10 &&
      item.right < x + bodySize * MAX_OVERHANG_EM &&
      item.top > top - 1 &&
      item.bottom < bottom + 1,
  )
  return overfull.length <= rightColumn.length / 5 ? overfull : []
}

/**
 * Splits items at gaps across both columns, like the one between authors' names and the text. A gap may be chance, so it
 * counts only if the file draws everything below it later. Nothing is split if the file draws both columns row by row.
 */
function splitByFileOrder(items: Item[], x: number, bodySize: number): Item[][] {
  if (sideChanges(items, x) > items.length / 4) return [items]
  const sorted = items.toSorted((a, b) => a.top - b.top)
  const orders = sorted.map((item) => (isSegment(item) ? item.order : Number.NaN))
  const parts: Item[][] = [[]]
  let [bottom, latest] = [-Infinity, -1]
  for (const [at, item] of sorted.entries()) {
    const isApart = latest >= 0 && item.top - bottom > bodySize * 0.8
    if (
      isApart &&
      !orders.slice(at).some((order) => order < latest) &&
      endsBand(parts.at(-1) ?? [], sorted.slice(at), x, bodySize)
    ) {
      parts.push([])
    }
    parts.at(-1)?.push(item)
    bottom = Math.max(bottom, item.bottom)
    latest = Math.max(latest, orders[at] || 0)
  }
  return parts
}

/** Tells whether both columns end at a gap. If only one of them ends higher or begins lower, they stay whole. */
function endsBand(above: Item[], below: Item[], x: number, bodySize: number): boolean {
  const isRight = (item: Item) => item.left >= x - 1
  // The headings of two columns stand at their edges, unlike the names above them.
  const isHeadingOf = (isOwnSide: (item: Item) => boolean) => {
    const [heading, column] = [above, below].map((items) => items.filter(isOwnSide)) as [Item[], Item[]]
    const [first, text] = [boxAround(heading), boxAround(column)]
    return column.length > 1 && heightOf(first) < bodySize * 1.5 && Math.abs(first.left - text.left) < 1.5
  }
  const areHeadings = isHeadingOf(isRight) && isHeadingOf((item) => !isRight(item))
  return (
    !areHeadings &&
    above.some((item) => isSegment(item) && isRight(item)) &&
    below.some((item) => isSegment(item) && !isRight(item))
  )
}

function sideChanges(items: Item[], x: number): number {
  const sides = items
    .filter(isSegment)
    .sort((a, b) => a.order - b.order)
    .map(({ left }) => left < x - 1)
  return sides.filter((side, at) => at > 0 && side !== sides[at - 1]).length
}

/** Tells columns from tables, code with comments and formulas, which have gutters too but are read row by row. */
function isColumnPair({ left, right }: Section, bodySize: number): boolean {
  const sides = [left, right]
  if (sides.some((side) => !side.length || widthOf(boxAround(side)) < bodySize * MIN_COLUMN_WIDTH_EM))
    return false
  const [leftBox, rightBox] = [boxAround(left), boxAround(right)]
  if (Math.min(leftBox.bottom, rightBox.bottom) <= Math.max(leftBox.top, rightBox.top)) return false
  if (sides.every(isRunningText)) return true
  const hasWords = (side: Item[]) =>
    side.some(
      (item) =>
        !isSegment(item) || (shareOf(item.glyphs, ({ font }) => font.isMath) < 0.15 && item.text.length > 8),
    )
  // A line with a wide blank in it is no pair of columns, even if a short line stands below it.
  const hasRows = () => sides.every((side) => findLines(side.filter(isSegment)).length > 1)
  const isLastLine =
    isRunningText(left) &&
    right.some((item) => isSegment(item) && isProse(item)) &&
    rightBox.top < leftBox.top + bodySize
  const isCaptionBesideText = [sides, sides.toReversed()].some(
    ([text = [], caption = []]) => isRunningText(text) && caption.some(isSegment) && caption.every(isCaption),
  )
  const changes = sideChanges([...left, ...right], rightBox.left)
  const hasFloat = sides.some((side) => !side.every(isSegment))
  return (
    sides.every(hasWords) &&
    changes <= Math.max(1, Math.min(left.length, right.length) / 3) &&
    (hasFloat || isLastLine || isCaptionBesideText || hasRows())
  )
}

const isCaption = (item: Item) => isSegment(item) && CAPTION.test(item.text)

function isRunningText(side: Item[]): boolean {
  const width = widthOf(boxAround(side))
  const full = side
    .filter(isSegment)
    .filter((one) => isProse(one) && !isCode(one) && widthOf(one) > width * 0.7)
  return full.length >= 3 && full.length > side.length * 0.25
}
