import type { PageRotation } from '../../../base/pdf/types'
import type { Letter } from './letters'
import { separateLineNumbers } from './line-numbers'
import { findLines, heightOf, type Line, markLines } from './text-flow'

const HYPHENATED_WORD = /(?<=\s)(?:\S+[-\u2010\u00ad]\n)+\S+/g

/** The text of one page in its lines. */
export class TextPage {
  readonly lines: readonly Line[]
  /** The letters of line numbers in the margin. They are not part of `lines`. */
  readonly lineNumbers: ReadonlySet<Letter>
  /** The rotation of most letters. */
  readonly rotation: PageRotation
  readonly textHeight: number
  #wholeWords?: string

  /** The gaps between the letters must be marked. */
  constructor(readonly letters: readonly Letter[]) {
    const lines = findLines(letters)
    this.lineNumbers = separateLineNumbers(letters, lines)
    this.lines = this.lineNumbers.size
      ? findLines(letters).filter(({ first }) => !this.lineNumbers.has(letters[first] as Letter))
      : lines
    markLines(letters, this.lines)
    this.rotation = mostCommonAmong(this.lines, ({ rotation }) => rotation) ?? 0
    this.textHeight = mostCommonAmong(this.lines, (line) => Math.round(heightOf(line) * 10) / 10) ?? 0
  }

  /**
   * The text in lower case, without words that are hyphenated at a line end. It shows how a word is written elsewhere.
   */
  get wholeWords(): string {
    this.#wholeWords ??= ` ${this.lines.map((line) => this.textOf(line)).join('\n')} `
      .normalize('NFKC')
      .toLowerCase()
      .replace(HYPHENATED_WORD, '')
      .replaceAll('\n', ' ')
    return this.#wholeWords
  }

  textOf({ first, last }: Line): string {
    return textOf(this.letters.slice(first, last + 1)).trimEnd()
  }
}

function mostCommonAmong<T>(lines: readonly Line[], traitOf: (line: Line) => T): T | undefined {
  const counts = new Map<T, number>()
  for (const line of lines) {
    const trait = traitOf(line)
    counts.set(trait, (counts.get(trait) ?? 0) + line.last - line.first + 1)
  }
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0]
}

function textOf(letters: readonly Letter[]): string {
  let text = ''
  for (const { c, spaceAfter, lineBreakAfter } of letters) text += spaceAfter || lineBreakAfter ? `${c} ` : c
  return text
}
