// Reads the cells of a table that has rules between its rows and columns.
import { range } from 'es-toolkit'
import { type Box, holdsCenterOf } from '../../box'
import type { Block, Glyph, Line } from '../../model'
import { shareOf } from '../../statistics'
import { STARTS_LOWERCASE } from '../patterns'
import { findLines, findSegments } from '../segments'
import { breakBetween, toCell } from './cell'
import type { Grid, GridCell } from './grids'

/** Returns undefined if some of the rows or columns have no border between them. */
export function readBorderedCells({ cells, rowCount, columnCount }: Grid, glyphs: Glyph[], table: Block) {
  const sorted = glyphs.toSorted((a, b) => a.order - b.order)
  const texts = cells.map((cell) => ({
    ...cell,
    lines: findLines(findSegments(sorted.filter((glyph) => holdsCenterOf(cell, glyph)))),
  }))
  const lines = texts.flatMap((cell) => cell.lines)
  const hasInnerColumns = shareOf(lines, ({ segments }) => segments.length > 1) > 0.2
  if (hasInnerColumns || texts.some(isParted) || cutsWords(cells, table)) return undefined
  const rows = range(rowCount).map((row) => texts.filter(({ rows: [first] }) => first === row))
  if (rows.some((own) => !countStackedRows(own) && own.filter(isListed).length > 1)) return undefined
  return rows.flatMap((own) => {
    const parts = countStackedRows(own) || 1
    return range(parts).map((part) =>
      range(columnCount).map((column) => {
        const cell = own.find(({ columns: [first] }) => first === column)
        if (!cell) return toCell([], table, table)
        return toCell(parts > 1 ? cell.lines.slice(part, part + 1) : cell.lines, table, cell)
      }),
    )
  })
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

const cutsWords = (cells: readonly Box[], { lines }: Block) =>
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
