// Finds tables, and reads their cells if the rows and columns are clear.
import {
  type Box,
  boxAround,
  centerY,
  contains,
  coveredStretches,
  extend,
  grow,
  heightOf,
  holdsCenterOf,
  overlapX,
  widthOf,
} from '../box'
import type { Line, Segment } from '../model'
import { shareOf } from '../statistics'
import { toCharacters } from '../text/characters'
import { formulaText } from '../text/inline-formulas'
import { CAPTION, EQUATION_NUMBER, LEADER, STARTS_LOWERCASE } from './patterns'
import { findLines, isCode, isProse, MAX_WORD_GAP_EM } from './segments'

const MIN_RULE_WIDTH_EM = 5
/** At least one column of a long table is narrower than this. Otherwise they are columns of the page. */
const MAX_NARROW_COLUMN_EM = 13
/** A wider column with more lines of prose than these is running text beside something else. */
const MAX_CELL_WIDTH_EM = 20
const MAX_CELL_PROSE_LINES = 4
const MIN_UNRULED_ROWS = 3

/** The room between two rules. */
interface Band {
  box: Box
  segments: Segment[]
  /** An "open" band, like a head that spans columns, belongs to a table if there are columns above or below it. */
  content: 'columns' | 'open' | 'other'
}

/** A table lies between level rules of the same length, with text in columns between them. */
export function findRuledTables(
  rules: readonly Box[],
  segments: readonly Segment[],
  bodySize: number,
): Box[] {
  const stacks: Box[][] = []
  for (const rule of joinLevelRules(rules).filter((rule) => widthOf(rule) > bodySize * MIN_RULE_WIDTH_EM)) {
    const isAligned = ([first]: Box[]) =>
      first && Math.abs(first.left - rule.left) < 4 && Math.abs(first.right - rule.right) < 4
    const stack = stacks.find(isAligned)
    if (stack) stack.push(rule)
    else stacks.push([rule])
  }
  return stacks.flatMap((stack) => tablesInStack(stack, segments, bodySize))
}

/** Returns how many of the lines, from `start` on, are the rows of a table without rules. */
export function countUnruledRows(lines: readonly Line[], start: number): number {
  let end = start
  const isRow = (line: Line | undefined, previous = line) =>
    line &&
    previous &&
    line.top - previous.bottom < line.size * 1.5 &&
    hasCells(line) &&
    !LEADER.test(line.text)
  while (isRow(lines[end], end > start ? lines[end - 1] : undefined)) end++
  const rows = lines.slice(start, end)
  if (rows.length < MIN_UNRULED_ROWS || rows.every(isCode)) return 0
  const columns = columnsOf(rows)
  // Two columns of which one holds sentences are a list with its labels.
  const isList =
    columns.length === 2 &&
    (widthOf(columns[0] as Box) < (rows[0] as Line).size * 2.5 ||
      rows.some(({ segments }) => segments.some(isProse)))
  return columns.length < 2 || isList ? 0 : rows.length
}

/** Returns the texts of the cells row by row, or undefined when they would be a guess. */
export function readCells(lines: readonly Line[]): string[][] | undefined {
  const columns = columnsOf(lines)
  const glyphs = lines.flatMap((line) => line.glyphs)
  const hasFormulas =
    glyphs.some(({ font }) => font.hangs) || shareOf(glyphs, ({ font }) => font.isMath) > 0.12
  if (columns.length < 2 || lines.length < 2 || hasFormulas) return undefined
  const rows: string[][] = []
  for (const line of lines) {
    const parts = columns.map((column) => line.segments.filter((segment) => overlapX(column, segment) > 0))
    if (parts.some((part) => coveredStretches(part, line.size * 1.2).length > 1)) return undefined
    // `formulaText` marks exponents, which would otherwise look like a further digit.
    const cells = parts.map((part) => formulaText(toCharacters(part.flatMap(({ glyphs }) => glyphs)), line))
    const above = rows.at(-1)
    const isWrapped = cells.includes('') && cells.every((cell) => !cell || STARTS_LOWERCASE.test(cell))
    if (above && isWrapped) rows[rows.length - 1] = above.map((cell, at) => `${cell} ${cells[at]}`.trim())
    else rows.push(cells)
  }
  return shareOf(rows.flat(), Boolean) > 0.7 ? rows : undefined
}

const columnsOf = (lines: readonly Line[]) =>
  coveredStretches(
    lines.flatMap(({ segments }) => segments),
    (lines[0]?.size ?? 0) * MAX_WORD_GAP_EM * 0.8,
  )

const hasCells = ({ segments, size }: Line) =>
  coveredStretches(segments, size * 1.2).length > 1 && !EQUATION_NUMBER.test(segments.at(-1)?.text ?? '')

/** Joins the borders that word processors draw for each cell. Returns the rules from top to bottom. */
function joinLevelRules(rules: readonly Box[]): Box[] {
  const joined: Box[] = []
  for (const rule of rules.filter((one) => widthOf(one) > heightOf(one)).sort((a, b) => a.left - b.left)) {
    const before = joined.findLast(
      (other) => Math.abs(centerY(other) - centerY(rule)) < 1 && overlapX(other, rule) > -2,
    )
    if (before) extend(before, rule)
    else joined.push(boxAround([rule]))
  }
  return joined.sort((a, b) => a.top - b.top)
}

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
  if (sticksOut || segments.some(({ text }) => CAPTION.test(text))) return 'other'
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
