// Finds the tables of a page.
import {
  type Box,
  boxAround,
  centerX,
  contains,
  coveredStretches,
  extend,
  grow,
  heightOf,
  holdsCenterOf,
  overlapX,
  overlapY,
  widthOf,
} from '../box'
import type { Line, Segment } from '../model'
import { shareOf } from '../statistics'
import { CAPTION, EQUATION_NUMBER, LEADER } from './patterns'
import { findLines, isCode, isCodeLine, isProse, MAX_WORD_GAP_EM } from './segments'
import { findGrids, type Grid, joinLevelRules } from './table-cells/grids'

const MIN_RULE_WIDTH_EM = 5
/** At least one column of a long table is narrower than this. Otherwise they are columns of the page. */
const MAX_NARROW_COLUMN_EM = 13
/** A wider column with more lines of prose than these is running text beside something else. */
const MAX_CELL_WIDTH_EM = 20
const MAX_CELL_PROSE_LINES = 4
const MIN_UNRULED_ROWS = 3
/** Larger text between two rules is a heading. */
const MAX_SIZE_RATIO = 1.3
/** Matches the dots that lead to a page number, on whichever side of the text it stands. */
const DOTS = /(?:[.·…]\s?){6}/
/** The head above the first rule is this near to it, and so is the next row below the last one. */
const MAX_OUTER_GAP_EM = 0.7
const ALIGNED_PT = 1.5
/** Further lines of a cell are this near to each other. */
const MAX_GAP_WITHIN_CELL_EM = 0.35

/** The room between two rules. */
interface Band {
  box: Box
  segments: Segment[]
  /** An "open" band, like a head that spans columns, belongs to a table if there are columns above or below it. */
  content: 'columns' | 'open' | 'other'
}

/** A table has rules around its cells, or lies between level rules of the same length with text in columns between them. */
export function findRuledTables(
  rules: readonly Box[],
  segments: readonly Segment[],
  bodySize: number,
): Box[] {
  const grids = findGrids(rules).filter((grid) => holdsTexts(grid, segments))
  const others = rules.filter((rule) => !grids.some((grid) => holdsCenterOf(grow(grid, 2), rule)))
  const stacks: Box[][] = []
  for (const rule of joinLevelRules(others).filter((rule) => widthOf(rule) > bodySize * MIN_RULE_WIDTH_EM)) {
    const isAligned = ([first]: Box[]) =>
      first && Math.abs(first.left - rule.left) < 4 && Math.abs(first.right - rule.right) < 4
    const stack = stacks.find(isAligned)
    if (stack) stack.push(rule)
    else stacks.push([rule])
  }
  const tables = [...grids, ...stacks.flatMap((stack) => tablesInStack(stack, segments, bodySize))]
  const outside = segments.filter((segment) => !tables.some((table) => holdsCenterOf(table, segment)))
  return tables.map((table) => {
    const inside = segments.filter((segment) => holdsCenterOf(table, segment))
    return withOuterRows(table, inside, outside)
  })
}

/** Tells a table from the grid of a chart or a form, and from the frame around a figure with its caption. */
function holdsTexts({ cells, ...box }: Grid, segments: readonly Segment[]): boolean {
  const inside = segments.filter((segment) => holdsCenterOf(box, segment))
  const filled = cells.filter((cell) =>
    inside.some((segment) => overlapX(cell, segment) > 0 && overlapY(cell, segment) > 0),
  )
  return filled.length > Math.max(2, cells.length * 0.3) && !inside.some(({ text }) => CAPTION.test(text))
}

/** Adds the head above the first rule and the rows below the last one, if they stand in the columns of the table. */
function withOuterRows(table: Box, inside: readonly Segment[], outside: readonly Segment[]): Box {
  const columns = columnsOf(findLines(inside))
  const isInColumn = (segment: Segment) =>
    columns.some((column) =>
      [segment.left - column.left, segment.right - column.right, centerX(segment) - centerX(column)].some(
        (offset) => Math.abs(offset) < ALIGNED_PT,
      ),
    )
  const isRow = (line: Line) =>
    line.segments.length > 1 &&
    line.segments.length <= columns.length &&
    line.segments.every(isInColumn) &&
    contains(grow(table, 1), { ...line, top: table.top, bottom: table.bottom })
  const lines = findLines(outside.filter((one) => overlapX(one, table) > 0))
  const whole = boxAround([table])
  const isNext = (line: Line) => isRow(line) && overlapY(line, whole) > -line.size * MAX_OUTER_GAP_EM
  const head = lines.findLast((line) => line.bottom < table.top + 1)
  if (head && isNext(head)) extend(whole, head)
  const rows = findLines(inside)
  for (const line of lines.filter(({ top }) => top > table.bottom - 1)) {
    if (!isNext(line) && !(whole.bottom > table.bottom && continuesCell(line, rows))) break
    extend(whole, line)
    rows.push(line)
  }
  return whole
}

