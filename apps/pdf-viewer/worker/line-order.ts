/*
 * Turns page content into letters in reading order. Without right-to-left letters, the order from
 * `toLetters` and `joinAccents` stays, and only gaps are marked. Otherwise marks are first joined
 * to their lines, then the page is split into lines, and those with right-to-left letters are
 * reordered one by one.
 */
import { hasRightToLeft, isRightToLeftMark, orderLine } from '../../../base/line-order'
import { joinAccents } from './accents'
import type { Gap, Glyph } from './glyphs'
import { type Letter, toLetters } from './letters'
import { findLines, heightOf, isBeside, markGaps } from './text-flow'

/** Returns the letters of a page as they are read, with the gaps between them marked. */
export function toReadingOrder(content: readonly (Glyph | Gap)[]): Letter[] {
  const letters = joinAccents(toLetters(content))
  const hasRightToLeftLines = letters.some(({ c }) => hasRightToLeft(c))
  if (hasRightToLeftLines) joinMarks(letters)
  markGaps(letters)
  if (!hasRightToLeftLines) return letters
  return findLines(letters).flatMap(({ first, last }) => {
    const line = letters.slice(first, last + 1)
    return line.some(({ c }) => hasRightToLeft(c)) ? orderLetters(line) : line
  })
}

/** The engine takes a mark high above its letter for a line of its own. */
function joinMarks(letters: readonly Letter[]) {
  for (const [index, letter] of letters.entries()) {
    const next = letters[index + 1]
    if (!next || !letter.lineBreakAfter || ![letter, next].some(({ c }) => isRightToLeftMark(c))) continue
    // The distance counts in both directions: for a letter of height 10 that ends at 50, the next
    // must start between 40 and 60.
    const isNear = isBeside(letter, next) && Math.abs(next.start - letter.end) < heightOf(letter)
    if (isNear) letter.lineBreakAfter = false
  }
}

function orderLetters(line: readonly Letter[]): Letter[] {
  const placed = line.map((letter) => {
    const { c, start, end, spaceAfter } = letter
    return { text: c, start, end, height: heightOf(letter), spaceAfter, letter }
  })
  // Changes the letters themselves instead of copying them. The old last letter may now stand
  // inside the line, so every break is cleared and set again at the new end.
  const ordered = orderLine(placed).map(({ letter, text, spaceAfter }) =>
    Object.assign(letter, { c: text, spaceAfter, lineBreakAfter: false }),
  )
  const last = ordered.at(-1)
  if (last) last.lineBreakAfter = true
  return ordered
}
