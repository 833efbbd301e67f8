import type { Rect, RectsPosition } from '../../../base/pdf/types'
import type { Letter } from './letters'
import { type PackedCharacters, pack } from './packed'
import { overlap, RunningText, rectsOf } from './running-text'
import { heightOf, type Line } from './text-flow'
import type { TextPage } from './text-page'

export interface Entry {
  text: string
  /** The label, such as "12" or "Knu84". Missing when entries are found by their authors. */
  label?: string
  position: RectsPosition
  characters: PackedCharacters
}

interface EntryLine extends Line {
  pageIndex: number
  letters: readonly Letter[]
  text: string
}

/** Shares of the height of a line. */
const MIN_INDENT = 0.5
const MIN_GAP = 1.7
const MIN_HEADING_HEIGHT = 1.08
const MAX_LINES = 16

const LABEL = /^\[\s?([^\]\s]{1,10})\s?\]/
const NUMBER = /^(\d{1,3})\.?\s+(?=\p{L})/u

/** The list of works at the end of a paper or chapter. */
export class Bibliography {
  readonly #entries: readonly Entry[]

  /** `first` is the index of the line after the heading, on the first page. */
  constructor(pages: ReadonlyMap<number, TextPage>, first: number) {
    const lines = Array.from(pages).flatMap(([pageIndex, page], index) =>
      linesOf(page, pageIndex, index ? 0 : first),
    )
    this.#entries = toEntries(untilNextHeading(lines))
  }

  get isEmpty() {
    return !this.#entries.length
  }

  /**
   * Returns whether the position lies in the bibliography. Its entries contain no references, although they are full of
   * names and years.
   */
  holds(pageIndex: number, rects: readonly Rect[]): boolean {
    return this.#entries.some(({ position }) => {
      if (position.pageIndex === pageIndex) return overlap(rects, position.rects)
      return position.pageIndex === pageIndex - 1 && overlap(rects, position.nextPageRects ?? [])
    })
  }

  findLabel(label: string): Entry | undefined {
    return this.#only((entry) => entry.label === label)
  }

  /** Returns undefined also when several works match. */
  findWork(names: readonly string[], year: string): Entry | undefined {
    const [first = '', ...others] = names.map(plain)
    return this.#only(({ text }) => {
      const written = plain(text)
      const [firstAuthor = ''] = written.replace(LABEL, '').split(/,|;|\(|&|\band\b|\bund\b/)
      return (
        hasWord(firstAuthor, first) &&
        others.every((name) => hasWord(written, name)) &&
        hasWord(written, year)
      )
    })
  }

  #only(isMeant: (entry: Entry) => boolean): Entry | undefined {
    const entries = this.#entries.filter(isMeant)
    return entries.length === 1 ? entries[0] : undefined
  }
}

/** Returns the text without accents, because papers don't use them consistently. */
const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').replaceAll('’', "'")

function hasWord(text: string, word: string): boolean {
  const at = text.indexOf(word)
  if (at < 0) return false
  const isPart = (c: string | undefined) => Boolean(c && /[\p{L}\d]/u.test(c))
  return (!isPart(text[at - 1]) && !isPart(text[at + word.length])) || hasWord(text.slice(at + 1), word)
}

function linesOf(page: TextPage, pageIndex: number, first: number): EntryLine[] {
  return page.lines.slice(first).flatMap((line) => {
    const letters = page.letters.slice(line.first, line.last + 1)
    if (letters[0]?.isolated || line.rotation !== page.rotation) return []
    return [{ ...line, pageIndex, letters, text: page.textOf(line) }]
  })
}

/** Returns whether another section begins on the page. */
export const endsBibliography = (page: TextPage, first: number) =>
  findNextHeading(linesOf(page, 0, first)) >= 0

function untilNextHeading(lines: readonly EntryLine[]): readonly EntryLine[] {
  const end = findNextHeading(lines)
  return end < 0 ? lines : lines.slice(0, end)
}

function findNextHeading(lines: readonly EntryLine[]): number {
  const height = heightOf(lines[0] ?? { bottom: 0, top: 0 })
  return lines.findIndex(
    (line) => heightOf(line) > height * MIN_HEADING_HEIGHT || line.letters.every(({ bold }) => bold),
  )
}

function toEntries(lines: readonly EntryLine[]): Entry[] {
  const [first] = lines
  if (!first) return []
  const isLabelled = LABEL.test(first.text)
  const isNumbered = NUMBER.test(first.text)
  const edges = leftEdges(lines)
  const starts: { index: number; label?: string }[] = []
  for (const [index, line] of lines.entries()) {
    const label = (isLabelled ? LABEL : NUMBER).exec(line.text)?.[1]
    const last = starts.at(-1)
    if (isLabelled) {
      if (label) starts.push({ index, label })
    } else if (isNumbered) {
      if (label && (!last || Number(label) === Number(last.label) + 1)) starts.push({ index, label })
    } else if (beginsEntry(lines, index, edges)) starts.push({ index })
  }
  return starts.map(({ index, label }, order) => {
    const end = starts[order + 1]?.index ?? endOfLast(lines, index)
    return toEntry(lines.slice(index, Math.min(end, index + MAX_LINES)), label)
  })
}

function toEntry(lines: readonly EntryLine[], label?: string): Entry {
  const pageIndex = (lines[0] as EntryLine).pageIndex
  const lettersOn = (page: number) => lines.flatMap((line) => (line.pageIndex === page ? line.letters : []))
  const [letters, nextLetters] = [lettersOn(pageIndex), lettersOn(pageIndex + 1)]
  const all = [...letters, ...nextLetters]
  return {
    text: new RunningText(all).text.trim(),
    position: {
      pageIndex,
      rects: rectsOf(letters),
      ...(nextLetters.length && { nextPageRects: rectsOf(nextLetters) }),
    },
    characters: pack(all),
    ...(label && { label }),
  }
}

/** Returns the left edge of the column for each line, if the entries in that column have a hanging indent. */
function leftEdges(lines: readonly EntryLine[]): (number | undefined)[] {
  const edges: (number | undefined)[] = []
  let column: EntryLine[] = []
  const endColumn = () => {
    const left = Math.min(...column.map(({ start }) => start))
    const indented = column.filter((line) => line.start - left > heightOf(line) * MIN_INDENT)
    edges.push(...column.map(() => (indented.length ? left : undefined)))
    column = []
  }
  for (const line of lines) {
    const previous = column.at(-1)
    if (previous && (line.pageIndex !== previous.pageIndex || line.bottom > previous.bottom)) endColumn()
    column.push(line)
  }
  endColumn()
  return edges
}

function beginsEntry(lines: readonly EntryLine[], index: number, edges: readonly (number | undefined)[]) {
  const [line, previous, edge] = [lines[index] as EntryLine, lines[index - 1], edges[index]]
  if (edge !== undefined) return line.start - edge <= heightOf(line) * MIN_INDENT
  return !previous || Boolean(previous.letters.at(-1)?.paragraphBreakAfter)
}

/** Returns the end of the last entry. No other entry follows it, so it ends at the first wider gap. */
function endOfLast(lines: readonly EntryLine[], start: number): number {
  const end = lines.findIndex((line, index) => {
    const next = lines[index + 1]
    return index >= start && (!next || line.bottom - next.bottom > heightOf(line) * MIN_GAP)
  })
  return end < 0 ? lines.length : end + 1
}
