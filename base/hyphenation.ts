// Decides whether a hyphen at the end of a line belongs to the word.

/** As in "pre- and post-war". */
export const SUSPENDED_HYPHEN_CONJUNCTION = /^(and|or|und|oder|bzw)$/
/** These words are hardly ever written as one word with the next. */
const OWN_PART = /^(self|well|cross)$/
/** Parts of words such as "state-of-the-art", before and after the end of the line. */
const LINKED_BEFORE = /-/
const LINKED_BEHIND = /^(of|to|the|in|on|by|up|and|or)-/
/** Many shorter words can also be the end of a split word. */
const MIN_WORD_LENGTH = 5

/**
 * Returns true when the hyphen between `before` and `behind` is only there because of the line break. `isInUse` returns
 * whether the document contains a lower-case text elsewhere. It gets spaces around the text to search for a whole word.
 */
export function isSplitWord(before: string, behind: string, isInUse: (word: string) => boolean): boolean {
  if (!/\p{L}$/u.test(before) || !/^\p{L}/u.test(behind)) return false // "COVID-19"
  if (LINKED_BEFORE.test(before) || LINKED_BEHIND.test(behind) || OWN_PART.test(before)) return false
  const [first, second] = [before.toLowerCase(), behind.toLowerCase()]
  if (isInUse(first + second)) return true // also "Trace-Monkey"
  if (!/^\p{Ll}/u.test(behind)) return false // "Jean-Paul"
  // "lower-triangular"; but "through-out" has no hyphen of its own.
  const areWords = second.length >= MIN_WORD_LENGTH && isInUse(` ${first} `) && isInUse(` ${second} `)
  return !areWords && !isInUse(`${first}-${second}`)
}
