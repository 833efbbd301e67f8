import type { Rect } from '../../../base/pdf/types'
import { type Letter, toRect } from './letters'

/** Shares of the height of a line. */
const MAX_SIGN_HEIGHT = 0.85
const MIN_SIGN_RISE = 0.15

/** Letters as one text to search in, without what does not belong to it, and the way back from there. */
export class RunningText {
  readonly text: string
  /** By the place in the text. */
  readonly #indexes: number[] = []

  constructor(private readonly letters: readonly Letter[]) {
    let text = ''
    for (const [index, letter] of letters.entries()) {
      const { c, isolated, ignorable, spaceAfter, lineBreakAfter } = letter
      if (isolated || ignorable) continue
      if (isSign(letter)) text += ' ' // else "Table 1" with a footnote would be "Table 11"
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

/** As numbers of footnotes are. */
export const isSign = (letter: Letter) => /[\d*†‡§¶]/.test(letter.c) && isRaised(letter)

/** And small. */
export function isRaised({ bottom, top, lineBottom, lineTop }: Letter): boolean {
  const lineHeight = lineTop - lineBottom
  return top - bottom < lineHeight * MAX_SIGN_HEIGHT && bottom - lineBottom > lineHeight * MIN_SIGN_RISE
}

/** One for each line. */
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

/** Their middles do: lines that follow each other closely touch. */
export const overlap = (rects: readonly Rect[], others: readonly Rect[]) =>
  rects
    .map(middleOf)
    .some((a) => others.some((b) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]))

const middleOf = ([x1, y1, x2, y2]: Rect): Rect => [x1, y1 + (y2 - y1) * 0.3, x2, y2 - (y2 - y1) * 0.3]
