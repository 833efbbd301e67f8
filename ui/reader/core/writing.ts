import type { PageChar } from './types'

/** Letters that fonts have joined or shaped, such as "ﬁ". */
const SHAPED = /[\ufb00-\ufb06\ufb50-\ufbff\ufe80-\ufefc]/

/** As one writes it, not as it is printed. */
export const toWritten = ({ c }: PageChar) => (SHAPED.test(c) ? c.normalize('NFKC') : c)

const DASH = /[\p{Pd}\u00ad]$/u
/** Written without blanks, with the signs between them. */
const UNDIVIDED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uff60]/u

/** Whether a blank stands behind a character when its text is written in one line. */
export function isSpaceAfter(char: PageChar, next: PageChar | undefined): boolean {
  if (char.spaceAfter || !char.lineBreakAfter) return Boolean(char.spaceAfter)
  return !DASH.test(char.c) && !(UNDIVIDED.test(char.c) && UNDIVIDED.test(next?.c ?? ''))
}

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}]/u

/** Such letters end where others begin. */
export const isRightToLeft = ({ c }: PageChar) => RIGHT_TO_LEFT.test(c)
