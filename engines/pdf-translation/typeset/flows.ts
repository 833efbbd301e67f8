// Finds the flows of a page, and the alignment and indents that each paragraph has in the source.
import { minBy, partition, sumBy } from 'es-toolkit'
import {
  areaOf,
  areNear,
  type Box,
  boxAround,
  centerX,
  contains,
  grow,
  intersect,
  overlapX,
  overlapY,
  widthOf,
} from '../../common/pages/box'
import { haveSameSize, textStart } from '../../common/pages/layout/paragraphs'
import { glyphsOf } from '../../common/pages/layout/roles'
import type { AnalyzedPage, Block, Line, TextBlock } from '../../common/pages/model'
import { median, mostCommon, shareOf } from '../../common/pages/statistics'
import { isRightToLeft } from '../../common/pages/text/characters'
import type { Flow, Look, Paragraph, Part } from '../model'
import { type Cut, holdsRule } from '../rewrite/cuts'

/** The least gap between a flow that grows and the obstacle below it, in em and as a share of the gap in the source. */
const MIN_GAP_EM = 0.35
const MIN_GAP_SHARE = 0.4
/** On a page that isn't full, text may grow down to this share of its height. */
const USUAL_TEXT_FOOT = 0.88
/** The least gap between the text and a page number or running foot. */
const MIN_FOOT_GAP_EM = 2

/** A larger panel is the background of the page. */
const MAX_PANEL_SHARE = 0.5
const MAX_SAMPLE_LETTERS = 60

interface Piece {
  block: TextBlock
  part: Part
}

export function lookOf(block: Block): Look {
  const all = glyphsOf(block)
  const words = all.filter(({ font, text }) => !font.isMath && !font.isMono && /[\p{L}\p{N}]/u.test(text))
  const glyphs = words.length ? words : all
  const fontName = mostCommon(glyphs, ({ source }) => source?.run.fontName) ?? ''
  const letters = glyphs
    .filter(({ text, source }) => source?.run.fontName === fontName && /^[a-z]$/.test(text))
    .slice(0, MAX_SAMPLE_LETTERS)
  return {
    size: block.size,
    color: mostCommon(glyphs, ({ color }) => color) ?? '#000000',
    // A medium weight marks a heading, but looks more like the regular one.
    isBold: shareOf(glyphs, ({ font }) => font.isBold) > 0.7 && !/medium/i.test(fontName),
    isItalic: shareOf(glyphs, ({ font }) => font.isItalic) > 0.7,
    isSans: shareOf(glyphs, ({ font }) => font.isSans) > 0.5,
    isHeading: block.kind === 'title' || block.kind === 'heading',
    fontName,
    sample: {
      letters: letters.map(({ text }) => text).join(''),
      widthEm: sumBy(letters, (letter) => widthOf(letter) / letter.size),
    },
  }
}

/** `paragraphs` has the blocks that may move: translated text and insets. Everything else stays in place. */
export function findFlows(page: AnalyzedPage, paragraphs: ReadonlyMap<TextBlock, Paragraph>): Flow[] {
  const isInset = (block: TextBlock) => Boolean(paragraphs.get(block)?.inset)
  const figures = page.blocks.filter(({ kind }) => kind === 'figure')
  const insets = page.blocks.filter(isInset)
  const shapes = page.shapes.filter(
    (shape) =>
      !figures.some((figure) => contains(figure, shape)) && !insets.some((inset) => holdsRule(inset, shape)),
  )
  const [moving, fixed] = partition(page.blocks, (block) => paragraphs.has(block))
  const pieces = moving.flatMap((block) =>
    isInset(block) ? { ...block, whole: block } : splitAtFloats(block, page),
  )
  const placed = pieces.map((block, at): Piece => {
    const others = [
      ...fixed,
      ...pieces.filter((_, other) => other !== at),
      ...shapes.flatMap(edgesAround(block)),
    ]
    const paragraph = paragraphs.get(block.whole) as Paragraph
    if (paragraph.inset) return { block, part: partOfInset(block, paragraph, paragraph.inset) }
    return { block, part: partOf(block, paragraph, page, others) }
  })

  const groups: Piece[][] = []
  for (const piece of placed) {
    const last = groups.at(-1)
    if (last && followsDirectly(last.at(-1) as Piece, piece, fixed, shapes)) last.push(piece)
    else groups.push([piece])
  }
  const pageFoot = footOf(page)
  return groups.map((group) => {
    const parts = group.map(({ part }) => part)
    centerFullLines(group)
    alignShort(parts)
    const around = boxAround(parts)
    const size = (group.at(-1) as Piece).block.size
    const obstacles = [
      ...fixed,
      ...placed.filter((piece) => !group.includes(piece)).map(({ part }) => part),
      ...shapes.flatMap(edgesAround(around)),
    ]
    const below = obstacles.filter(
      (other) => overlapX(other, around) > 1 && other.top > around.bottom - size * 0.5,
    )
    const footAbove = ({ top }: Box) =>
      top - Math.max(size * MIN_GAP_EM, (top - around.bottom) * MIN_GAP_SHARE)
    const foot = Math.min(pageFoot, ...below.map(footAbove))
    return { pageIndex: page.index, foot: Math.max(foot, around.bottom), parts }
  })
}

