// Joins the pieces of text that the PDF engine finds on a page.
import type { TextItem } from 'pdfjs-host/types/src/display/api'
import { hasRightToLeft, isRightToLeftMark, orderLine, type PlacedCharacter } from '../../../base/line-order'
import { COMBINING_ACCENTS, withAccent } from '../../../base/pdf/combining-accents'
import { joinNegatedSigns } from '../../../base/pdf/fonts/negated-signs'
import type { Matrix } from '../../../base/pdf/types'
import { toWrittenText } from '../../../base/written-text'

/** The engine must neither order nor normalise the text (see `scripts/patches.mjs`). */
export function joinTextItems(items: readonly TextItem[]): string {
  const lines: TextItem[][] = []
  for (const [index, item] of items.entries()) {
    if (beginsLine(item, items[index - 1])) lines.push([item])
    else lines.at(-1)?.push(item)
  }
  if (items.at(-1)?.hasEOL) lines.push([])
  return toWrittenText(joinNegatedSigns(lines.map(readLine).join('\n'))).replace(BLANKS, ' ')
}

/** No-break spaces, and others of a certain width. */
const BLANKS = /[\u00a0\u2000-\u200a\u202f]/g

/** Relative to the size of the letters, like the steps. */
const MAX_MARK_RISE = 0.6
const MIN_ACCENT_STEP = 0.1
const MAX_ACCENT_STEP = 1.2

/** The engine ignores the places of marks, and reports the end of a line only behind the first mark of the next one. */
function beginsLine(item: TextItem, previous: TextItem | undefined): boolean {
  if (!previous?.str || ![item, previous].some(({ str }) => isRightToLeftMark(str)))
    return !previous || previous.hasEOL
  const [before, place] = [placeOf(previous), placeOf(item)]
  const rise = Math.abs(place.baseline - before.baseline)
  return rise > before.size * MAX_MARK_RISE || Math.abs(place.start - before.end) > before.size
}

function readLine(items: readonly TextItem[]): string {
  const text = items.reduce(addItem, '')
  if (!hasRightToLeft(text)) return text
  return orderLine(items.reduce(addCharacters, []))
    .map(({ text, spaceAfter }) => (spaceAfter ? `${text} ` : text))
    .join('')
}

/** TeX's classic fonts have no accented letters, so an accent and its letter are drawn over each other. */
function addItem(text: string, item: TextItem, index: number, items: readonly TextItem[]): string {
  const previous = items[index - 1]
  const [last = '', first = ''] = [text.at(-1), item.str[0]]
  const isAccentFirst = last in COMBINING_ACCENTS
  const [accent, letter] = isAccentFirst ? [last, first] : [first, last]
  if (!previous || !(accent in COMBINING_ACCENTS) || !/\p{L}/u.test(letter) || !areOverlaid(previous, item))
    return text + item.str
  return text.slice(0, -1) + withAccent(letter, accent) + item.str.slice(1)
}

/** The engine begins a new item where the text steps back. */
function areOverlaid(previous: TextItem, item: TextItem): boolean {
  const [before, place] = [placeOf(previous), placeOf(item)]
  const step = (before.end - place.start) / place.size
  return step > MIN_ACCENT_STEP && step < MAX_ACCENT_STEP
}

/** The engine gives no places of single characters, so the width of the item is divided evenly between them. */
function addCharacters(line: PlacedCharacter[], item: TextItem): PlacedCharacter[] {
  const { start, end, size } = placeOf(item)
  const characters = [...item.str]
  const width = (end - start) / characters.filter((text) => !isRightToLeftMark(text)).length
  let left = start
  for (const text of characters) {
    const right = isRightToLeftMark(text) ? left : left + width
    const last = line.at(-1)
    if (text.trim()) line.push({ text, start: left, end: right, height: size, spaceAfter: false })
    else if (last) last.spaceAfter = true
    left = right
  }
  return line
}

function placeOf({ transform, width }: TextItem) {
  const [a, b, , , x, y] = transform as Matrix
  const size = Math.hypot(a, b) || 1
  const start = (x * a + y * b) / size
  return { start, end: start + width, baseline: (y * a - x * b) / size, size }
}