/** Returns how many of the lines, from `start` on, are the rows of a table without rules. */
export function countUnruledRows(lines: readonly Line[], start: number): number {
  let end = start
  const isRow = (line: Line | undefined, previous = line) =>
    line &&
    previous &&
    line.top - previous.bottom < line.size * 1.5 &&
    hasCells(line) &&
    !LEADER.test(line.text) &&
    !DOTS.test(line.text)
  let count = 0
  for (; end < lines.length; end++) {
    if (isRow(lines[end], end > start ? lines[end - 1] : undefined)) count++
    else if (!continuesCell(lines[end] as Line, lines.slice(start, end))) break
  }
  const rows = lines.slice(start, end)
  if (count < MIN_UNRULED_ROWS || rows.every(isCodeLine)) return 0
  const columns = columnsOf(rows)
  // Two columns of which one holds sentences are a list with its labels.
  const isList =
    columns.length === 2 &&
    (widthOf(columns[0] as Box) < (rows[0] as Line).size * 2.5 ||
      rows.some(({ segments }) => segments.some(isProse)))
  return columns.length < 2 || isList ? 0 : rows.length
}

/** Tells whether a line holds only further text of cells in the last row, none of them in the first column. */
function continuesCell(line: Line, rows: readonly Line[]): boolean {
  const above = rows.at(-1)
  if (!above || line.top - above.bottom > line.size * MAX_GAP_WITHIN_CELL_EM) return false
  const starts = rows.flatMap(({ segments }) => segments.slice(1).map(({ left }) => left))
  return line.segments.every(({ left }) => starts.some((start) => Math.abs(start - left) < ALIGNED_PT))
}

const columnsOf = (lines: readonly Line[]) =>
  coveredStretches(
    lines.flatMap(({ segments }) => segments),
    (lines[0]?.size ?? 0) * MAX_WORD_GAP_EM * 0.8,
  )

const hasCells = ({ segments, size }: Line) =>
  coveredStretches(segments, size * 1.2).length > 1 && !EQUATION_NUMBER.test(segments.at(-1)?.text ?? '')

function tablesInStack(rules: readonly Box[], segments: readonly Segment[], bodySize: number): Box[] {
  const bands = rules.slice(1).map((rule, at): Band => {
    const box = boxAround([rules[at] as Box, rule])
    const inside = segments.filter((segment) => holdsCenterOf(box, segment))
    return { box, segments: inside, content: judgeBand(box, inside, bodySize) }
  })
  joinLongRows(bands, bodySize)
  const tables: Box[] = []
  let table: Band[] = []
  for (const band of [...bands, undefined]) {
    if (band && band.content !== 'other') {
      table.push(band)
      continue
    }
    if (table.some(({ content }) => content === 'columns'))
      tables.push(boxAround(table.map(({ box }) => box)))
    table = []
  }
  return tables.filter((table) => findLines(segments.filter((one) => holdsCenterOf(table, one))).length > 1)
}

/** A cell may hold a whole paragraph. It belongs to the table if other rows have the same columns. */
function joinLongRows(bands: Band[], bodySize: number) {
  const startsOf = ({ segments }: Band) =>
    coveredStretches(segments, bodySize * MAX_WORD_GAP_EM * 0.8).map(({ left }) => Math.round(left))
  const rows = bands.filter(({ content }) => content === 'columns').map((band) => startsOf(band).join())
  for (const band of bands) {
    const starts = startsOf(band)
    const isAlike = starts.length > 1 && rows.filter((row) => row === starts.join()).length > 1
    if (band.content === 'other' && isAlike) band.content = 'columns'
  }
}

function judgeBand(band: Box, segments: Segment[], bodySize: number): Band['content'] {
  if (!segments.length) return heightOf(band) < bodySize * 1.5 ? 'open' : 'other'
  const sticksOut = !contains(grow(band, bodySize), boxAround(segments))
  const areHeadings = shareOf(segments, ({ size }) => size > bodySize * MAX_SIZE_RATIO) > 0.5
  if (sticksOut || areHeadings || segments.some(({ text }) => CAPTION.test(text))) return 'other'
  const lines = findLines(segments)
  if (shareOf(lines, ({ text }) => LEADER.test(text)) > 0.3) return 'other'
  const split = lines.filter((line) => line.segments.length > 1)
  const columns = columnsOf(split.length > 3 ? split.slice(2) : split)
  const hasNarrowColumn = columns.some((column) => widthOf(column) < bodySize * MAX_NARROW_COLUMN_EM)
  const crossesColumns = (line: Line) =>
    line.segments.some(
      (one) => isProse(one) && columns.filter((column) => overlapX(column, one) > 0).length > 1,
    )
  const isListing = lines.length > 2 && lines.every(isCode) && split.length < lines.length * 0.8
  const isRunningText = (column: Box) => {
    const inside = segments.filter((segment) => overlapX(column, segment) > 0)
    // Each entry of a table begins anew, while most lines of a text begin within a sentence.
    const areEntries = shareOf(inside, ({ text }) => /^\p{Lu}/u.test(text)) > 0.8
    return (
      widthOf(column) > bodySize * MAX_CELL_WIDTH_EM &&
      inside.length > MAX_CELL_PROSE_LINES &&
      shareOf(inside, isProse) > 0.5 &&
      !areEntries
    )
  }
  if (columns.some(isRunningText)) return 'other'
  const isTabular = columns.length > 1 && (hasNarrowColumn || lines.length <= 3) && !isListing
  if (isTabular && shareOf(lines, crossesColumns) < 0.25 && split.length > lines.length * 0.2)
    return 'columns'
  return lines.length <= 2 && heightOf(band) < bodySize * 4 ? 'open' : 'other'
}
