// Finds where a paragraph stands in the source: its box, with the room that it may use, its alignment and its indents.
import { minBy } from 'es-toolkit'
import {
  areaOf,
  type Box,
  boxAround,
  centerX,
  contains,
  grow,
  overlapX,
  overlapY,
  widthOf,
} from '../../common/pages/box'
import { firstWordWidth } from '../../common/pages/layout/paragraphs'
import { glyphsOf } from '../../common/pages/layout/roles'
import type { AnalyzedPage, Block, Line, TextBlock } from '../../common/pages/model'
import { median, shareOf } from '../../common/pages/statistics'
import { isRightToLeft } from '../../common/pages/text/characters'
import type { Paragraph, Part } from '../model'
import type { Cut } from '../rewrite/cuts'

/** A larger panel is the background of the page. */
const MAX_PANEL_SHARE = 0.5
const USUAL_TEXT_WIDTH_SHARE = 0.7
/** What sticks out further was set wider on purpose. */
const MAX_OVERHANG_EM = 5
const MAX_OVERFULL_SHARE = 0.2

/** Returns the lines of a block. One that sticks out, because it has no break in time, ends at the edge of the column. */
export function linesInColumn({ lines, column, size }: Block): Line[] {
  const isOverfull = ({ right }: Line) =>
    right > column.right + size * 0.2 && right < column.right + size * MAX_OVERHANG_EM
  const count = lines.filter(isOverfull).length
  if (lines.length < 2 || count > Math.max(1, lines.length * MAX_OVERFULL_SHARE)) return lines
  return lines.map((line) => (isOverfull(line) ? { ...line, right: column.right } : line))
}

/** Returns the box in which a short line is centred, and may grow: a panel, or all the width that columns leave it. */
function frameOf(block: Block, page: AnalyzedPage, isInStack: boolean): Box {
  if (block.kind === 'cell') return block.column
  const panels = page.shapes.filter((shape) => shape.kind === 'panel' && contains(grow(shape, 1), block))
  const panel = minBy(panels, areaOf)
  const text = page.blocks.filter(({ kind }) => kind !== 'runningHead' && kind !== 'pageNumber')
  const paragraphs = text.filter(({ lines }) => lines.length > 2)
  const area = paragraphs.length ? boxAround(paragraphs.flatMap(linesInColumn)) : areaOfShortTexts(text, page)
  if (panel && areaOf(panel) < areaOf(area) * MAX_PANEL_SHARE) return grow(panel, -block.size * 0.5)
  const isBeside = ({ column }: Block) =>
    overlapY(column, block) > 0 && overlapX(column, block.column) < block.size
  return !isInStack && text.some(isBeside)
    ? block.column
    : { ...block.column, left: area.left, right: area.right }
}

/** Returns the text area of a page without a paragraph. That of a title page is wider than its few centred lines. */
function areaOfShortTexts(text: readonly Block[], { frame }: AnalyzedPage): Box {
  const around = boxAround(text)
  const center = centerX(around)
  const isCentered =
    text.length > 1
      ? shareOf(text, (block) => Math.abs(centerX(block) - center) < block.size * 0.5) > 0.5
      : Math.abs(center - frame.width / 2) < frame.width * 0.02
  const reach = Math.min(center, frame.width - center) * USUAL_TEXT_WIDTH_SHARE
  return isCentered ? boxAround([around, { ...around, left: center - reach, right: center + reach }]) : around
}

/** `isInStack` tells that the block is one of several short ones that share their centre. */
export function partOf(
  block: TextBlock,
  paragraph: Paragraph,
  page: AnalyzedPage,
  obstacles: readonly Box[],
  isInStack: boolean,
): Part {
  const { lines } = block
  const frame = frameOf(block, page, isInStack)
  const [first, last] = [lines[0] as Line, lines.at(-1) as Line]
  const fromRight = isRightToLeft(first.glyphs)
  const found = alignmentOf(block, frame, fromRight)
  const isCentered = isInStack || (found === 'center' && !isIndentedLine(block, page))
  const alignment = isCentered ? 'center' : found === 'center' ? 'start' : found
  const room = isCentered
    ? boxAround([frame, block.column])
    : { ...frame, right: fromRight ? frame.right : rightEdgeOf(block, frame, page) }
  const box = widen(block, room, alignment, obstacles)
  const indentOf = (line: Box) => {
    if (alignment === 'center' || alignment === 'end') return 0
    return fromRight ? box.right - line.right : line.left - box.left
  }
  const textStart = first.glyphs[block.marker.length]?.left ?? first.left
  const firstIndent = indentOf({ ...first, left: block.marker.length ? textStart : first.left })
  return {
    ...box,
    paragraph,
    firstBaseline: first.baseline,
    lastBaseline: last.baseline,
    lineCount: lines.length,
    laterLineCount: 0,
    markerIndent: indentOf(first),
    firstIndent,
    otherIndent: lines[1] ? median(lines.slice(1).map(indentOf)) : block.marker.length ? firstIndent : 0,
    alignment,
  }
}

/** Tells whether a single line that looks centred is just as indented as the first lines of other paragraphs. */
const isIndentedLine = ({ kind, lines, left, size }: TextBlock, { blocks }: AnalyzedPage) =>
  kind === 'paragraph' &&
  lines.length === 1 &&
  blocks.some(
    ({ column, lines: [first, second] }) =>
      second &&
      Math.abs(second.left - column.left) < size * 0.35 &&
      (first as Line).left - second.left > size * 0.5 &&
      Math.abs((first as Line).left - left) < 0.5,
  )

