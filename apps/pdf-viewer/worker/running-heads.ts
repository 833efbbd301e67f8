// Finds headers and footers. These are lines at the same position on neighbouring pages, such as a title with the page
// number.
import type { Rect } from '../../../base/pdf/types'
import { type Letter, toRect } from './letters'
import { heightOf, isBeside, type Line } from './text-flow'
import type { TextPage } from './text-page'

/** The neighbouring pages by their distance. 1 is the next page. */
export type Neighbours = ReadonlyMap<number, TextPage>

/** Pages that have more rows in common are steps of one drawing, or forms. */
const MAX_ROWS = 4
const MAX_SHIFT = 1.5 // points
/** Shares of the height of a line. */
const MIN_GAP = 0.45
const MAX_HEIGHT = 1.3

/** Lines side by side. */
type Row = HeadLine[]

interface HeadLine extends Line {
  text: string
}

export function markHeads(page: TextPage, neighbours: Neighbours) {
  const running = new Set(getRunningLetters(page, neighbours))
  for (const letter of page.letters) letter.isolated = !running.has(letter)
}

export function getRunningLetters(page: TextPage, neighbours: Neighbours): Letter[] {
  const others = [...findHeads(page, neighbours), ...findMarginalia(page)]
  return page.letters.filter(
    (letter, index) =>
      !page.lineNumbers.has(letter) && !others.some(({ first, last }) => index >= first && index <= last),
  )
}

type Edge = 'top' | 'bottom'

interface Edges extends Record<Edge, Row[]> {
  distance: number
}

function findHeads(page: TextPage, neighbours: Neighbours): Line[] {
  // Titles are larger than the text. A page full of drawings may have no text, so the neighbours are measured too.
  const maxHeight =
    Math.max(...[page, ...neighbours.values()].map(({ textHeight }) => textHeight)) * MAX_HEIGHT
  const others = Array.from(neighbours, ([distance, other]) => ({ distance, ...edgesOf(other) }))
  const { top, bottom } = edgesOf(page)
  const topCount = countHeads('top', top, others, maxHeight)
  const bottomCount = countHeads('bottom', bottom, others, maxHeight)
  const most = Math.min(MAX_ROWS, Math.max(2, page.lines.length / 3)) // Slides have few lines.
  if (Math.max(topCount, bottomCount) > most) return []
  return [...withoutText(top, topCount), ...withoutText(bottom, bottomCount)].flat()
}

function countHeads(edge: Edge, rows: readonly Row[], others: readonly Edges[], maxHeight: number): number {
  const isHead = (line: HeadLine, isOutermost: boolean) =>
    heightOf(line) <= maxHeight &&
    others.reduce((sum, other) => sum + evidenceFor(line, edge, isOutermost, other), 0) >= FULL_EVIDENCE
  const count = rows.findIndex((row, index) => !row.some((line) => isHead(line, index === 0)))
  return count < 0 ? rows.length : count
}

/** The evidence that makes a line a header or footer. A single neighbour can give all of it. */
const FULL_EVIDENCE = 2

function evidenceFor(
  line: HeadLine,
  edge: Edge,
  isOutermost: boolean,
  { distance, ...other }: Edges,
): number {
  const outermost = [...(other.top[0] ?? []), ...(other.bottom[0] ?? [])]
  if (isOutermost && outermost.some(({ text }) => isNumberBefore(line.text, text, distance)))
    return FULL_EVIDENCE
  const atSamePlace = other[edge].flat().filter((otherLine) => isAtSamePlace(line, otherLine))
  return Math.max(0, ...atSamePlace.map(({ text }) => likenessOf(line.text, text, distance)))
}

const edgesOf = (page: TextPage) => ({ top: rowsFrom('top', page), bottom: rowsFrom('bottom', page) })

/** Returns the outermost rows, from the edge of the page inwards. */
function rowsFrom(edge: Edge, page: TextPage): Row[] {
  const lines = page.lines
    .filter(({ rotation }) => rotation === page.rotation)
    .sort((a, b) => (edge === 'top' ? b.top - a.top : a.bottom - b.bottom))
  const rows: Row[] = []
  for (const line of lines) {
    const row = rows.at(-1)
    const headLine = { ...line, text: page.textOf(line) }
    if (row?.some((other) => isBeside(other, line))) row.push(headLine)
    else if (rows.length > MAX_ROWS) break
    else rows.push([headLine])
  }
  return rows
}

