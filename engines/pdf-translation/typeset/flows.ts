// Finds the flows of a page.
import { partition, sumBy } from 'es-toolkit'
import {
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
import { haveSameSize } from '../../common/pages/layout/paragraphs'
import type { AnalyzedPage, Block, Line, TextBlock } from '../../common/pages/model'
import type { Flow, Paragraph, Part } from '../model'
import { holdsRule } from '../rewrite/cuts'
import { findCenteredCells, findCenteredStacks } from './centered-stacks'
import { edgesAround, linesInColumn, partOf, partOfInset } from './placement'

/** The least gap between a flow that grows and the obstacle below it, in em and as a share of the gap in the source. */
const MIN_GAP_EM = 0.35
const MIN_GAP_SHARE = 0.4
/** On a page that isn't full, text may grow down to this share of its height. */
const USUAL_TEXT_FOOT = 0.88
/** The least gap between the text and a page number or running foot. */
const MIN_FOOT_GAP_EM = 2

interface Piece {
  block: TextBlock
  part: Part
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
  const stacks = page.index === 0 ? findCenteredStacks(pieces) : []
  const centered = new Set<TextBlock>([...stacks, ...findCenteredCells(page.blocks)])
  const placed = pieces.map((block, at): Piece => {
    const others = [
      ...fixed,
      ...pieces.filter((_, other) => other !== at),
      ...shapes.flatMap(edgesAround(block)),
    ]
    const paragraph = paragraphs.get(block.whole) as Paragraph
    if (paragraph.inset) return { block, part: partOfInset(block, paragraph, paragraph.inset) }
    return {
      block,
      part: partOf(block, paragraph, page, others, centered.has(block) || centered.has(block.whole)),
    }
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

/** Centres lines that don't show their alignment if the lines next to them are centred, as in a list of authors. */
function centerFullLines(group: readonly Piece[]) {
  for (const [at, { block, part }] of group.entries()) {
    const centered = [group[at - 1], group[at + 1]].find(
      (beside) =>
        beside?.part.alignment === 'center' &&
        Math.abs(centerX(beside.block) - centerX(block)) < block.size * 0.35 &&
        haveSameSize(beside.block, block),
    )
    if (part.alignment !== 'start' || part.lineCount !== 1 || !centered) continue
    const [center, reach] = [centerX(block), Math.max(widthOf(block), widthOf(centered.part)) / 2]
    Object.assign(part, { alignment: 'center', left: center - reach, right: center + reach, firstIndent: 0 })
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
  for (const line of linesInColumn(block)) {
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
