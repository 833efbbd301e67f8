// Joins accents with their letters. TeX's classic fonts have no accented letters, so an accent is a separate glyph over
// or under a plain letter.
import { COMBINING_ACCENTS, withAccent } from '../../../base/pdf/combining-accents'
import { NEGATING_SLASH, negate } from '../../../base/pdf/fonts/negated-signs'
import type { Letter } from './letters'
import { isBeside } from './text-flow'

/** Returns the letters with each loose accent merged into the letter that it stands on. */
export function joinAccents(letters: readonly Letter[]): Letter[] {
  const joined: Letter[] = []
  for (const [index, letter] of letters.entries()) {
    if (letter.c === NEGATING_SLASH && addSlash(letters[index + 1])) continue
    if (!(letter.c in COMBINING_ACCENTS)) {
      joined.push(letter)
      continue
    }
    if (addAccent(letters[index + 1], letter)) continue
    const previous = joined.at(-1)
    if (previous && addAccent(previous, letter)) {
      previous.spaceAfter = letter.spaceAfter
      previous.lineBreakAfter = letter.lineBreakAfter
    } else {
      joined.push(letter)
    }
  }
  return joined
}

/** Returns false when Unicode has no such sign. */
function addSlash(sign: Letter | undefined): boolean {
  const negated = negate(sign?.c ?? '')
  if (!sign || negated.length > 1) return false
  sign.c = negated
  return true
}

/** Returns false when the accent is elsewhere, or Unicode has no such letter. */
function addAccent(base: Letter | undefined, accent: Letter): boolean {
  if (base?.rotation !== accent.rotation || !isBeside(base, accent)) return false
  const middle = (accent.start + accent.end) / 2
  if (middle <= base.start || middle >= base.end) return false
  const composed = withAccent(base.c, accent.c)
  if (composed.length > 1) return false
  base.c = composed
  return true
}
