// What all tables have in common: a cell as a block, and the line breaks within it.

import { isUnspaced } from '../../../../../base/line-joint'
import { type Box, boxAround, widthOf } from '../../box'
import type { Block, Line } from '../../model'
import { STARTS_LOWERCASE } from '../patterns'

export function toCell(lines: Line[], table: Block, column: Box): Block {
  const box = lines.length ? boxAround(lines) : column
  return { ...box, kind: 'cell', lines, column, size: lines[0]?.size ?? table.size }
}

/** Returns how a line break looks that is there for want of room: after a hyphen, in a sentence, or after one word. */
export function breakBetween(
  before?: Line,
  next?: Line,
  column?: Box,
): 'none' | 'hyphen' | 'sentence' | 'word' {
  if (!before || !next || !column) return 'none'
  const wordEnd = next.text.search(/\s|$/)
  const word = isUnspaced(next.text[0] ?? '') ? next.glyphs.slice(0, 1) : next.glyphs.slice(0, wordEnd || 1)
  if (before.right + widthOf(boxAround(word)) < column.right - before.size * 0.3) return 'none'
  if (/\p{L}-$/u.test(before.text) && STARTS_LOWERCASE.test(next.text)) return 'hyphen'
  const isLong = /\s|,$/.test(before.text) || (isUnspaced(before.text.at(-1) ?? '') && before.text.length > 8)
  return isLong ? 'sentence' : 'word'
}
