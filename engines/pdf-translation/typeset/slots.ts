// Where a translation may stand, and how its source looked.
import {
  areNear,
  type Box,
  boxAround,
  centerX,
  contains,
  grow,
  overlapX,
  overlapY,
  widthOf,
} from '../../common/pages/box'
import { textStart } from '../../common/pages/layout/paragraphs'
import { glyphsOf } from '../../common/pages/layout/roles'
import type { AnalyzedPage, Block, Line, TextBlock } from '../../common/pages/model'
import { median, mostCommon, shareOf } from '../../common/pages/statistics'
import { isRightToLeft } from '../../common/pages/text/characters'

export interface Look {
  size: number
  color: string
  isBold: boolean
  isItalic: boolean
  isSans: boolean
  isHeading: boolean
}

export interface Slot extends Box {
  pageIndex: number
  /** The free height below the box. */
  room: number
  /** The distance of the source's baselines; 0 for a single line. */
  pitch: number
  /** Indents are measured from where lines start, in either direction of writing. */
  markerIndent: number
  firstIndent: number
  otherIndent: number
  alignment: 'start' | 'justify' | 'center' | 'end'
}

/** What stays free between a grown block and the next one. */
const MIN_GAP_EM = 0.35
/** On a page that isn't full, text may grow down to this share of its height. */
const USUAL_TEXT_FOOT = 0.88

export function lookOf(block: Block): Look {
  const all = glyphsOf(block)
  const words = all.filter(({ font }) => !font.isMath && !font.isMono)
  const glyphs = words.length ? words : all
  return {
    size: block.size,
    color: mostCommon(glyphs, ({ color }) => color) ?? '#000000',
    isBold: shareOf(glyphs, ({ font }) => font.isBold) > 0.7,
    isItalic: shareOf(glyphs, ({ font }) => font.isItalic) > 0.7,
    isSans: shareOf(glyphs, ({ font }) => font.isSans) > 0.5,
    isHeading: block.kind === 'title' || block.kind === 'heading',
  }
}

/** A paragraph that flows around a figure has one slot beside it, and others above and below. */
export function slotsOf(block: TextBlock, page: AnalyzedPage): Slot[] {
  const floats = page.blocks.filter(
    (other) => (other.kind === 'figure' || other.kind === 'table') && areNear(other, block, -1),
  )
  const isBeside = (line: Line) => floats.some((float) => overlapY(float, line) > 0)
  const parts: Line[][] = []
  for (const line of block.lines) {
    const part = parts.at(-1)
    if (part && isBeside(line) === isBeside(part[0] as Line)) part.push(line)
    else parts.push([line])
  }
  const blocks = parts.map((lines, at) => ({
    ...block,
    ...boxAround(lines),
    lines,
    marker: at ? [] : block.marker,
  }))
  const others = page.blocks.filter((other) => other !== block)
  return blocks.map((part) => slotOf(part, { ...page, blocks: [...others, ...blocks] }))
}

function slotOf(block: TextBlock, page: AnalyzedPage): Slot {
  const { lines, size } = block
  const first = lines[0] as Line
  const fromRight = isRightToLeft(first.glyphs)
  const alignment = alignmentOf(block, fromRight)
  const figures = page.blocks.filter(({ kind }) => kind === 'figure')
  const shapes = page.shapes.filter((shape) => !figures.some((figure) => contains(figure, shape)))
  const obstacles = [...page.blocks.filter((other) => other !== block), ...shapes.flatMap(edgesAround(block))]
  const box = widen(block, alignment, obstacles)
  const indentOf = (line: Box) => {
    if (alignment === 'center' || alignment === 'end') return 0
    return fromRight ? box.right - line.right : line.left - box.left
  }
  const firstIndent = indentOf(block.marker.length ? { ...first, left: textStart(first) } : first)
  const foot = boxAround(
    page.blocks.filter(({ kind }) => kind !== 'runningHead' && kind !== 'pageNumber'),
  ).bottom
  const below = obstacles.filter((other) => overlapX(other, box) > 1 && other.top > block.bottom - size * 0.5)
  const lowest = Math.min(
    Math.max(foot, page.frame.height * USUAL_TEXT_FOOT),
    ...below.map(({ top }) => top - size * MIN_GAP_EM),
  )
  return {
    ...box,
    pageIndex: page.index,
    room: Math.max(0, lowest - box.bottom),
    pitch: median(lines.slice(1).map((line, at) => line.baseline - (lines[at] as Line).baseline)),
    markerIndent: indentOf(first),
    firstIndent,
    otherIndent: lines[1] ? indentOf(lines.at(-1) as Line) : block.marker.length ? firstIndent : 0,
    alignment,
  }
}

function alignmentOf(
  { lines, column, size, marker, ...box }: TextBlock,
  fromRight: boolean,
): Slot['alignment'] {
  const agree = (values: number[]) => Math.max(...values) - Math.min(...values) < size * 0.35
  const [lefts, rights] = [lines.map(({ left }) => left), lines.map(({ right }) => right)]
  const [starts, ends] = fromRight ? [rights, lefts] : [lefts, rights]
  if (marker.length && lines.length === 1) return 'start'
  if (lines.length === 1) {
    const [before, after] = [box.left - column.left, column.right - box.right]
    if (before > size * 1.6 && Math.abs(before - after) < size) return 'center'
    return !fromRight && before > widthOf(column) * 0.4 && after < size * 0.35 ? 'end' : 'start'
  }
  if (agree(lines.map(centerX)) && !agree(lefts)) return 'center'
  if (lines.length > 2 && agree(ends) && !agree(starts.slice(1))) return 'end'
  const fullEnds =
    lines.length > 2 ? ends.slice(0, -1) : [ends[0] ?? 0, fromRight ? column.left : column.right]
  return shareOf(fullEnds, (end) => Math.abs(end - median(fullEnds)) < size * 0.2) > 0.75
    ? 'justify'
    : 'start'
}

/** A block must stay within a frame or background that it stands on, and clear of any other shape. */
const edgesAround =
  (block: Block) =>
  (shape: Box): Box[] => {
    if (!contains(grow(shape, 2), block)) return [shape]
    return [
      { ...shape, top: shape.bottom },
      { ...shape, right: shape.left },
      { ...shape, left: shape.right },
    ]
  }

/** Short lines, like headings and items, may use the width of their column, as far as nothing stands there. */
function widen(block: Block, alignment: Slot['alignment'], obstacles: readonly Box[]): Box {
  const { left, top, right, bottom, column, size } = block
  if (alignment === 'justify' || block.lines.length > 2) return { left, top, right, bottom }
  const beside = obstacles.filter(
    (other) => overlapY(other, block) > size * 0.3 && overlapX(other, column) > 0,
  )
  const leftLimit = Math.max(
    column.left,
    ...beside.filter((other) => other.right <= left).map((other) => (other.right + left) / 2),
  )
  const rightLimit = Math.min(
    column.right,
    ...beside.filter((other) => other.left >= right).map((other) => (other.left + right) / 2),
  )
  const [before, after] = [Math.max(0, left - leftLimit), Math.max(0, rightLimit - right)]
  if (alignment === 'center')
    return { top, bottom, left: left - Math.min(before, after), right: right + Math.min(before, after) }
  // The indent of a lone line is that of a paragraph's first line.
  const isIndent = block.kind === 'paragraph' && block.lines.length === 1 && before < size * 2.5
  const growsLeft = alignment === 'end' || isIndent || isRightToLeft(glyphsOf(block))
  return { top, bottom, left: growsLeft ? left - before : left, right: right + after }
}
