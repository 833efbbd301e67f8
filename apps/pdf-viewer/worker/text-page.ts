import type { Letter } from './letters'
import { type Line, markGaps, markLines } from './text-flow'

/** The text of one page in its lines. */
export class TextPage {
  readonly lines: readonly Line[]
  #text?: string

  constructor(readonly letters: readonly Letter[]) {
    markGaps(letters)
    this.lines = markLines(letters)
  }

  /** In small letters, for looking up how a word is written elsewhere. */
  get text(): string {
    this.#text ??= textOf(this.letters).normalize('NFKC').toLowerCase()
    return this.#text
  }

  textOf({ first, last }: Line): string {
    return textOf(this.letters.slice(first, last + 1)).trimEnd()
  }
}

function textOf(letters: readonly Letter[]): string {
  let text = ''
  for (const { c, spaceAfter, lineBreakAfter } of letters) text += spaceAfter || lineBreakAfter ? `${c} ` : c
  return text
}
