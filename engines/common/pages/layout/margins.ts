// Finds what stands around the text of a page: running heads, page numbers and line numbers.
import { groupBy, intersection, minBy, partition, uniq } from 'es-toolkit'
import { areNear, type Box, boxAround, heightOf, holdsCenterOf, overlapY, widthOf } from '../box'
import type { Frame, Segment, Shape } from '../model'
import { shareOf } from '../statistics'
import { CAPTION } from './patterns'
import { isProse } from './segments'

export interface PageText {
  index: number
  frame: Frame
  segments: Segment[]
  shapes: Shape[]
}

type Edge = 'top' | 'bottom'

interface Row {
  segments: Segment[]
  /** From the edge of the page, as a share of its height. */
  depth: number
  /** To the next row inwards, in points. */
  gap: number
}

const MAX_HEAD_ROWS = 3
const MAX_HEAD_DEPTH = 0.2
/** Text never begins this close to the edge of a page, so small type here is a running head. */
const SURE_HEAD_DEPTH = 0.065
const MAX_DEPTH_DIFFERENCE = 0.006
const MIN_HEAD_GAP_EM = 0.6
const MIN_LINE_NUMBERS = 10
const MIN_NUMBERED_SHARE = 0.75
const EDGE_TOLERANCE_PT = 2
const MIN_SIDE_BAR_HEIGHT = 0.6
const MAX_SIDE_BAR_WIDTH = 0.35
/** As a share of the largest text beside the bar. */
const MAX_SIDE_BAR_SIZE = 0.7
const PAGE_NUMBER =
  /^[-–—\s]*(?:(?:page|seite|第)\s*)?(\d{1,4}|[ivxlc]{1,6})(?:\s*(?:\/|of)\s*\d+)?[-–—\s页頁]*$/i

export const isPageNumber = ({ text }: Segment) => PAGE_NUMBER.test(text)

/** The titles of slides stand where other pages have their running heads, and are often alike. */
export const isSlide = ({ frame }: Pick<PageText, 'frame'>) => frame.width > frame.height

/** `neighbours` are the pages shortly before and after this one. */
export function findRunningHeads(
  page: PageText,
  neighbours: readonly PageText[],
  bodySize: number,
): Segment[] {
  return (['top', 'bottom'] as const).flatMap((edge) => {
    // Titles are at least as large as the text, unlike the names and sections above them.
    const minTitleSize = bodySize * (edge === 'top' ? 0.95 : 1.05)
    const isLarge = (one?: Segment) => one !== undefined && one.size > minTitleSize
    const rows = rowsFrom(edge, page)
    const others = neighbours.flatMap((other) =>
      rowsFrom(edge, other).map((row) => ({ ...row, distance: other.index - page.index })),
    )
    const isHead = (row: Row) => {
      // A book may be wider than high, too. Its running heads have page numbers beside them.
      const minSize = row.segments.some(isPageNumber) ? bodySize * 1.05 : minTitleSize
      if (isSlide(page) && row.segments.some((one) => one.size > minSize && !isPageNumber(one))) return false
      const isSmallerThan = (factor: number) => row.segments.every(({ size }) => size < bodySize * factor)
      const alike = others.filter((other) => Math.abs(row.depth - other.depth) < MAX_DEPTH_DIFFERENCE)
      if (row.segments.some(({ text }) => CAPTION.test(text))) return false
      if (alike.some((other) => countsPages(row, other, other.distance))) return isSmallerThan(1.6)
      if (alike.some((other) => sharesWords(row, other))) return isSmallerThan(1.3)
      if (row === rows[0] && row.segments.every(isPageNumber)) return isSmallerThan(1.3)
      // The head of a page may name its section, while the pages around it repeat the title of the document.
      const isBesideHeads = alike.some((other) =>
        alike.some((one) => one !== other && sharesWords(one, other)),
      )
      return row.depth < SURE_HEAD_DEPTH && isSmallerThan(isBesideHeads ? 1.1 : 0.95)
    }
    const firstOfText = rows.findIndex((row) => !isHead(row))
    const heads = rows.slice(0, firstOfText < 0 ? rows.length : firstOfText)
    const text = page.segments.filter((one) => !heads.some(({ segments }) => segments.includes(one)))
    const isAboveTitle = edge === 'top' && isSlide(page) && isLarge(minBy(text, ({ top }) => top))
    // What stands close to the text belongs to it, like the first row of a table that goes on.
    const count =
      heads.findLastIndex(
        ({ gap, depth }) => isAboveTitle || gap > bodySize * MIN_HEAD_GAP_EM || depth < SURE_HEAD_DEPTH / 2,
      ) + 1
    return heads.slice(0, count).flatMap(({ segments }) => segments)
  })
}

