// Joins recognised text into paragraphs, in the order of the recogniser. Distances are pixels of the recognised
// picture.
import type { OcrTextBox } from '../../../bridge/records'
import { joinLines } from '../core/writing'

const SAME_LINE_PX = 6
const SAME_LINE_GAP_PX = 18
const MAX_HEIGHT_CHANGE_PX = 24
const MAX_INDENT_PX = 6
/** Relative to the height of the line: the widest gap within a line, and the deepest indent of a first line. */
const MAX_GAP_FACTOR = 1.8
const SHORT_LINE_PX = { chinese: 60, other: 72 }

const CHINESE = /[\u4e00-\u9fa5]/
const LIST_ITEM_OR_HEADING = /^(?:[•*+-]|\d+\.\d+)/
const SENTENCE_END = /[.!?。！？;]$/

interface Line {
  text: string
  left: number
  top: number
  right: number
  /** The sum of the widths of its boxes, without the gaps. */
  width: number
  height: number
}

/** The relation of a line to the current paragraph. */
type Role = 'sameLine' | 'continues' | 'ends' | 'begins' | 'standsAlone'

export function createPDFParagraphs(textBoxes: readonly OcrTextBox[]): string[] {
  const paragraphs: string[][] = []
  let previous: Line | undefined
  for (const line of mergeLines(textBoxes.filter(({ text }) => text.trim()).map(toLine))) {
    const role = previous ? roleOf(line, previous) : 'begins'
    if (role === 'begins' || role === 'standsAlone') paragraphs.push([line.text])
    else paragraphs.at(-1)?.push(line.text)
    if (role === 'ends' || role === 'standsAlone') previous = undefined
    else if (role !== 'sameLine') previous = line
  }
  return paragraphs.map(joinLines)
}

function toLine({ text, boxes }: OcrTextBox): Line {
  const [xs, ys] = [boxes.map(({ x }) => x), boxes.map(({ y }) => y)]
  const [left, top, right] = [Math.min(...xs), Math.min(...ys), Math.max(...xs)]
  return { text: text.trim(), left, top, right, width: right - left, height: Math.max(...ys) - top }
}

function mergeLines(boxes: Line[]): Line[] {
  const lines: Line[] = []
  for (const box of boxes) {
    const line = lines.at(-1)
    if (line && isBeside(box, line, box.height * MAX_GAP_FACTOR)) {
      line.text = joinLines([line.text, box.text])
      line.right = box.right
      line.width += box.width
    } else lines.push(box)
  }
  return lines
}

const isBeside = (line: Line, previous: Line, maxGap: number) =>
  Math.abs(line.top - previous.top) <= SAME_LINE_PX && Math.abs(line.left - previous.right) <= maxGap

function roleOf(line: Line, previous: Line): Role {
  if (isBeside(line, previous, SAME_LINE_GAP_PX)) return 'sameLine'
  const isNextLine =
    Math.abs(line.top - (previous.top + previous.height)) < line.height / 2 &&
    Math.abs(line.height - previous.height) <= MAX_HEIGHT_CHANGE_PX
  if (!isNextLine) return 'begins'
  if (LIST_ITEM_OR_HEADING.test(line.text)) return 'standsAlone'
  const indent = line.left - previous.left
  const isAligned = indent <= MAX_INDENT_PX && -indent <= line.height * MAX_GAP_FACTOR
  if (!isAligned || isMuchWider(line, previous)) return 'begins'
  if (!isMuchWider(previous, line)) return 'continues'
  return SENTENCE_END.test(previous.text) && !/^\p{Ll}/u.test(line.text) ? 'begins' : 'ends'
}

const isMuchWider = (line: Line, other: Line) =>
  line.width - other.width >= SHORT_LINE_PX[CHINESE.test(line.text) ? 'chinese' : 'other']