export const partOfInset = ({ top, bottom, lines }: TextBlock, paragraph: Paragraph, inset: Cut): Part => ({
  left: inset.left,
  right: inset.left + inset.width,
  top,
  bottom,
  paragraph,
  firstBaseline: (lines.at(-1) as Line).baseline,
  lastBaseline: (lines.at(-1) as Line).baseline,
  lineCount: 0,
  laterLineCount: 0,
  markerIndent: 0,
  firstIndent: 0,
  otherIndent: 0,
  alignment: 'start',
})

function alignmentOf(
  { kind, lines, column, size, marker, entryEnd, ...box }: TextBlock,
  frame: Box,
  fromRight: boolean,
): Part['alignment'] {
  const agree = (values: number[], toleranceEm = 0.35) =>
    Math.max(...values) - Math.min(...values) < size * toleranceEm
  const textStart = !fromRight && marker.length ? lines[0]?.glyphs[marker.length]?.left : undefined
  const lefts = lines.map(({ left }, at) => (at ? left : (textStart ?? left)))
  const rights = lines.map(({ right }) => right)
  const [starts, ends] = fromRight ? [rights, lefts] : [lefts, rights]
  if (entryEnd || (marker.length && lines.length === 1)) return 'start'
  const standsAlone = ['title', 'heading', 'caption', 'cell'].includes(kind)
  // The marks of notes may hang behind a centred line.
  const lastLetter = lines[0]?.glyphs.findLast((glyph) => glyph.size > size * 0.85)
  const isCenteredIn = ({ left, right }: Box) => {
    const [before, after] = [box.left - left, right - box.right]
    const afterLetters = right - Math.min(box.right, lastLetter?.right ?? box.right)
    const difference = Math.max(after - before, before - afterLetters)
    const isWide = standsAlone && before > size * 0.5 && difference < size * 0.15
    return isWide || (before > size * 1.6 && difference < size)
  }
  const isCentered = isCenteredIn(column) || isCenteredIn(frame)
  if (lines.length === 1) {
    if (isCentered) return 'center'
    const sides = [box.left - column.left, column.right - box.right] as const
    const [before, after] = fromRight ? sides.toReversed() : sides
    return before > widthOf(column) * 0.4 && after < size * 0.35 ? 'end' : 'start'
  }
  if (agree(lines.map(centerX)) && (!agree(lefts) || (isCentered && lines.length < 4))) return 'center'
  if (lines.length > 2 && agree(ends) && !agree(starts.slice(1))) return 'end'
  if (lines.length === 2 && !marker.length && agree(ends) && !agree(lines.map(widthOf), 3)) return 'end'
  // Two lines don't show whether the cells of a table are justified, and most aren't.
  if (lines.length === 2 && kind === 'cell') return 'start'
  const fullEnds =
    lines.length > 2 ? ends.slice(0, -1) : [ends[0] ?? 0, fromRight ? column.left : column.right]
  return shareOf(fullEnds, (end) => Math.abs(end - median(fullEnds)) < size * 0.2) > 0.75
    ? 'justify'
    : 'start'
}

/** Returns the obstacles that a shape makes: only its edges if the block stands on it, or else the whole shape. */
export const edgesAround =
  (block: Box) =>
  (shape: Box): Box[] => {
    if (!contains(grow(shape, 2), block)) return [shape]
    return [
      { ...shape, top: shape.bottom },
      { ...shape, right: shape.left },
      { ...shape, left: shape.right },
    ]
  }

/** Returns how far a short text may reach, since it can be narrower than the frame, like an abstract. */
function rightEdgeOf(block: TextBlock, frame: Box, { blocks }: AnalyzedPage): number {
  const [first, second] = block.lines
  if (!first || block.kind === 'title' || block.kind === 'heading') return frame.right
  const alike = blocks.filter(
    ({ kind, column, left, lines }) =>
      kind === block.kind && column === block.column && Math.abs(left - block.left) < 1 && lines.length > 2,
  )
  if (alike.length) return Math.min(frame.right, boxAround(alike.flatMap(linesInColumn)).right)
  const hadRoom = second && frame.right - first.right > firstWordWidth(second) + second.size
  return hadRoom ? block.right : frame.right
}

/** Returns the box of a block. Blocks of one or two lines, like headings, get the free space beside them. */
function widen(block: Block, room: Box, alignment: Part['alignment'], obstacles: readonly Box[]): Box {
  const { left, top, right, bottom, size } = block
  if (alignment === 'justify' || block.lines.length > 2) return { left, top, right, bottom }
  const beside = obstacles.filter(
    (other) => block.kind !== 'cell' && overlapY(other, block) > size * 0.3 && overlapX(other, room) > 0,
  )
  const leftLimit = Math.max(
    room.left,
    ...beside.filter((other) => other.right <= left).map((other) => (other.right + left) / 2),
  )
  const rightLimit = Math.min(
    room.right,
    ...beside.filter((other) => other.left >= right).map((other) => (other.left + right) / 2),
  )
  const [before, after] = [Math.max(0, left - leftLimit), Math.max(0, rightLimit - right)]
  if (alignment === 'center') {
    const growth = Math.min(before, after)
    return { top, bottom, left: left - growth, right: right + growth }
  }
  // The box of a single indented line begins at the edge of the column, so that it keeps its indent.
  const isIndent = block.kind === 'paragraph' && block.lines.length === 1 && before < size * 2.5
  const growsLeft = alignment === 'end' || isIndent || isRightToLeft(glyphsOf(block))
  return { top, bottom, left: growsLeft ? left - before : left, right: right + after }
}
