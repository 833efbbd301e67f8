import type { PageChar } from '../../../base/pdf/types'
import { toWrittenText } from '../../../base/written-text'

/** Returns the character as it is typed, for example "fi" for the ligature "ﬁ". */
export const toWritten = ({ c }: PageChar) => toWrittenText(c)

const DASH = /[\p{Pd}\u00ad]$/u
/** Chinese and Japanese characters and punctuation, between which no spaces are written. */
const UNDIVIDED_SIGN =
  '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\u3000-\\u303f\\uff00-\\uff65]'
const UNDIVIDED = new RegExp(UNDIVIDED_SIGN, 'u')

/** Returns whether a space follows the character when its text is joined into one line. */
export function isSpaceAfter(char: PageChar, next: PageChar | undefined): boolean {
  if (char.spaceAfter || !char.lineBreakAfter) return Boolean(char.spaceAfter)
  return !DASH.test(char.c) && !(UNDIVIDED.test(char.c) && UNDIVIDED.test(next?.c ?? ''))
}

const UNDIVIDED_LINE_END = new RegExp(
  `(?<=\\p{L})-\\n(?=\\p{Ll})|(?<=${UNDIVIDED_SIGN})\\n|\\n(?=${UNDIVIDED_SIGN})`,
  'gu',
)

/** Joins lines of a page into running text. For text without `PageChar` records, such as recognised text. */
export const joinLines = (lines: readonly string[]): string =>
  lines.join('\n').replace(UNDIVIDED_LINE_END, '').replaceAll('\n', ' ')

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u

export const isRightToLeft = ({ c }: Pick<PageChar, 'c'>) => RIGHT_TO_LEFT.test(c)