/** Returns the small text on a panel along the side of a slide, such as a list of its sections, that others repeat. */
export function findSideBars(
  { segments, shapes, frame }: PageText,
  neighbours: readonly PageText[],
): Segment[] {
  const bars = shapes.filter(
    (shape) =>
      shape.kind === 'panel' &&
      Math.min(shape.left, frame.width - shape.right) < EDGE_TOLERANCE_PT &&
      heightOf(shape) > frame.height * MIN_SIDE_BAR_HEIGHT &&
      widthOf(shape) < frame.width * MAX_SIDE_BAR_WIDTH,
  )
  const isRepeated = ({ text, left, top }: Segment) =>
    neighbours.some((other) =>
      other.segments.some(
        (one) => one.text === text && Math.abs(one.left - left) < 1 && Math.abs(one.top - top) < 1,
      ),
    )
  const [inBars, text] = partition(segments, (one) => bars.some((bar) => holdsCenterOf(bar, one)))
  const titleSize = Math.max(...text.map(({ size }) => size))
  return inBars.filter((one) => one.size < titleSize * MAX_SIDE_BAR_SIZE && isRepeated(one))
}

/** Tells whether a float is a logo or banner at the edge of the page, which a neighbouring page repeats. */
export function isLetterhead(box: Box, page: PageText, neighbours: readonly PageText[]): boolean {
  const edge = page.frame.height * MAX_HEAD_DEPTH
  if (box.bottom > edge && box.top < page.frame.height - edge) return false
  if (page.segments.some((segment) => CAPTION.test(segment.text) && areNear(box, segment, segment.size * 3)))
    return false
  const contentOf = ({ shapes, segments }: PageText) =>
    [
      ...shapes
        .filter((shape) => holdsCenterOf(box, shape))
        .map(({ left, top }) => [left, top].map(Math.round)),
      ...segments.filter((one) => holdsCenterOf(box, one) && !isPageNumber(one)).map(({ text }) => text),
    ].join()
  return neighbours.some((other) => contentOf(other) === contentOf(page))
}

/** Returns the numbers beside the lines of a manuscript. They count up from the top to the foot of the text. */
export function findLineNumbers(segments: readonly Segment[]): Segment[] {
  const numbers = segments.filter(({ text }) => /^\d{1,4}$/.test(text))
  const columns = (['left', 'right'] as const).flatMap((edge) =>
    Object.values(groupBy(numbers, (number) => Math.round(number[edge] / EDGE_TOLERANCE_PT))),
  )
  const counting = columns.filter((column) => column.length >= MIN_LINE_NUMBERS && counts(column))
  return uniq(counting.filter((column) => isBesideText(column, segments)).flat())
}

function counts(column: Segment[]): boolean {
  const values = column.sort((a, b) => a.top - b.top).map(({ text }) => Number(text))
  const steps = values.slice(1).map((value, at) => value - (values[at] ?? 0))
  return steps[0] !== undefined && steps[0] > 0 && shareOf(steps, (step) => step === steps[0]) > 0.9
}

/** The first column of a table may count too, but rarely along a whole page. */
function isBesideText(column: readonly Segment[], segments: readonly Segment[]): boolean {
  const numbers = boxAround(column)
  const text = segments.filter((one) => !column.includes(one))
  const [toRight, toLeft] = [
    shareOf(text, (one) => one.left > numbers.right),
    shareOf(text, (one) => one.right < numbers.left),
  ]
  const spansPage = heightOf(numbers) > heightOf(boxAround(text)) * MIN_NUMBERED_SHARE
  return (
    toRight + toLeft > 0.95 &&
    Math.max(toRight, toLeft) > 0.85 &&
    (spansPage || text.filter(isProse).length > column.length / 2)
  )
}

function rowsFrom(edge: Edge, { segments, frame }: PageText): Row[] {
  const outer = (segment: Segment) => (edge === 'top' ? segment.top : frame.height - segment.bottom)
  const rows: Row[] = []
  for (const segment of segments.toSorted((a, b) => outer(a) - outer(b))) {
    const row = rows.at(-1)
    const overlap = row ? overlapY(boxAround(row.segments), segment) : 0
    if (row && overlap > segment.size * 0.3) {
      row.segments.push(segment)
      continue
    }
    if (row) row.gap = -overlap
    const depth = outer(segment) / frame.height
    if (rows.length === MAX_HEAD_ROWS || depth > MAX_HEAD_DEPTH) break
    rows.push({ segments: [segment], depth, gap: Infinity })
  }
  return rows
}

const countsPages = (row: Row, other: Row, distance: number) =>
  outerNumbers(row).some((number) => outerNumbers(other).includes(number + distance))

function sharesWords(row: Row, other: Row): boolean {
  // Two sections that begin a page may have the same name.
  const [section, otherSection] = [row, other].map(({ segments }) =>
    segments.flatMap(({ text }) => /^\d+(?:\.\d+)+/.exec(text)?.[0] ?? []).join(),
  )
  if (section && otherSection && section !== otherSection) return false
  const wordsOf = ({ segments }: Row) => segments.map(({ text }) => text.replace(/[\d\s]+/g, ''))
  return intersection(wordsOf(row), wordsOf(other)).some((words) => /.{4}|\p{Script=Han}{2}/u.test(words))
}

/** Returns the numbers at both ends of a row, except for the raised number of a footnote. */
const outerNumbers = ({ segments }: Row) =>
  segments.flatMap(({ text, glyphs, size }) => {
    const [leading, trailing] = [/^\d+(?!\S)/.exec(text), /(?<!\S)\d+$/.exec(text)]
    const isRaised = (glyphs[0]?.size ?? 0) < size * 0.9
    return [isRaised ? null : leading, trailing].flatMap((match) => (match ? Number(match[0]) : []))
  })
