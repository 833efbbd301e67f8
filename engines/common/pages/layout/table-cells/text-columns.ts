// Finds the columns of a table from its text, and the columns over which each piece of text stands.
import { countBy, maxBy, range, sortBy } from 'es-toolkit'
import { type Box, boxAround, centerX, centerY, extend, overlapX, widthOf } from '../../box'
import type { Glyph, Line } from '../../model'

/** Two words that are further apart belong to two cells. */
const MAX_GAP_IN_CELL_EM = 1.2
/** A row with this share of the most pieces in a row shows where the columns are. */
const MIN_FULL_ROW_SHARE = 0.7
/** The share of the lines of a justified text in which a gap may look like one between columns. */
const MAX_WIDE_GAP_SHARE = 0.3
/** A piece of text that reaches less far over a column than this only sticks out of its own. */
const MIN_COVER_EM = 0.7
/** A head at the edge or in the middle of its columns is off by less than this. */
const MAX_OFFSET_PT = 2

/** Text on one line that belongs to one cell. */
interface Piece extends Box {
  line: number
  glyphs: Glyph[]
  columns: [first: number, last: number]
}

interface Column extends Box {
  /** The lines in which it has text. */
  lines: Set<number>
  /** Its text is justified, so that the gaps between words may be as wide as those between columns. */
  isJustified?: boolean
}

/** Splits a line at wide gaps and at upright rules. */
export function piecesOf(line: Line, at: number, uprights: readonly Box[]): Piece[] {
  const borders = uprights.filter((rule) => rule.top < centerY(line) && rule.bottom > centerY(line))
  const pieces: Piece[] = []
  for (const { glyphs } of line.segments) {
    let region = -1
    for (const glyph of glyphs) {
      const own = borders.filter((rule) => centerX(rule) < centerX(glyph)).length
      const last = pieces.at(-1)
      if (last && own === region) {
        last.glyphs.push(glyph)
        extend(last, glyph)
      } else pieces.push({ ...boxAround([glyph]), line: at, glyphs: [glyph], columns: [0, 0] })
      region = own
    }
  }
  return pieces
}

/** Full rows come first, and narrow pieces before wide ones, so that heads over several columns don't join them. */
export function findColumns(pieces: readonly Piece[], size: number): Column[] {
  const columns: Column[] = []
  const spanning: Piece[] = []
  const counts = countBy(pieces, ({ line }) => line)
  const fullCount = Math.max(...Object.values(counts)) * MIN_FULL_ROW_SHARE
  const isInFullRow = ({ line }: Piece) => (counts[line] ?? 0) >= fullCount
  for (const piece of sortBy(pieces, [(one) => !isInFullRow(one), widthOf])) {
    const touched = columns.filter((column) => covers(piece, column, size)).sort((a, b) => a.left - b.left)
    if (touched.some((column, at) => at > 0 && areSeparate(touched[at - 1] as Column, column))) {
      spanning.push(piece)
      continue
    }
    // A head may also stand between the columns that it names.
    if (!touched.length && !isInFullRow(piece) && columnsAround(piece, columns)) continue
    const [first = { ...boxAround([piece]), lines: new Set<number>() }, ...others] = touched
    if (!touched.length) columns.push(first)
    extend(first, piece)
    first.lines.add(piece.line)
    for (const other of others) join(columns, first, other)
  }
  columns.sort((a, b) => a.left - b.left)
  const lineCount = Object.keys(counts).length
  for (let at = columns.length - 1; at > 0; at--) {
    const [before, column] = [columns[at - 1] as Column, columns[at] as Column]
    const isNear = column.left - before.right < size * MAX_GAP_IN_CELL_EM
    const isGapInText =
      isNear && lineCount > 2 && column.lines.size <= Math.max(1, before.lines.size * MAX_WIDE_GAP_SHARE)
    const across = spanning.filter((piece) => covers(piece, before, size) && covers(piece, column, size))
    const isJustified = across.length > 1 && across.length >= countShared(before, column)
    if (!isGapInText && !isJustified && areSeparate(before, column)) continue
    before.isJustified ||= isGapInText || isJustified || column.isJustified
    join(columns, before, column)
  }
  return columns
}

