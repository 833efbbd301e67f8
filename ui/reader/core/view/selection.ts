// Text selections as ranges of characters, one for each page. Offsets are places between characters, from 0 to the
// number of characters.
import { getCenterRect, getClosestOffset, quickIntersectRect, rectsDist } from '../../../../base/pdf/geometry'
import { getSortIndex } from '../../../../base/pdf/sort-index'
import type {
  PageChar,
  PagesData,
  Point,
  Rect,
  RectsPosition,
  SelectionPoint,
  SelectionRange,
} from '../../../../base/pdf/types'
import { isRightToLeft, isSpaceAfter, toWritten } from '../writing'

export type Direction = 'left' | 'right' | 'up' | 'down'

interface Offsets {
  anchorOffset: number
  headOffset: number
}

interface TextRange extends Offsets {
  collapsed?: boolean
  rects: Rect[]
  text: string
}

interface PageSelection {
  chars: readonly PageChar[]
  /** An offset or a point; by default the start of the page. */
  anchor?: number | Point
  /** An offset or a point; by default the end of the page. */
  head?: number | Point
  /** Swaps the defaults of `anchor` and `head`. */
  reverse?: boolean
  /**
   * Which characters a point can select: headers and footers (true) or text (false). By default text, and headers and
   * footers only if the point is close to them.
   */
  isolated?: boolean
}

/** The pages over which a selection may run. */
export interface SelectablePages extends Pick<PagesData, 'get' | 'has'> {
  /** 2 in a bilingual document, where every other page is in the other language. */
  readonly step?: number
  /** Does the same as `getWholePageRange`, but also for pages whose characters have been evicted. */
  getWholePage?(pageIndex: number, isolated: boolean): SelectionRange | undefined
}

// Selecting

/** Returns the ranges from one end to the other, including all pages between them. */
export function getSelectionRanges(
  pages: SelectablePages,
  anchor: SelectionPoint,
  head: SelectionPoint,
): SelectionRange[] {
  const reverse = anchor.pageIndex > head.pageIndex
  const isolated = isIsolated(pages, anchor)
  const ranges: SelectionRange[] = []
  const lastPage = Math.max(anchor.pageIndex, head.pageIndex)
  const { step = 1 } = pages
  for (let pageIndex = Math.min(anchor.pageIndex, head.pageIndex); pageIndex <= lastPage; pageIndex += step) {
    const isAnchor = pageIndex === anchor.pageIndex
    const isHead = pageIndex === head.pageIndex
    const range =
      isAnchor || isHead
        ? extractRange({
            chars: pages.get(pageIndex)?.chars ?? [],
            pageIndex,
            reverse,
            isolated,
            anchor: isAnchor ? endOf(anchor) : undefined,
            head: isHead ? endOf(head) : undefined,
          })
        : pages.getWholePage
          ? pages.getWholePage(pageIndex, isolated)
          : getWholePageRange(pages, pageIndex, isolated)
    if (range) ranges.push(range) // Pages without text, for example with only a picture, are skipped.
  }
  return applySelectionRangeIsolation(pages, markEnds(withoutEmptyEnds(ranges, reverse), reverse))
}

/** Returns undefined for a page that has no such text or has not been read. */
export function getWholePageRange(
  pages: SelectablePages,
  pageIndex: number,
  isolated: boolean,
): SelectionRange | undefined {
  const chars = pages.get(pageIndex)?.chars.filter((char) => Boolean(char.isolated) === isolated) ?? []
  const [first, last] = [chars[0], chars.at(-1)]
  return first && last && { ...rangeOf(pages, chars, false), edges: [first, last] }
}

/**
 * Returns whether the selection begins in a header or footer. An offset between a header and text belongs to the text.
 */
function isIsolated(pages: SelectablePages, point: SelectionPoint): boolean {
  const chars = pages.get(point.pageIndex)?.chars ?? []
  if ('rects' in point) return Boolean(chars[getClosestOfKind(chars, point.rects[0])]?.isolated)
  return [chars[point.offset - 1], chars[point.offset]].every((char) => !char || char.isolated)
}