/** Returns how far down the text of a page may reach. */
function footOf({ blocks, frame }: AnalyzedPage): number {
  const [margin, text] = partition(blocks, ({ kind }) => kind === 'runningHead' || kind === 'pageNumber')
  const { bottom } = boxAround(text)
  const runningFeet = margin.filter(({ top }) => top > bottom)
  const usualFoot = Math.min(
    frame.height * USUAL_TEXT_FOOT,
    ...runningFeet.map(({ top, size }) => top - size * MIN_FOOT_GAP_EM),
  )
  return Math.max(bottom, usualFoot)
}

/** Centres lines that fill their column if the lines next to them are centred, as in a list of authors. */
function centerFullLines(group: readonly Piece[]) {
  for (const [at, { block, part }] of group.entries()) {
    const isCentered = [group[at - 1], group[at + 1]].some(
      (beside) =>
        beside?.part.alignment === 'center' &&
        Math.abs(centerX(beside.block) - centerX(block)) < block.size * 0.35 &&
        haveSameSize(beside.block, block),
    )
    if (part.alignment === 'start' && part.lineCount === 1 && isCentered) part.alignment = 'center'
  }
}

/** Aligns short paragraphs like their neighbours, since one or two lines don't show their alignment. */
function alignShort(parts: readonly Part[]) {
  const linesWith = (alignment: Part['alignment'], right?: number) =>
    sumBy(parts, (part) =>
      part.alignment === alignment && (right === undefined || Math.abs(part.right - right) < 1)
        ? part.lineCount
        : 0,
    )
  for (const part of parts.filter(({ alignment }) => alignment === 'start')) {
    if (linesWith('end', part.right) > 1) part.alignment = 'end'
    else if (linesWith('justify') > 2 && !part.paragraph.look.isHeading) part.alignment = 'justify'
  }
}

/** A paragraph that flows around a figure has one piece beside it, and others above and below. */
function splitAtFloats(block: TextBlock, page: AnalyzedPage): (TextBlock & { whole: TextBlock })[] {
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
  return parts.map((lines, at) => ({
    ...block,
    ...boxAround(lines),
    lines,
    marker: at ? [] : block.marker,
    whole: block,
  }))
}

/** Tells whether two pieces share a flow. Captions and footnotes don't, so that other text can't push them away. */
function followsDirectly(above: Piece, below: Piece, fixed: readonly Box[], shapes: readonly Box[]): boolean {
  const setOf = ({ kind }: Block) => (kind === 'caption' || kind === 'footnote' ? kind : 'text')
  const isBelow = below.part.firstBaseline > above.part.lastBaseline + below.block.size * 0.5
  if (above.block.entryEnd || below.block.entryEnd) return false // Contents entries stay beside their page numbers.
  if (above.block.column !== below.block.column || setOf(above.block) !== setOf(below.block) || !isBelow)
    return false
  const around = boxAround([above.part, below.part])
  const inner = grow(around, -1)
  return ![...fixed, ...shapes.flatMap(edgesAround(around))].some((other) => {
    const shared = intersect(inner, other)
    return shared.left <= shared.right && shared.top <= shared.bottom
  })
}

