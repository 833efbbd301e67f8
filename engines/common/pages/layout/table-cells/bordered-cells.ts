// Reads the cells of a table that has rules between its rows and columns.
import { partition, range, sumBy } from 'es-toolkit'
import { type Box, centerX, holdsCenterOf } from '../../box'
import type { Block, Line } from '../../model'
import { shareOf } from '../../statistics'
import { STARTS_LOWERCASE } from '../patterns'
import { findLines, findSegments } from '../segments'
import { breakBetween, toCell } from './cell'
import type { Grid, GridCell } from './grids'

/** Returns undefined if some of the rows or columns have no border between them. */
export function readBorderedCells(grid: Grid, table: Block): Block[][] | undefined {
  const { cells, rowCount, columnCount } = grid
  const [inner, outer] = partition(table.lines, (line) => holdsCenterOf(grid, line))
  const glyphs = inner.flatMap((line) => line.glyphs).sort((a, b) => a.order - b.order)
  const texts = cells.map((cell) => ({
    ...cell,
    lines: findLines(findSegments(glyphs.filter((glyph) => holdsCenterOf(cell, glyph)))),
  }))
  const lines = texts.flatMap((cell) => cell.lines)
  const isWhole = sumBy(lines, (line) => line.glyphs.length) === glyphs.length
  const hasInnerColumns = shareOf(lines, ({ segments }) => segments.length > 1) > 0.2
  if (!isWhole || hasInnerColumns || texts.some(isParted) || cutsWords(cells, table)) return undefined
  const bands = range(rowCount).map((row) => texts.filter(({ rows: [first] }) => first === row))
  if (bands.some((own) => !countStackedRows(own) && own.filter(isListed).length > 1)) return undefined
  const rows = bands.flatMap((own) => {
    const parts = countStackedRows(own) || 1
    return range(parts).map((part) =>
      range(columnCount).map((column) => {
        const cell = own.find(({ columns: [first] }) => first === column)
        if (!cell) return toCell([], table, table)
        return toCell(parts > 1 ? cell.lines.slice(part, part + 1) : cell.lines, table, cell)
      }),
    )
  })
  const [above, below] = partition(outer, (line) => line.top < grid.top).map((part) =>
    part.map((line) => readOuterRow(line, grid, table)),
  ) as [(Block[] | undefined)[], (Block[] | undefined)[]]
  const all = [...above, ...rows, ...below]
  return all.every((row) => row !== undefined) ? all : undefined
}

/** Reads a row that has no borders of its own, like the head above the first rule. */
function readOuterRow(line: Line, { cells, columnCount }: Grid, table: Block): Block[] | undefined {
  const { top, bottom, glyphs } = line
  const columns = range(columnCount).map((column) => {
    const isAlone = ({ columns: [first, last] }: GridCell) => first === column && last === column
    const { left, right } = cells.find(isAlone) ?? table
    return { left, top, right, bottom }
  })
  const row = columns.map((column) => {
    const own = glyphs.filter((glyph) => centerX(glyph) > column.left && centerX(glyph) < column.right)
    return toCell(findLines(findSegments(own)), table, column)
  })
  const count = sumBy(row, ({ lines }) => sumBy(lines, (one) => one.glyphs.length))
  return count === glyphs.length && !cutsWords(columns, { lines: [line] }) ? row : undefined
}

/** Tells whether the lines of a cell stand as far apart as the rows of a table without rules do. */
function isParted({ lines }: { lines: Line[] }): boolean {
  const pitches = lines.slice(1).map((line, at) => line.baseline - (lines[at] as Line).baseline)
  return Math.max(...pitches) > Math.max(Math.min(...pitches), (lines[0]?.size ?? 0) * 1.1) * 1.6
}

/** Tells whether the lines of a cell end early, so that each may belong to a row of its own. */
function isListed({ lines, ...column }: GridCell & { lines: Line[] }): boolean {
  const ends = lines.slice(1).filter((line, at) => breakBetween(lines[at], line, column) === 'none')
  return ends.length > 1
}

const cutsWords = (cells: readonly Box[], { lines }: Pick<Block, 'lines'>) =>
  lines.some(({ segments }) =>
    segments.some(({ glyphs }) =>
      glyphs.some((glyph, at) => {
        const next = glyphs[at + 1]
        const isWithinWord = next && next.left - glyph.right < glyph.size * 0.1
        const cell = isWithinWord && cells.find((one) => holdsCenterOf(one, glyph))
        return cell && !holdsCenterOf(cell, next)
      }),
    ),
  )

/** Returns how many rows of one line each stand between two rules, or 0 if there is only one row. */
function countStackedRows(cells: (GridCell & { lines: Line[] })[]): number {
  const count = Math.max(0, ...cells.map(({ lines }) => lines.length))
  const filled = cells.filter(({ lines }) => lines.length)
  const areAlike =
    count > 1 &&
    filled.length > 1 &&
    filled.every(({ lines, rows: [first, last] }) => lines.length === count && first === last)
  const starts = filled.flatMap(({ lines }) => lines.slice(1))
  if (!areAlike || starts.some(({ text }) => STARTS_LOWERCASE.test(text))) return 0
  const breaks = filled.flatMap(({ lines, ...column }) =>
    lines.slice(1).map((line, at) => breakBetween(lines[at], line, column)),
  )
  return breaks.includes('none') || breaks.every((one) => one === 'word') ? count : 0
}
