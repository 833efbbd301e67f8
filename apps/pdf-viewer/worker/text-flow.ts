// Finds the ends of words, lines and paragraphs on a page, and the heights of its lines.
import type { Letter } from './letters'

export interface Line extends Pick<Letter, 'rotation' | 'start' | 'end' | 'bottom' | 'top'> {
  first: number
  last: number
}

/** Shares of the height of a line. */
const MIN_BLANK = 0.25
const MIN_INDENT = 0.8
const MIN_SIZE_CHANGE = 0.15
/** As a multiple of the usual distance between lines. */
const MIN_PARAGRAPH_DISTANCE = 1.3

/** Marks the blanks and line ends that the engine has not found. */
export function markGaps(letters: readonly Letter[]) {
  markGapsBetweenItems(letters)
  const last = letters.at(-1)
  if (last) last.lineBreakAfter = true
}

/** Marks the ends of paragraphs, and gives the letters of each line the same height. */
export function markLines(letters: readonly Letter[], lines: readonly Line[]) {
  for (const line of lines) alignToLine(letters, line)
  markParagraphs(letters, lines)
}

type Extent = Pick<Letter, 'bottom' | 'top'>

export const heightOf = ({ bottom, top }: Extent) => top - bottom
export const isBeside = (a: Extent, b: Extent) => a.bottom < b.top && b.bottom < a.top

/**
 * The engine doesn't compare texts from different parts of the page's description, and so misses the gaps between them.
 */
function markGapsBetweenItems(letters: readonly Letter[]) {
  for (let index = 1; index < letters.length; index++) {
    const [letter, next] = [letters[index - 1] as Letter, letters[index] as Letter]
    if (letter.lineBreakAfter) continue
    if (next.rotation !== letter.rotation || !isBeside(letter, next)) {
      letter.lineBreakAfter = true
    } else if (Math.max(next.start - letter.end, letter.start - next.end) > heightOf(letter) * MIN_BLANK) {
      letter.spaceAfter = true
    }
  }
}

export function findLines(letters: readonly Letter[]): Line[] {
  const lines: Line[] = []
  let first = 0
  let [start, end] = [Infinity, -Infinity]
  for (const [last, letter] of letters.entries()) {
    start = Math.min(start, letter.start)
    end = Math.max(end, letter.end)
    if (!letter.lineBreakAfter) continue
    const { rotation, bottom, top } = mostCommon(letters, first, last)
    lines.push({ first, last, rotation, start, end, bottom, top })
    first = last + 1
    ;[start, end] = [Infinity, -Infinity]
  }
  return lines
}

/**
 * Returns a letter with the most common height and position. Such a letter belongs to the text, and is no footnote
 * sign.
 */
function mostCommon(letters: readonly Letter[], first: number, last: number): Letter {
  const counts = new Map<number, number>()
  let best = letters[first] as Letter
  let bestCount = 0
  for (let index = first; index <= last; index++) {
    const letter = letters[index] as Letter
    const key = Math.round(letter.bottom * 10) * 1e6 + Math.round(letter.top * 10)
    const count = (counts.get(key) ?? 0) + 1
    counts.set(key, count)
    if (count > bestCount) [best, bestCount] = [letter, count]
  }
  return best
}

/** Gives the letters the height of their line. Letters far above or below it, as in slanted text, keep their own. */
function alignToLine(letters: readonly Letter[], line: Line) {
  for (let index = line.first; index <= line.last; index++) {
    const letter = letters[index] as Letter
    if (!isBeside(letter, line)) continue
    letter.lineBottom = line.bottom
    letter.lineTop = line.top
  }
}

/** Matches numbers with their points, words with their apostrophes, and single signs. */
const WORD = /\d+(?:[.,]\d+)*|[\p{L}\p{M}\p{N}_]+(?:['’]\p{L}+)*|\S/gu
/** Scripts without blanks between words. Only a dictionary can separate these. */
const UNDIVIDED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u
const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Marks the ends of words. A word that is hyphenated at the end of a line counts as one word. */
export function markWords(letters: readonly Letter[]) {
  let text = ''
  const atEnd: Letter[] = [] // The letters by the index in `text` at which they end.
  for (const letter of letters) {
    if (!letter.ignorable) text += letter.c
    atEnd[text.length] = letter
    if (letter.spaceAfter || (letter.lineBreakAfter && !letter.ignorable)) text += ' '
  }
  const endWord = (place: number) => {
    const letter = atEnd[place]
    if (letter) letter.wordBreakAfter = true
  }
  for (const { index, 0: word } of text.matchAll(WORD)) {
    if (UNDIVIDED.test(word))
      for (const part of segmenter.segment(word)) endWord(index + part.index + part.segment.length)
    endWord(index + word.length)
  }
}

function markParagraphs(letters: readonly Letter[], lines: readonly Line[]) {
  const usualDistance = median(lines.map((line, index) => distance(line, lines[index + 1])).filter(Boolean))
  for (const [index, line] of lines.entries()) {
    const [next, afterNext] = [lines[index + 1], lines[index + 2]]
    const height = heightOf(line)
    const isLast =
      !next ||
      next.rotation !== line.rotation ||
      Math.abs(heightOf(next) - height) > height * MIN_SIZE_CHANGE ||
      distance(line, next) > usualDistance * MIN_PARAGRAPH_DISTANCE ||
      next.start - Math.max(line.start, afterNext?.start ?? next.start) > height * MIN_INDENT ||
      hasRoomFor(firstWordWidth(letters, next), line, neighboursOf(lines, index, usualDistance))
    if (isLast) (letters[line.last] as Letter).paragraphBreakAfter = true
  }
}

/** Returns the distance down to the next line, or 0 when that line is elsewhere, as in the next column. */
function distance(line: Line, next: Line | undefined): number {
  const drop = next ? line.bottom - next.bottom : 0
  return drop > 0 && drop < heightOf(line) * 4 ? drop : 0
}

const median = (numbers: number[]) => numbers.sort((a, b) => a - b)[numbers.length >> 1] ?? 0

/** Returns the nearest lines of the same column, without its heading and without text beside it. */
function neighboursOf(lines: readonly Line[], index: number, usualDistance: number): readonly Line[] {
  const followsClosely = (line: Line | undefined, previous: Line | undefined) => {
    const drop = previous ? distance(previous, line) : 0
    return drop > 0 && drop <= usualDistance * MIN_PARAGRAPH_DISTANCE
  }
  let [first, last] = [index, index]
  if (followsClosely(lines[index], lines[index - 1])) first--
  while (last < index + 2 && followsClosely(lines[last + 1], lines[last])) last++
  return lines.slice(first, last + 1)
}

/**
 * Returns whether a word of this width would have fitted on the line. If the next word would have, the line ends a
 * paragraph.
 */
const hasRoomFor = (width: number, line: Line, neighbours: readonly Line[]) =>
  Math.max(...neighbours.map(({ end }) => end)) - line.end > width + heightOf(line) * MIN_BLANK

function firstWordWidth(letters: readonly Letter[], { first, last }: Line): number {
  let index = first
  while (index < last && !letters[index]?.spaceAfter) index++
  return Math.abs((letters[index] as Letter).end - (letters[first] as Letter).start)
}
