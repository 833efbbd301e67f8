import type { Rect } from '../../../base/pdf/types'
import { type Letter, toRect } from './letters'

/** Shares of the height of a line. */
const MAX_SIGN_HEIGHT = 0.85
const MIN_SIGN_RISE = 0.15

/**
 * Makes one text of letters for searching, without headers and the hyphens of line ends, and finds the letters for a
 * part of that text.
 */
export class RunningText {
  readonly text: string
  /** The index of the letter for each character of the text. */
  readonly #indexes: number[] = []

  constructor(private readonly letters: readonly Letter[]) {
    let text = ''
    for (const [index, letter] of letters.entries()) {
      const { c, isolated, ignorable, spaceAfter, lineBreakAfter } = letter
      if (isolated || ignorable) continue
      if (isSign(letter)) text += ' ' // Otherwise "Table 1" with a footnote would be "Table 11".
      text += (c < '\x80' ? c : c.normalize('NFKC')) + (spaceAfter || lineBreakAfter ? ' ' : '')
      while (this.#indexes.length < text.length) this.#indexes.push(index)
    }
    this.text = text
  }

  lettersBetween(start: number, end: number): readonly Letter[] {
    const [first, last] = [this.#indexes[start], this.#indexes[end - 1] as number]
    return this.letters.slice(first, last + 1).filter(({ isolated }) => !isolated)
  }
}

/** Returns whether the letter is a raised number or mark, like those of footnotes. */
export const isSign = (letter: Letter) => /[\d*†‡§¶]/.test(letter.c) && isRaised(letter)

/** Returns whether the letter is raised and small. */
export function isRaised({ bottom, top, lineBottom, lineTop }: Letter): boolean {
  const lineHeight = lineTop - lineBottom
  return top - bottom < lineHeight * MAX_SIGN_HEIGHT && bottom - lineBottom > lineHeight * MIN_SIGN_RISE
}

/** Returns one rectangle for each line. */
export function rectsOf(letters: readonly Letter[]): Rect[] {
  const rects: Rect[] = []
  let box: Rect | undefined
  for (const letter of letters) {
    const [x1, y1, x2, y2] = toRect(letter, letter.lineBottom, letter.lineTop)
    box = box
      ? [Math.min(box[0], x1), Math.min(box[1], y1), Math.max(box[2], x2), Math.max(box[3], y2)]
      : [x1, y1, x2, y2]
    if (!letter.lineBreakAfter) continue
    rects.push(box)
    box = undefined
  }
  if (box) rects.push(box)
  return rects
}

/**
 * Returns whether any of the rectangles overlap. Their upper and lower edges don't count, because those of adjacent
 * lines can touch.
 */
export const overlap = (rects: readonly Rect[], others: readonly Rect[]) =>
  rects
    .map(middleOf)
    .some((a) => others.some((b) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]))

const middleOf = ([x1, y1, x2, y2]: Rect): Rect => [x1, y1 + (y2 - y1) * 0.3, x2, y2 - (y2 - y1) * 0.3]