/** Returns the box in which a short line is centred, and may grow: a panel, or all the width that columns leave it. */
function frameOf(block: Block, { blocks, shapes }: AnalyzedPage): Box {
  const panels = shapes.filter((shape) => shape.kind === 'panel' && contains(grow(shape, 1), block))
  const panel = minBy(panels, areaOf)
  const text = blocks.filter(({ kind }) => kind !== 'runningHead' && kind !== 'pageNumber')
  const paragraphs = text.filter(({ lines }) => lines.length > 2)
  const area = boxAround(paragraphs.length ? paragraphs : text)
  if (panel && areaOf(panel) < areaOf(area) * MAX_PANEL_SHARE) return grow(panel, -block.size * 0.5)
  const isBeside = ({ column }: Block) =>
    overlapY(column, block) > 0 && overlapX(column, block.column) < block.size
  return text.some(isBeside) ? block.column : { ...block.column, left: area.left, right: area.right }
}

function partOf(block: TextBlock, paragraph: Paragraph, page: AnalyzedPage, obstacles: readonly Box[]): Part {
  const { lines } = block
  const frame = frameOf(block, page)
  const [first, last] = [lines[0] as Line, lines.at(-1) as Line]
  const fromRight = isRightToLeft(first.glyphs)
  const found = alignmentOf(block, frame, fromRight)
  const alignment = found === 'center' && isIndentedLine(block, page) ? 'start' : found
  const box = widen(block, frame, alignment, obstacles)
  const indentOf = (line: Box) => {
    if (alignment === 'center' || alignment === 'end') return 0
    return fromRight ? box.right - line.right : line.left - box.left
  }
  const firstIndent = indentOf(block.marker.length ? { ...first, left: textStart(first) } : first)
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

const partOfInset = ({ top, bottom, lines }: TextBlock, paragraph: Paragraph, inset: Cut): Part => ({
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
  const [lefts, rights] = [lines.map(({ left }) => left), lines.map(({ right }) => right)]
  const [starts, ends] = fromRight ? [rights, lefts] : [lefts, rights]
  if (entryEnd || (marker.length && lines.length === 1)) return 'start'
  const standsAlone = kind === 'title' || kind === 'heading' || kind === 'caption'
  const isCenteredIn = ({ left, right }: Box) => {
    const [before, difference] = [box.left - left, Math.abs(box.left - left - (right - box.right))]
    const isWide = standsAlone && before > size * 0.5 && difference < size * 0.15
    return isWide || (before > size * 1.6 && difference < size)
  }
  const isCentered = isCenteredIn(column) || isCenteredIn(frame)
  if (lines.length === 1) {
    if (isCentered) return 'center'
    const isAtEnd = box.left - column.left > widthOf(column) * 0.4 && column.right - box.right < size * 0.35
    return !fromRight && isAtEnd ? 'end' : 'start'
  }
  if (agree(lines.map(centerX)) && (!agree(lefts) || (isCentered && lines.length < 4))) return 'center'
  if (lines.length > 2 && agree(ends) && !agree(starts.slice(1))) return 'end'
  if (lines.length === 2 && !marker.length && agree(ends) && !agree(lines.map(widthOf), 3)) return 'end'
  const fullEnds =
    lines.length > 2 ? ends.slice(0, -1) : [ends[0] ?? 0, fromRight ? column.left : column.right]
  return shareOf(fullEnds, (end) => Math.abs(end - median(fullEnds)) < size * 0.2) > 0.75
    ? 'justify'
    : 'start'
}

/** Returns the obstacles that a shape makes: only its edges if the block stands on it, or else the whole shape. */
const edgesAround =
  (block: Box) =>
  (shape: Box): Box[] => {
    if (!contains(grow(shape, 2), block)) return [shape]
    return [
      { ...shape, top: shape.bottom },
      { ...shape, right: shape.left },
      { ...shape, left: shape.right },
    ]
  }

/** Returns the box of a block. Blocks of one or two lines, like headings, get the free space beside them. */
function widen(block: Block, frame: Box, alignment: Part['alignment'], obstacles: readonly Box[]): Box {
  const { left, top, right, bottom, size } = block
  if (alignment === 'justify' || block.lines.length > 2) return { left, top, right, bottom }
  const beside = obstacles.filter(
    (other) => overlapY(other, block) > size * 0.3 && overlapX(other, frame) > 0,
  )
  const leftLimit = Math.max(
    frame.left,
    ...beside.filter((other) => other.right <= left).map((other) => (other.right + left) / 2),
  )
  const rightLimit = Math.min(
    frame.right,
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