const isAtSamePlace = (a: Line, b: Line) =>
  Math.abs(a.bottom - b.bottom) < MAX_SHIFT && Math.abs(a.top - b.top) < MAX_SHIFT

/**
 * Returns full evidence for the same words with numbers that are equal or count the pages, and half of it when only the
 * page numbers fit.
 */
function likenessOf(text: string, other: string, distance: number): number {
  if (text === other) return FULL_EVIDENCE
  const [numbers, otherNumbers] = [numbersIn(text), numbersIn(other)]
  const isAlike =
    withoutNumbers(text) === withoutNumbers(other) &&
    numbers.every((number, index) => [0, distance].includes((otherNumbers[index] ?? 0) - number))
  if (isAlike) return FULL_EVIDENCE
  return isNextPageNumber(text, other, distance) ? FULL_EVIDENCE / 2 : 0
}

/**
 * Returns whether the text is only a page number, which the other text continues. The position isn't compared, because
 * it often differs on the first page of a chapter.
 */
const isNumberBefore = (text: string, other: string, distance: number) =>
  /^\W*(\d+|[ivxlc]+)\W*$/.test(text) && isNextPageNumber(text, other, distance)

function isNextPageNumber(text: string, other: string, distance: number): boolean {
  const otherNumbers = pageNumbersIn(other)
  return pageNumbersIn(text).some((number) => otherNumbers.includes(number + distance))
}

const NUMBER = /\d+|\b[ivxlc]+\b/g
const withoutNumbers = (text: string) => text.replace(NUMBER, '#')
const numbersIn = (text: string) => Array.from(text.matchAll(NUMBER), ([number]) => toNumber(number))

/** Returns the numbers at the beginning and end of the text. */
const pageNumbersIn = (text: string) =>
  Array.from(text.matchAll(/^\W*(\d+|[ivxlc]+)\b|\b(\d+|[ivxlc]+)\W*$/g), ([, first, last]) =>
    toNumber((first ?? last) as string),
  )

const romanValues: Record<string, number> = { i: 1, v: 5, x: 10, l: 50, c: 100 }

function toNumber(number: string): number {
  if (/\d/.test(number)) return Number(number)
  const values = [...number].map((digit) => romanValues[digit] as number)
  return values.reduce((sum, value, index) => sum + (value < (values[index + 1] ?? 0) ? -value : value), 0)
}

/**
 * Leaves out rows that are close to the text, because they belong to it. An example is the first row of a table that
 * continues on this page.
 */
function withoutText(rows: readonly Row[], count: number): readonly Row[] {
  let heads = count
  while (heads && !isApart(rows[heads - 1] as Row, rows[heads])) heads--
  return rows.slice(0, heads)
}

function isApart(outer: Row, inner: Row | undefined): boolean {
  if (!inner) return true
  const [outerExtent, innerExtent] = [extentOf(outer), extentOf(inner)]
  const gap = Math.max(outerExtent.bottom - innerExtent.top, innerExtent.bottom - outerExtent.top)
  return gap > heightOf(outer[0] as Line) * MIN_GAP
}

const extentOf = (row: Row) => ({
  bottom: Math.min(...row.map(({ bottom }) => bottom)),
  top: Math.max(...row.map(({ top }) => top)),
})

/** Returns turned lines beside the text, along the edge of the paper. */
function findMarginalia(page: TextPage): Line[] {
  const turned = page.lines.filter(({ rotation }) => rotation !== page.rotation)
  if (!turned.length) return []
  const boxes = page.lines.filter(({ rotation }) => rotation === page.rotation).map(boxOf)
  const [left, right] = [Math.min(...boxes.map(([x1]) => x1)), Math.max(...boxes.map(([, , x2]) => x2))]
  return turned.filter((line) => {
    const [x1, , x2] = boxOf(line)
    return x2 < left || x1 > right
  })
}

const boxOf = (line: Line): Rect => toRect(line, line.bottom, line.top)
