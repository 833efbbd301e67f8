// Decides how a line continues the text of the line before it.
import { isSplitWord, SUSPENDED_HYPHEN_CONJUNCTION } from './hyphenation'

export type Joint = 'blank' | 'direct' | 'dropHyphen'

/** The lower-case words of a document. They tell whether a hyphen at the end of a line is the word's own. */
export type Vocabulary = ReadonlySet<string>

const UNSPACED = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\u3000-\u303f\u30fc\uff00-\uff60]/u

/** Chinese and Japanese have no blanks between their words. */
export const isUnspaced = (character: string) => UNSPACED.test(character)

/** Returns the words of a line for the vocabulary. The first and the last one may be parts of a hyphenated word. */
export const wholeWordsOf = (line: string): string[] =>
  line
    .toLowerCase()
    .split(/[^\p{L}-]+/u)
    .slice(1, -1)

export function jointBetween(before: string, after: string, vocabulary: Vocabulary): Joint {
  const [end, start] = [before.at(-1) ?? '', after[0] ?? '']
  if (end === '\u00ad') return 'dropHyphen'
  if (isUnspaced(end) || isUnspaced(start)) return 'direct'
  const lastWord = before.slice(before.lastIndexOf(' ') + 1)
  const firstWord = after.split(' ', 1)[0] ?? ''
  const isInAddress =
    /^\W*(https?:|www\.|doi:)/.test(lastWord) &&
    (/[-/:_=]$/.test(end) || (end === '.' && /^[a-z\d]/.test(start)))
  if (isInAddress) return 'direct'
  const stem = lastWord.slice(0, -1).replace(/^[^\p{L}\p{N}]+/u, '')
  // Searched from the end, since some words hold thousands of signs.
  const [ending] = /^.*[\p{L}\p{N}]/su.exec(firstWord) ?? ['']
  if (!/\p{Pd}/u.test(end) || !stem || SUSPENDED_HYPHEN_CONJUNCTION.test(ending)) return 'blank'
  const isParted = /[-\u2010]/.test(end) && isSplitWord(stem, ending, (word) => vocabulary.has(word.trim()))
  return isParted ? 'dropHyphen' : 'direct'
}