const endOf = (point: SelectionPoint): number | Point =>
  'offset' in point ? point.offset : [point.rects[0][0], point.rects[0][1]]

/**
 * Removes ranges without text, for example where a selection begins after the last character of a page. If all are
 * empty, one of them stays.
 */
function withoutEmptyEnds(ranges: SelectionRange[], reverse: boolean): SelectionRange[] {
  const filled = ranges.filter(({ collapsed }) => !collapsed)
  return filled.length ? filled : ranges.slice(...(reverse ? [-1] : [0, 1]))
}

const markEnds = (ranges: readonly SelectionRange[], reverse: boolean): SelectionRange[] =>
  ranges.map((range, index) => ({
    ...range,
    ...(index === (reverse ? ranges.length - 1 : 0) && { anchor: true }),
    ...(index === (reverse ? 0 : ranges.length - 1) && { head: true }),
  }))

/** Keeps either the text or the headers and footers, depending on where the selection began. */
export function applySelectionRangeIsolation(
  pages: SelectablePages,
  ranges: readonly SelectionRange[],
): SelectionRange[] {
  const [first, last] = [ranges[0], ranges.at(-1)]
  if (!first || !last || first.collapsed) return [...ranges]
  const isForward = first.anchor ? !first.head || isAhead(first) : isAhead(last)
  const isIsolated = Boolean(edgesOf(pages, isForward ? first : last)[isForward ? 0 : 1]?.isolated)
  const rebuilt = ranges.flatMap((range) => {
    if (range.edges) return Boolean(range.edges[0].isolated) === isIsolated ? range : []
    const chars = getCharsFromSelectionRanges(pages, [range])
    const kept = chars.filter((char) => Boolean(char.isolated) === isIsolated)
    return kept.length ? rangeOf(pages, kept, first.headOffset < first.anchorOffset) : []
  })
  return markEnds(rebuilt, !isForward)
}

const isAhead = ({ anchorOffset, headOffset }: Offsets) => anchorOffset < headOffset

/** Returns the first and the last character of the range. */
export function edgesOf(pages: SelectablePages, range: SelectionRange): readonly (PageChar | undefined)[] {
  if (range.edges) return range.edges
  const chars = getCharsFromSelectionRanges(pages, [range])
  return [chars[0], chars.at(-1)]
}

function rangeOf(pages: SelectablePages, chars: readonly PageChar[], isBackward: boolean): SelectionRange {
  const [first, last] = [chars[0] as PageChar, chars.at(-1) as PageChar]
  const [start, end] = [first.offset, last.offset + 1]
  const { pageIndex } = first
  const position = { pageIndex, rects: getRectsFromChars(chars) }
  return {
    pageIndex,
    anchorOffset: isBackward ? end : start,
    headOffset: isBackward ? start : end,
    position,
    sortIndex: getSortIndex(pages, position),
    text: getTextFromChars(chars),
  }
}

/** Moves the head of the selection by a step or to a point. The anchor stays. */
export function getModifiedSelectionRanges(
  pages: SelectablePages,
  ranges: readonly SelectionRange[],
  move: Direction | SelectionPoint,
): SelectionRange[] {
  const anchorRange = ranges.find((range) => range.anchor)
  const headRange = ranges.find((range) => range.head)
  if (!anchorRange || !headRange) return []
  const anchor = { pageIndex: anchorRange.position.pageIndex, offset: anchorRange.anchorOffset }
  const head = { pageIndex: headRange.position.pageIndex, offset: headRange.headOffset }
  if (!pages.has(head.pageIndex)) return []
  return getSelectionRanges(pages, anchor, typeof move === 'string' ? moveCaret(pages, head, move) : move)
}

interface Caret {
  pageIndex: number
  offset: number
}

