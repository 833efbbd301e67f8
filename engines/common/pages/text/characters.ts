// Turns the glyphs of a line into characters in reading order, with blanks between words and accents on their letters.
import { isUnspaced } from '../../../../base/line-joint'
import { hasRightToLeft, isRightToLeftMark, orderLine } from '../../../../base/line-order'
import { COMBINING_ACCENTS, withAccent } from '../../../../base/pdf/combining-accents'
import { NEGATING_SLASH, negate } from '../../../../base/pdf/fonts/negated-signs'
import { centerX, overlapX } from '../box'
import type { Glyph } from '../model'
import { median, shareOf } from '../statistics'

export interface Character {
  text: string
  /** Empty for a blank. */
  glyphs: Glyph[]
}

const MIN_BLANK_EM = 0.14
const MIN_UNSPACED_SHARE = 0.2
const LETTER = /[\p{L}\p{N}]/u
const UNPRINTABLE = /[\p{Cc}\p{Co}\ufeff]/gu

/** Tells whether a fair part of the letters are Chinese or Japanese. */
export const hasUnspacedWords = (glyphs: readonly Glyph[]) =>
  shareOf(
    glyphs.filter(({ text }) => LETTER.test(text)),
    ({ text }) => isUnspaced(text),
  ) > MIN_UNSPACED_SHARE

/** Dots and numbers have no direction, and the entries in a table of contents consist mostly of them. */
export function isRightToLeft(glyphs: readonly Glyph[]): boolean {
  if (!glyphs.some(({ text }) => hasRightToLeft(text))) return false
  const letters = glyphs.filter(({ text }) => /\p{L}/u.test(text))
  return shareOf(letters, ({ text }) => hasRightToLeft(text)) > 0.4
}

/** Returns the glyphs in the order in which they are read. */
export const inReadingOrder = (glyphs: readonly Glyph[]): readonly Glyph[] =>
  isRightToLeft(glyphs) ? toCharacters(glyphs).flatMap((character) => character.glyphs) : glyphs

/** `glyphs` must be sorted from left to right. */
export function toCharacters(glyphs: readonly Glyph[]): Character[] {
  if (glyphs.some(({ text }) => hasRightToLeft(text))) return orderCharacters(glyphs)
  const characters: Character[] = []
  const minBlankEm = MIN_BLANK_EM + letterSpacingEm(glyphs)
  let reached = -Infinity
  for (const glyph of glyphs) {
    const last = characters.at(-1)
    const previous = last?.glyphs.at(-1)
    const gapEm = (glyph.left - reached) / Math.max(glyph.size, previous?.size ?? 0)
    reached = Math.max(reached, glyph.right)
    if (last && previous && gapEm < -0.1 && overprint(characters, glyph)) continue
    if (last?.text === NEGATING_SLASH) {
      last.text = negate(glyph.text)
      last.glyphs.push(glyph)
      continue
    }
    if (previous && hasBlankBetween(previous, glyph, gapEm, minBlankEm))
      characters.push({ text: ' ', glyphs: [] })
    characters.push({ text: glyph.text.replace(UNPRINTABLE, ''), glyphs: [glyph] })
  }
  return characters
}

/** Reads a line with words from right to left. Marks are found by their place in the file. */
function orderCharacters(glyphs: readonly Glyph[]): Character[] {
  const inFileOrder = glyphs.toSorted((a, b) => a.order - b.order)
  const placed = inFileOrder.map((glyph, at) => {
    const next = inFileOrder.slice(at + 1).find(({ text }) => !isRightToLeftMark(text))
    const gapEm = next && !isRightToLeftMark(glyph.text) ? -overlapX(glyph, next) / glyph.size : 0
    return {
      glyph,
      text: glyph.text.replace(UNPRINTABLE, ''),
      start: glyph.left,
      end: glyph.right,
      height: glyph.size,
      spaceAfter: gapEm > MIN_BLANK_EM,
    }
  })
  return orderLine(placed).flatMap(({ text, glyph, spaceAfter }, at, all) => {
    const character = { text, glyphs: [glyph] }
    return spaceAfter && at < all.length - 1 ? [character, { text: ' ', glyphs: [] }] : [character]
  })
}

function letterSpacingEm(glyphs: readonly Glyph[]): number {
  if (glyphs.length < 4 || glyphs.length > 60 || glyphs.some(({ font }) => font.isMath)) return 0
  const usualGap = median(
    glyphs.slice(1).map((glyph, at) => (glyph.left - (glyphs[at] as Glyph).right) / glyph.size),
  )
  const isSpaced =
    usualGap > 0.05 && usualGap < 0.6 && shareOf(glyphs, ({ text }) => /\p{L}/u.test(text)) > 0.7
  return isSpaced ? usualGap : 0
}

function hasBlankBetween(previous: Glyph, glyph: Glyph, gapEm: number, minBlankEm: number): boolean {
  if (gapEm < (glyph.followsBlank ? 0.03 : minBlankEm)) return false
  return gapEm > 0.9 || !isUnspaced(previous.text) || !isUnspaced(glyph.text)
}

/** Merges a glyph into the character that it is drawn over: an accent, or a second copy for boldness or a shadow. */
function overprint(characters: Character[], glyph: Glyph): boolean {
  const isAt = ({ glyphs: [other] }: Character, toleranceEm: number) =>
    other && Math.abs(centerX(other) - centerX(glyph)) < glyph.size * toleranceEm
  const original = characters.findLast((character) => character.text === glyph.text && isAt(character, 0.12))
  if (original && Math.abs((original.glyphs[0] as Glyph).baseline - glyph.baseline) < glyph.size * 0.15) {
    original.glyphs.push(glyph)
    return true
  }
  const last = characters.at(-1) as Character
  const [accent, letter] = COMBINING_ACCENTS[last.text] ? [last.text, glyph.text] : [glyph.text, last.text]
  if (!COMBINING_ACCENTS[accent] || !/^\p{L}$/u.test(letter) || !isAt(last, 0.3)) return false
  last.text = withAccent(letter, accent)
  last.glyphs.push(glyph)
  return true
}
