// Words that are parted at the end of a line.
import type { Letter } from './letters'
import { getRunningLetters, type Neighbours } from './running-heads'
import type { TextPage } from './text-page'

const SOFT_HYPHEN = '\u00ad'
const HYPHEN = /[-\u2010\u00ad]/
const DASH = /[\p{Pd}\u00ad]/u
/** As in "pre- and post-war". */
const CONJUNCTION = /^(and|or|und|oder|bzw)$/
/** Hardly ever written in one word with what follows. */
const OWN_PART = /^(self|well|cross)$/
/** As in "state-of-the-art", before and behind the end of the line. */
const LINKED_BEFORE = /-/
const LINKED_BEHIND = /^(of|to|the|in|on|by|up|and|or)-/
/** Letters; many shorter words are endings too. */
const MIN_WORD_LENGTH = 5

/**
 * Marks the hyphens that only the end of a line has brought. The others stay, as dashes do, and the next line goes on
 * without a blank behind them, unless they are given one here.
 */
export function markHyphens(page: TextPage, neighbours: Neighbours) {
  const letters = page.letters.filter(({ isolated }) => !isolated)
  const evidence = [page, ...neighbours.values()].map(({ wholeWords }) => wholeWords).join(' ')
  for (const [index, letter] of letters.entries()) {
    if (!letter.lineBreakAfter || !DASH.test(letter.c)) continue
    const isLast = index === letters.length - 1
    const before = wordBefore(letters, index)
    const behind = isLast ? firstWordOfNext(page, neighbours) : wordFrom(letters, index + 1)
    // On the next page the rest of the word looks like a whole word, and must not be its own evidence.
    const others = isLast ? evidence.replace(` ${behind.toLowerCase()} `, ' ') : evidence
    if (!before || CONJUNCTION.test(behind)) {
      letter.spaceAfter = true
    } else if (letter.c === SOFT_HYPHEN || (HYPHEN.test(letter.c) && isParted(before, behind, others))) {
      letter.ignorable = true
      letter.paragraphBreakAfter &&= isLast
    }
  }
}

/** `evidence` is the text around it, in small letters: it tells how the word and its parts are written elsewhere. */
function isParted(before: string, behind: string, evidence: string): boolean {
  if (!/\p{L}$/u.test(before) || !/^\p{L}/u.test(behind)) return false // "COVID-19"
  if (LINKED_BEFORE.test(before) || LINKED_BEHIND.test(behind) || OWN_PART.test(before)) return false
  const [first, second] = [before.toLowerCase(), behind.toLowerCase()]
  if (evidence.includes(first + second)) return true // also "Trace-Monkey"
  if (!/^\p{Ll}/u.test(behind)) return false // "Jean-Paul"
  // "lower-triangular"; but "through-out" has no hyphen of its own.
  const areWords =
    second.length >= MIN_WORD_LENGTH && [first, second].every((word) => evidence.includes(` ${word} `))
  return !areWords && !evidence.includes(`${first}-${second}`)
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

/** Up to the blank before it; empty when there is none. */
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
