import type { PageChar } from '../../../base/pdf/types'

/** Letters that fonts have joined or shaped, such as "ﬁ". */
const SHAPED = /[\ufb00-\ufb06\ufb50-\ufbff\ufe80-\ufefc]/

/** As one writes it, not as it is printed. */
export const toWritten = ({ c }: PageChar) => (SHAPED.test(c) ? c.normalize('NFKC') : c)

const DASH = /[\p{Pd}\u00ad]$/u
/** Chinese and Japanese are written without blanks, and so are their signs. */
const UNDIVIDED_SIGN =
  '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\u3000-\\u303f\\uff00-\\uff65]'
const UNDIVIDED = new RegExp(UNDIVIDED_SIGN, 'u')

/** Whether a blank stands behind a character when its text is written in one line. */
export function isSpaceAfter(char: PageChar, next: PageChar | undefined): boolean {
  if (char.spaceAfter || !char.lineBreakAfter) return Boolean(char.spaceAfter)
  return !DASH.test(char.c) && !(UNDIVIDED.test(char.c) && UNDIVIDED.test(next?.c ?? ''))
}

const UNDIVIDED_LINE_END = new RegExp(
  `(?<=\\p{L})-\\n(?=\\p{Ll})|(?<=${UNDIVIDED_SIGN})\\n|\\n(?=${UNDIVIDED_SIGN})`,
  'gu',
)

/** One running text out of lines as they stand on a page, where nothing more is known of them. */
export const joinLines = (lines: readonly string[]): string =>
  lines.join('\n').replace(UNDIVIDED_LINE_END, '').replaceAll('\n', ' ')

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u

/** Such letters end where others begin. */
export const isRightToLeft = ({ c }: Pick<PageChar, 'c'>) => RIGHT_TO_LEFT.test(c)
