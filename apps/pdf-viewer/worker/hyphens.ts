// Recognises words that are hyphenated at the end of a line.
import { isSplitWord, SUSPENDED_HYPHEN_CONJUNCTION } from '../../../base/hyphenation'
import type { Letter } from './letters'
import { getRunningLetters, type Neighbours } from './running-heads'
import type { TextPage } from './text-page'

const SOFT_HYPHEN = '\u00ad'
const HYPHEN = /[-\u2010\u00ad]/
const DASH = /[\p{Pd}\u00ad]/u

/**
 * Marks the hyphens that only exist because the line ends. Other hyphens and dashes are kept, and the next line follows
 * them without a blank, unless this function adds one.
 */
export function markHyphens(page: TextPage, neighbours: Neighbours) {
  const letters = page.letters.filter(({ isolated }) => !isolated)
  const evidence = [page, ...neighbours.values()].map(({ wholeWords }) => wholeWords).join(' ')
  for (const [index, letter] of letters.entries()) {
    if (!letter.lineBreakAfter || !DASH.test(letter.c)) continue
    const isLast = index === letters.length - 1
    const before = wordBefore(letters, index)
    const behind = isLast ? firstWordOfNext(page, neighbours) : wordFrom(letters, index + 1)
    // On the next page, the rest of the word looks like a whole word. It must not count as evidence for itself.
    const others = isLast ? evidence.replace(` ${behind.toLowerCase()} `, ' ') : evidence
    if (!before || SUSPENDED_HYPHEN_CONJUNCTION.test(behind)) {
      letter.spaceAfter = true
    } else if (
      letter.c === SOFT_HYPHEN ||
      (HYPHEN.test(letter.c) && isSplitWord(before, behind, (text) => others.includes(text)))
    ) {
      letter.ignorable = true
      letter.paragraphBreakAfter &&= isLast
    }
  }
}

function firstWordOfNext(page: TextPage, neighbours: Neighbours): string {
  const next = neighbours.get(1)
  if (!next) return ''
  const others = Array.from(neighbours, ([distance, other]) => [distance - 1, other] as const)
  return wordFrom(
    getRunningLetters(next, new Map([...others.filter(([distance]) => distance), [-1, page]])),
    0,
  )
}

/** Returns the word that ends here, or "" when there is none. */
function wordBefore(letters: readonly Letter[], end: number): string {
  let start = end
  while (start > 0 && !endsWord(letters[start - 1] as Letter)) start--
  return textOf(letters.slice(start, end)).replace(/^[^\p{L}\p{N}]+/u, '')
}

function wordFrom(letters: readonly Letter[], start: number): string {
  let end = start
  while (end < letters.length && !endsWord(letters[end] as Letter)) end++
  return textOf(letters.slice(start, end + 1)).replace(/[^\p{L}\p{N}]+$/u, '')
}

const endsWord = ({ spaceAfter, lineBreakAfter }: Letter) => spaceAfter || lineBreakAfter
const textOf = (letters: readonly Letter[]) =>
  letters
    .map(({ c }) => c)
    .join('')
    .normalize('NFKC')