function moveCaret(pages: SelectablePages, caret: Caret, direction: Direction): Caret {
  const { pageIndex, offset } = caret
  const chars = pages.get(pageIndex)?.chars ?? []
  const isBackward = direction === 'left' || direction === 'up'
  if (offset === (isBackward ? 0 : chars.length)) {
    const { step = 1 } = pages
    const nextPage = isBackward ? pageIndex - step : pageIndex + step
    const count = pages.get(nextPage)?.chars.length
    if (!count) return caret
    return { pageIndex: nextPage, offset: isBackward ? count - 1 : 1 }
  }
  const moved = {
    left: () => offset - 1,
    right: () => offset + 1,
    up: () => getPrevLineClosestOffset(chars, offset),
    down: () => getNextLineClosestOffset(chars, offset),
  }[direction]()
  return { pageIndex, offset: moved ?? offset }
}

/** Returns undefined if the next line has no end. */
export function getNextLineClosestOffset(chars: readonly PageChar[], offset: number): number | undefined {
  const lineEnd = chars.findIndex((char, index) => index >= offset && char.lineBreakAfter)
  if (lineEnd === -1 || lineEnd === chars.length - 1) return chars.length
  const nextEnd = chars.findIndex((char, index) => index > lineEnd && char.lineBreakAfter)
  return nextEnd === -1 ? undefined : closestBetween(chars, offset, lineEnd + 1, nextEnd + 1)
}

export function getPrevLineClosestOffset(chars: readonly PageChar[], offset: number): number | undefined {
  const current = Math.min(offset, chars.length - 1)
  const previousEnd = chars.findLastIndex((char, index) => index < current && char.lineBreakAfter)
  if (previousEnd === -1) return 0
  const start = chars.findLastIndex((char, index) => index < previousEnd && char.lineBreakAfter) + 1
  return closestBetween(chars, current, start, previousEnd + 1)
}

function closestBetween(chars: readonly PageChar[], offset: number, start: number, end: number) {
  const from = chars[offset]
  return from && start + getClosestOffset(chars.slice(start, end), from.rect)
}

/** Selects whole words, from the one at the anchor to the one at the head. */
export const getWordSelectionRanges = (
  pages: SelectablePages,
  anchor: SelectionPoint,
  head: SelectionPoint,
) => getUnitSelectionRanges(pages, anchor, head, getClosestWord)

export const getLineSelectionRanges = (
  pages: SelectablePages,
  anchor: SelectionPoint,
  head: SelectionPoint,
) => getUnitSelectionRanges(pages, anchor, head, getClosestLine)

function getUnitSelectionRanges(
  pages: SelectablePages,
  anchor: SelectionPoint,
  head: SelectionPoint,
  closestUnit: (chars: readonly PageChar[], rect: Rect) => Offsets | undefined,
): SelectionRange[] {
  const unitAt = (point: SelectionPoint): (Offsets & { chars: readonly PageChar[] }) | undefined => {
    const chars = pages.get(point.pageIndex)?.chars
    if (!chars || !('rects' in point)) return undefined
    return { chars, ...(closestUnit(chars, point.rects[0]) ?? { anchorOffset: 0, headOffset: chars.length }) }
  }
  const [from, to] = [unitAt(anchor), unitAt(head)]
  if (!from || !to) return []
  const isForward =
    anchor.pageIndex < head.pageIndex ||
    (anchor.pageIndex === head.pageIndex && from.anchorOffset <= to.anchorOffset)
  return getSelectionRanges(
    pages,
    { pageIndex: anchor.pageIndex, offset: isForward ? from.anchorOffset : from.headOffset },
    { pageIndex: head.pageIndex, offset: isForward ? to.headOffset : to.anchorOffset },
  )
}

export const getClosestWord = (chars: readonly PageChar[], rect: Rect) =>
  getClosestUnit(chars, rect, 'wordBreakAfter')

export const getClosestLine = (chars: readonly PageChar[], rect: Rect) =>
  getClosestUnit(chars, rect, 'lineBreakAfter')

