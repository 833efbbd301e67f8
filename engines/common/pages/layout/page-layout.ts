// The blocks of one page, in reading order.
import { partition, uniqBy } from 'es-toolkit'
import { boxAround, grow, holdsCenterOf, overlapX } from '../box'
import type { Block, Glyph, PageContent, Segment, Shape } from '../model'
import { findAuthors } from './authors'
import { findBlocks, toBlock } from './blocks'
import type { BodyType } from './body-type'
import { type Column, findColumns, type Item, isSegment } from './columns'
import { findFloats } from './floats'
import { findMarginNotes, insertMarginNotes } from './margin-notes'
import {
  findLineNumbers,
  findRunningHeads,
  findSideBars,
  isLetterhead,
  isPageNumber,
  type PageText,
} from './margins'
import { assignRoles } from './roles'
import { findLines } from './segments'
import { findGrids } from './table-cells/grids'
import { readCells } from './table-cells/read-cells'

const MIN_LOGO_SIZE_RATIO = 2.2

export type SegmentedPage = PageContent & PageText

export function layOutPage(page: SegmentedPage, neighbours: readonly PageText[], body: BodyType): Block[] {
  const bodySize = body.size
  const heads = findRunningHeads(page, neighbours, bodySize)
  const numbers = findLineNumbers(page.segments)
  // The first column of a table may count like the lines of a manuscript.
  const grids = numbers.length ? findGrids(page.shapes.filter(({ kind }) => kind === 'rule')) : []
  const lineNumbers = numbers.filter((number) => !grids.some((grid) => holdsCenterOf(grid, number)))
  const inMargin = new Set([...heads, ...lineNumbers, ...findSideBars(page, neighbours)])
  const segments = page.segments.filter((segment) => !inMargin.has(segment))
  const shapes = [...page.shapes, ...turnedTextAsShapes(page.glyphs, segments), ...logosAsShapes(segments)]
  const { floats, rest } = findFloats({ ...page, shapes, segments }, bodySize, (box) =>
    isLetterhead(box, page, neighbours),
  )
  const notes = findMarginNotes(rest, bodySize)
  const text = rest.filter((segment) => !notes.includes(segment))
  const items = [...text, ...floats]
  const byGutters = findColumns(items, bodySize)
  const authors = page.index === 0 ? findAuthors(text) : []
  const found = shareColumn(authors, byGutters) ? columnsAround(authors, items, bodySize) : byGutters
  const withCells = (block: Block) =>
    block.kind === 'table' ? { ...block, cells: readCells(block, page) } : block
  const blocks = assignRoles(findBlocks(found, page.isScan, notes), page, body)
  const noteBlocks = assignRoles(findBlocks(findColumns(notes, bodySize), page.isScan), page, body)
  const [above, below] = partition(heads.map(toHeadBlock), ({ top }) => top < page.frame.height / 2)
  return [...above, ...insertMarginNotes(blocks.map(withCells), noteBlocks), ...below]
}

/** Tells whether authors who stand side by side would be read as one. */
function shareColumn(authors: Segment[][], columns: readonly Column[]): boolean {
  return columns.some(({ items }) => {
    const glyphs = new Set(items.filter(isSegment).flatMap((segment) => segment.glyphs))
    const names = authors.flatMap(([name]) => (name && glyphs.has(name.glyphs[0] as Glyph) ? name : []))
    return uniqBy(names, ({ baseline }) => baseline).length < names.length
  })
}

function columnsAround(authors: Segment[][], items: Item[], bodySize: number): Column[] {
  const names = boxAround(authors.flat())
  const taken = new Set(authors.flat().flatMap(({ glyphs }) => glyphs))
  const others = items.filter((item) => !isSegment(item) || !item.glyphs.some((glyph) => taken.has(glyph)))
  const [above, below] = partition(others, (item) => item.bottom < names.top + 1)
  const area = boxAround(items)
  return [
    ...findColumns(above, bodySize, area),
    // The area is wider than the lines, so that the widest one counts as centred too.
    ...authors.map((lines) => ({ area: grow(boxAround(lines), bodySize * 2), items: lines })),
    ...findColumns(below, bodySize, area),
  ]
}

const toHeadBlock = (segment: Segment) =>
  toBlock(isPageNumber(segment) ? 'pageNumber' : 'runningHead', findLines([segment]), segment)

/** Large type with small type upon it is a logo, like a journal's name. Text that lies on a watermark isn't small. */
function logosAsShapes(segments: readonly Segment[]): Shape[] {
  return segments.flatMap((large) => {
    const upon = segments.filter((one) => one !== large && holdsCenterOf(large, one))
    const isLogo = upon.length === 1 && upon.every(({ size }) => size * MIN_LOGO_SIZE_RATIO < large.size)
    return isLogo ? { ...boxAround([large, ...upon]), kind: 'drawing' as const } : []
  })
}

/** Sideways text is the title of an axis or a turned table. A stamp in the margin and a watermark are left out. */
function turnedTextAsShapes(glyphs: readonly Glyph[], segments: readonly Segment[]): Shape[] {
  const text = boxAround(segments)
  return glyphs
    .filter((glyph) => glyph.direction === 'sideways' && overlapX(text, glyph) > -glyph.size)
    .map((glyph) => ({ ...boxAround([glyph]), kind: 'drawing' }))
}
