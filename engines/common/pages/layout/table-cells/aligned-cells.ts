// Reads the cells of a table whose columns show only in the way its text is aligned.
import { sumBy } from 'es-toolkit'
import { type Box, centerY, heightOf, overlapX } from '../../box'
import type { Block } from '../../model'
import { STARTS_LOWERCASE } from '../patterns'
import { isProse, toSegment } from '../segments'
import { breakBetween, toCell } from './cell'
import { joinLevelRules, joinUprightRules } from './grids'
import { findColumns, piecesOf, placeInColumns } from './text-columns'

/** Returns undefined when the rows or columns would be a guess. */
export function readAlignedCells(table: Block, rules: readonly Box[]): Block[][] | undefined {
  const { lines, size } = table
  const uprights = joinUprightRules(rules).filter((rule) => heightOf(rule) > size)
  const pieces = lines.flatMap((line, at) => piecesOf(line, at, uprights))
  const columns = findColumns(pieces, size)
  if (columns.length < 2 || lines.length < 2) return undefined

  const levels = joinLevelRules(rules)
  const rows: Block[][] = []
  for (const [at, line] of lines.entries()) {
    const own = pieces.filter((piece) => piece.line === at)
    if (!placeInColumns(own, columns, size)) return undefined
    const cells = columns.map((column, index) => {
      const glyphs = own.filter((piece) => piece.columns[0] === index).flatMap((piece) => piece.glyphs)
      if (!glyphs.length) return toCell([], table, column)
      const segment = { ...toSegment(glyphs), baseline: line.baseline, size: line.size }
      return toCell([{ ...segment, segments: [segment] }], table, column)
    })
    const above = rows.at(-1)
    const isRuled = levels.some(
      (rule) =>
        centerY(rule) > (lines[at - 1]?.baseline ?? 0) &&
        centerY(rule) < line.baseline &&
        overlapX(rule, line) > 0,
    )
    if (above && !isRuled && continuesRow(above, cells)) {
      for (const [index, cell] of cells.entries()) above[index]?.lines.push(...cell.lines)
    } else rows.push(cells)
  }
  if (!isFilled(rows) || hasTornText(rows)) return undefined
  return rows.map((row) => row.map(({ lines, column }) => toCell(lines, table, column)))
}

/** Tells whether the cells hold only further lines of those above them. */
function continuesRow(above: readonly Block[], cells: readonly Block[]): boolean {
  const filled = [...cells.keys()].filter((at) => cells[at]?.lines.length)
  const [last, line] = [above, cells].map((row) =>
    Math.max(...row.flatMap(({ lines }) => lines.at(-1)?.baseline ?? -Infinity)),
  ) as [number, number]
  // A name that is centred beside two rows stands between them.
  if (line - last < (cells[filled[0] ?? 0]?.size ?? 0) * 0.8)
    return filled.every((at) => !above[at]?.lines.length)
  const breaks = filled.map((at) =>
    breakBetween(above[at]?.lines.at(-1), cells[at]?.lines[0], cells[at]?.column),
  )
  if (breaks.includes('none')) return false
  const [first = 0] = filled
  // Text in the first column alone is the name of a further row, or of a group of rows.
  const isName = first === 0 && !STARTS_LOWERCASE.test(cells[0]?.lines[0]?.text ?? '')
  return breaks.includes('hyphen') || (filled.length < cells.length && !isName && !breaks.includes('word'))
}

/** Text that leaves most cells of its columns empty is a drawing or a listing, and no table. */
function isFilled(rows: readonly Block[][]): boolean {
  const inColumns = rows.filter((row) => row.slice(1).some(({ lines }) => lines.length))
  const filled = sumBy(inColumns, (row) => row.filter(({ lines }) => lines.length).length)
  return inColumns.length > rows.length * 0.65 && filled > sumBy(inColumns, (row) => row.length) * 0.35
}

/** Tells whether sentences go on from row to row. Then the rows of one column aren't those of the others. */
const hasTornText = (rows: readonly Block[][]) =>
  rows.slice(1).filter((row, at) =>
    row.some((cell, column) => {
      const [next] = cell.lines
      const kind = breakBetween(rows[at]?.[column]?.lines.at(-1), next, cell.column)
      const isWithinSentence = next && STARTS_LOWERCASE.test(next.text) && isProse(next)
      return kind === 'hyphen' || (kind === 'sentence' && isWithinSentence)
    }),
  ).length > 1