function getClosestUnit(
  chars: readonly PageChar[],
  rect: Rect,
  endMark: 'wordBreakAfter' | 'lineBreakAfter',
): Offsets | undefined {
  let closest: Offsets | undefined
  let smallest = Number.POSITIVE_INFINITY
  let start = 0
  for (const [index, char] of chars.entries()) {
    if (!char[endMark]) continue
    // Each line is measured by itself, because a box around a hyphenated word would cover both of its lines.
    const lines = getRectsFromChars(chars.slice(start, index + 1))
    const distance = Math.min(...lines.map((line) => rectsDist(line, rect)))
    if (distance < smallest) {
      smallest = distance
      closest = { anchorOffset: start, headOffset: index + 1 }
    }
    start = index + 1
  }
  return closest
}

// Stored marks

/** Returns the text that a highlight covers, with the head at its end. */
export function getSelectionRangesByPosition(
  pages: SelectablePages,
  position: RectsPosition,
): SelectionRange[] {
  const { pageIndex, rects, nextPageRects } = position
  const chars = pages.get(pageIndex)?.chars
  const first = chars && extractRangeByRects({ chars, pageIndex, rects })
  if (!first) return []
  const nextChars = nextPageRects && pages.get(pageIndex + 1)?.chars
  const second =
    nextChars && extractRangeByRects({ chars: nextChars, pageIndex: pageIndex + 1, rects: nextPageRects })
  return markEnds(second ? [first, second] : [first], false)
}

/** Swaps anchor and head. */
export function getReversedSelectionRanges(ranges: readonly SelectionRange[]): SelectionRange[] {
  return ranges.map(({ anchor, head, ...range }) => ({
    ...range,
    anchorOffset: range.headOffset,
    headOffset: range.anchorOffset,
    ...(head && { anchor: true }),
    ...(anchor && { head: true }),
  }))
}

// One page

export function extractRange({
  pageIndex,
  ...selection
}: PageSelection & { pageIndex: number }): SelectionRange | undefined {
  return withPosition(getRangeBySelection(selection), pageIndex)
}

export function extractRangeByRects({
  pageIndex,
  chars,
  rects,
}: {
  pageIndex: number
  chars: readonly PageChar[]
  rects: readonly Rect[]
}): SelectionRange | undefined {
  return withPosition(getRangeByHighlight(chars, rects), pageIndex)
}

function withPosition(range: TextRange | undefined, pageIndex: number): SelectionRange | undefined {
  if (!range) return undefined
  const { rects, ...others } = range
  return { ...others, position: { pageIndex, rects } }
}

/** Returns undefined for a page without text. */
export function getRangeBySelection({
  chars,
  anchor,
  head,
  reverse = false,
  isolated,
}: PageSelection): TextRange | undefined {
  if (!chars.length) return undefined
  const anchorOffset = toOffset(chars, anchor ?? (reverse ? chars.length : 0), isolated)
  return getRange(chars, anchorOffset, toOffset(chars, head ?? (reverse ? 0 : chars.length), isolated))
}

function toOffset(chars: readonly PageChar[], end: number | Point, isolated?: boolean): number {
  if (typeof end === 'number') return Math.max(0, Math.min(end, chars.length))
  const [x, y] = end
  const closest = getClosestOfKind(chars, [x, y, x, y], isolated)
  const char = chars[closest] as PageChar
  return closest + (isBeyondMiddle(char, end) === isRightToLeft(char) ? 0 : 1)
}

/**
 * Returns the index of the closest character. A point in the empty margin above the text selects the text, even if a
 * header is nearer.
 */
function getClosestOfKind(chars: readonly PageChar[], place: Rect, isolated?: boolean): number {
  const closest = getClosestOffset(chars, place)
  const char = chars[closest]
  if (!char) return closest
  const isMeant =
    isolated === undefined
      ? !char.isolated || rectsDist(char.rect, place) < char.inlineRect[3] - char.inlineRect[1]
      : Boolean(char.isolated) === isolated
  if (isMeant) return closest
  const others = chars.filter((other) => Boolean(other.isolated) !== Boolean(char.isolated))
  return others[getClosestOffset(others, place)]?.offset ?? closest
}