function join(columns: Column[], column: Column, other: Column) {
  extend(column, other)
  for (const line of other.lines) column.lines.add(line)
  columns.splice(columns.indexOf(other), 1)
}

/** Tells whether lines have text in both columns. Otherwise they are one, such as numbers to the right of a short head. */
function areSeparate(a: Column, b: Column): boolean {
  const shared = countShared(a, b)
  return shared > 0 && shared > Math.min(a.lines.size, b.lines.size) * 0.3
}

const countShared = (a: Column, b: Column) => [...a.lines].filter((line) => b.lines.has(line)).length

const covers = (piece: Box, column: Box, size: number) =>
  overlapX(piece, column) > Math.min(widthOf(column) * 0.5, widthOf(piece) * 0.5, size * MIN_COVER_EM)

/** Returns the indexes of the columns on both sides of a piece. */
function columnsAround(piece: Box, columns: readonly Column[]): Piece['columns'] | undefined {
  const before = columns.findLastIndex((column) => column.right < centerX(piece))
  const after = columns.findIndex((column) => column.left > centerX(piece))
  return before < 0 || after < 0 ? undefined : [before, after]
}

/** Sets the columns of the pieces of one line. Returns false if two of them would share a cell. */
export function placeInColumns(pieces: Piece[], columns: readonly Column[], size: number): boolean {
  for (const piece of pieces) {
    const covered = [...columns.keys()].filter((at) => covers(piece, columns[at] as Column, size))
    const [first, last = first] = [covered[0], covered.at(-1)]
    const own = first === undefined ? columnsAround(piece, columns) : ([first, last] as Piece['columns'])
    if (!own) return false
    piece.columns = own
  }
  for (const [at, piece] of pieces.entries()) {
    const before = pieces[at - 1]
    if (!before || before.columns[1] < piece.columns[0]) continue
    // The text of one column may reach over the next one.
    if (before.columns[0] < piece.columns[0]) before.columns[1] = piece.columns[0] - 1
    else if (piece.columns[1] > before.columns[1]) piece.columns[0] = before.columns[1] + 1
    else if (!columns[piece.columns[0]]?.isJustified && piece.left - before.right > size * MAX_GAP_IN_CELL_EM)
      return false
  }
  for (const [at, piece] of pieces.entries()) {
    const free: Piece['columns'] = [
      (pieces[at - 1]?.columns[1] ?? -1) + 1,
      (pieces[at + 1]?.columns[0] ?? columns.length) - 1,
    ]
    piece.columns = spanOf(piece, columns, free, size)
  }
  return true
}

/** Returns the columns over which a head is centred, which may be more than it covers. */
function spanOf(
  piece: Piece,
  columns: readonly Column[],
  free: Piece['columns'],
  size: number,
): Piece['columns'] {
  const [first, last] = piece.columns
  const own = boxAround(columns.slice(first, last + 1))
  const sideOffset = Math.min(Math.abs(piece.left - own.left), Math.abs(piece.right - own.right))
  const isInMiddle = first === last && Math.abs(centerX(piece) - centerX(own)) < size
  if (sideOffset < MAX_OFFSET_PT || isInMiddle) return piece.columns
  const spans = range(free[0], first + 1).flatMap((start) =>
    range(last, free[1] + 1).map((end): Piece['columns'] => [start, end]),
  )
  const centered = spans.filter(
    ([start, end]) =>
      Math.abs(centerX(piece) - centerX(boxAround(columns.slice(start, end + 1)))) < MAX_OFFSET_PT * 2,
  )
  return maxBy(centered, ([start, end]) => end - start) ?? piece.columns
}
