// Where words, lines and paragraphs end on a page, and how high its lines are.
import type { PageRotation, Rect } from '../../../ui/reader/core/types'
import type { PlacedChar } from './packed'

interface Line extends Box {
  first: number
  last: number
  /** Of most of its characters. */
  height: number
}

/** Seen along the text, whichever way it runs: `start` to `end` as one reads, `bottom` to `top` of the letters. */
interface Box {
  rotation: PageRotation
  start: number
  end: number
  bottom: number
  top: number
}

/** Shares of the height of a line. */
const MIN_BLANK = 0.25
const MIN_INDENT = 0.8
const MIN_SIZE_CHANGE = 0.15
/** Times the usual distance of lines. */
const MIN_PARAGRAPH_DISTANCE = 1.3

/** Completes the breaks that the engine has found. Afterwards the last character carries all of them. */
export function markBreaks(chars: PlacedChar[]) {
  const last = chars.at(-1)
  if (!last) return
  const boxes = chars.map(({ rect, rotation }) => boxOf(rect, rotation))
  markGapsBetweenItems(chars, boxes)
  last.lineBreakAfter = true
  const lines = findLines(chars, boxes)
  for (const line of lines) alignToLine(chars, boxes, line)
  markWords(chars)
  markParagraphs(chars, boxes, lines)
}

function boxOf([x1, y1, x2, y2]: Rect, rotation: PageRotation): Box {
  if (rotation === 0) return { rotation, start: x1, end: x2, bottom: y1, top: y2 }
  if (rotation === 90) return { rotation, start: y1, end: y2, bottom: -x2, top: -x1 }
  if (rotation === 180) return { rotation, start: -x2, end: -x1, bottom: -y2, top: -y1 }
  return { rotation, start: -y2, end: -y1, bottom: x1, top: x2 }
}

function rectOf({ rotation, start, end, bottom, top }: Box): Rect {
  if (rotation === 0) return [start, bottom, end, top]
  if (rotation === 90) return [-top, start, -bottom, end]
  if (rotation === 180) return [-end, -top, -start, -bottom]
  return [bottom, -end, top, -start]
}

const heightOf = ({ bottom, top }: Box) => top - bottom
const isBeside = (a: Box, b: Box) => a.bottom < b.top && b.bottom < a.top

/** The engine does not compare what stands in different parts of the page's description. */
function markGapsBetweenItems(chars: PlacedChar[], boxes: readonly Box[]) {
  for (const [index, char] of chars.entries()) {
    const [box, next] = [boxes[index] as Box, boxes[index + 1]]
    if (!next || char.lineBreakAfter) continue
    if (next.rotation !== box.rotation || !isBeside(box, next)) {
      char.lineBreakAfter = true
    } else if (Math.max(next.start - box.end, box.start - next.end) > heightOf(box) * MIN_BLANK) {
      char.spaceAfter = true
    }
  }
}

function findLines(chars: readonly PlacedChar[], boxes: readonly Box[]): Line[] {
  const lines: Line[] = []
  let first = 0
  for (const [last, { lineBreakAfter }] of chars.entries()) {
    if (!lineBreakAfter) continue
    const members = boxes.slice(first, last + 1)
    const { rotation, bottom, top } = mostCommon(members)
    const start = Math.min(...members.map((box) => box.start))
    const end = Math.max(...members.map((box) => box.end))
    lines.push({ first, last, rotation, start, end, bottom, top, height: top - bottom })
    first = last + 1
  }
  return lines
}

/** One of those boxes whose height and place most others share: the letters of the text, not its footnote signs. */
function mostCommon(boxes: readonly Box[]): Box {
  const counts = new Map<string, number>()
  let best = boxes[0] as Box
  let bestCount = 0
  for (const box of boxes) {
    const key = `${box.bottom.toFixed(1)} ${box.top.toFixed(1)}`
    const count = (counts.get(key) ?? 0) + 1
    counts.set(key, count)
    if (count > bestCount) [best, bestCount] = [box, count]
  }
  return best
}

function alignToLine(chars: PlacedChar[], boxes: readonly Box[], { first, last, bottom, top }: Line) {
  for (let index = first; index <= last; index++) {
    const box = boxes[index] as Box
    const isSlanted = !isBeside(box, { ...box, bottom, top })
    if (!isSlanted) (chars[index] as PlacedChar).inlineRect = rectOf({ ...box, bottom, top })
  }
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Also within Chinese and Japanese, which have no blanks. */
function markWords(chars: PlacedChar[]) {
  let text = ''
  const ends = new Map<number, PlacedChar>()
  for (const char of chars) {
    text += char.c
    ends.set(text.length, char)
    if (char.spaceAfter || char.lineBreakAfter) text += ' '
  }
  for (const { index, segment } of segmenter.segment(text)) {
    const char = ends.get(index + segment.length)
    if (char) char.wordBreakAfter = true
  }
}

function markParagraphs(chars: PlacedChar[], boxes: readonly Box[], lines: readonly Line[]) {
  const usualDistance = median(lines.map((line, index) => distance(line, lines[index + 1])).filter(Boolean))
  for (const [index, line] of lines.entries()) {
    const [next, afterNext] = [lines[index + 1], lines[index + 2]]
    const isLast =
      !next ||
      next.rotation !== line.rotation ||
      Math.abs(next.height - line.height) > line.height * MIN_SIZE_CHANGE ||
      distance(line, next) > usualDistance * MIN_PARAGRAPH_DISTANCE ||
      next.start - Math.max(line.start, afterNext?.start ?? next.start) > line.height * MIN_INDENT ||
      hasRoomFor(firstWordWidth(chars, boxes, next), line, lines.slice(Math.max(0, index - 1), index + 3))
    if (isLast) (chars[line.last] as PlacedChar).paragraphBreakAfter = true
  }
}

/** From one line down to the next; 0 when that stands elsewhere, as in the next column. */
function distance(line: Line, next: Line | undefined): number {
  const drop = next ? line.bottom - next.bottom : 0
  return drop > 0 && drop < line.height * 4 ? drop : 0
}

const median = (numbers: number[]) => numbers.sort((a, b) => a - b)[numbers.length >> 1] ?? 0

/** Whoever breaks a line on which the next word had room begins something new. */
const hasRoomFor = (width: number, line: Line, neighbours: readonly Line[]) =>
  Math.max(...neighbours.map(({ end }) => end)) - line.end > width + line.height * MIN_BLANK

function firstWordWidth(chars: readonly PlacedChar[], boxes: readonly Box[], { first, last }: Line): number {
  let index = first
  while (index < last && !chars[index]?.spaceAfter) index++
  return Math.abs((boxes[index] as Box).end - (boxes[first] as Box).start)
}