function isBeyondMiddle({ rect, rotation }: PageChar, [x, y]: Point) {
  const [middleX, middleY] = getCenterRect(rect)
  if (rotation === 90) return y > middleY
  if (rotation === 180) return x < middleX
  if (rotation === 270) return y < middleY
  return x > middleX
}

/** Returns undefined if there is no text under the first rectangle. */
export function getRangeByHighlight(
  chars: readonly PageChar[],
  rects: readonly Rect[],
): TextRange | undefined {
  const [first, last] = [rects[0], rects.at(-1)]
  if (!first || !last) return undefined
  const start = chars.findIndex((char) => quickIntersectRect(getCenterRect(char.rect), first))
  const end = Math.max(
    0,
    chars.findLastIndex((char) => quickIntersectRect(getCenterRect(char.rect), last)),
  )
  return start === -1 || start > end + 1 ? undefined : getRange(chars, start, end + 1)
}

export function getRange(chars: readonly PageChar[], anchorOffset: number, headOffset: number): TextRange {
  if (anchorOffset === headOffset) return { collapsed: true, anchorOffset, headOffset, rects: [], text: '' }
  const covered = chars.slice(Math.min(anchorOffset, headOffset), Math.max(anchorOffset, headOffset))
  return {
    anchorOffset,
    headOffset,
    rects: getRectsFromChars(covered).map((rect) => rect.map(round) as Rect),
    text: getTextFromChars(covered),
  }
}

/** Stored positions need no more than thousandths of a point. */
const round = (coordinate: number) => Math.round(coordinate * 1000) / 1000

// Characters

export const getCharsFromSelectionRanges = (
  pages: SelectablePages,
  ranges: readonly SelectionRange[],
): PageChar[] =>
  ranges.flatMap(({ position, anchorOffset, headOffset }) => {
    const chars = pages.get(position.pageIndex)?.chars ?? []
    return chars.slice(Math.min(anchorOffset, headOffset), Math.max(anchorOffset, headOffset))
  })

/** The end of a paragraph gives two spaces, because it is the end of a line too. */
export function getTextFromChars(chars: readonly PageChar[]): string {
  const written = chars.filter((char) => !char.ignorable)
  const parts = written.map((char, index) => {
    const gap = isSpaceAfter(char, written[index + 1]) ? ' ' : ''
    return toWritten(char) + gap + (char.paragraphBreakAfter ? ' ' : '')
  })
  return parts.join('').trim()
}

/** Joins the texts of a selection into one line. A word that continues on the next page is joined without a space. */
export function joinTexts(pages: SelectablePages, ranges: readonly SelectionRange[]): string {
  return ranges.reduce((joined, range, index) => {
    const previous = ranges[index - 1]
    if (!previous) return range.text
    const [, last] = edgesOf(pages, previous)
    const [first] = edgesOf(pages, range)
    const isParted = last && (last.ignorable || !isSpaceAfter(last, first))
    return joined + (isParted ? '' : ' ') + range.text
  }, '')
}

/** Returns one rectangle for each line. */
export function getRectsFromChars(chars: readonly PageChar[]): Rect[] {
  const rects: Rect[] = []
  let start = 0
  for (const [index, char] of chars.entries()) {
    if (!char.lineBreakAfter && index < chars.length - 1) continue
    rects.push(boxOf(chars, start, index))
    start = index + 1
  }
  return rects
}

/** Both indexes are included. */
export const getRangeRects = (chars: readonly PageChar[], first: number, last: number): Rect[] =>
  getRectsFromChars(chars.slice(first, last + 1))

function boxOf(chars: readonly PageChar[], first: number, last: number): Rect {
  const box: Rect = [...(chars[first] as PageChar).inlineRect]
  for (let index = first + 1; index <= last; index++) {
    const [x1, y1, x2, y2] = (chars[index] as PageChar).inlineRect
    if (x1 < box[0]) box[0] = x1
    if (y1 < box[1]) box[1] = y1
    if (x2 > box[2]) box[2] = x2
    if (y2 > box[3]) box[3] = y2
  }
  return box
}
