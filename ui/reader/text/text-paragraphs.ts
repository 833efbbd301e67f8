// Splits a page with a text layer into paragraphs, using the marks that the viewer has set on its characters.
import { partition } from 'es-toolkit'
import type { PageChar, Rect } from '../../../base/pdf/types'
import { getTextFromChars } from '../core/view/selection'

/** Some PDFs imitate bold type by drawing a letter again within this share of its height. */
const MAX_OVERPRINT_SHIFT = 0.1
/** The viewer takes a wider gap between lines for a change of the column, and continues the paragraph. */
const MAX_GAP_LINES = 2
const BULLET = /^[•◦▪‣●■]$/
/** These characters also begin numbers and footnotes, so they are list symbols only before a space. */
const PLAIN_LIST_SYMBOL = /^[*+-]$/

interface Paragraph {
  text: string
  box: Rect
  isUpright: boolean
}

export function getPDFParagraphs(chars: readonly PageChar[]): string[] {
  // Headers and line numbers may be drawn in the middle of a paragraph.
  const [isolated, running] = partition(withoutOverprint(chars), (char) => Boolean(char.isolated))
  const paragraphs = [...splitParagraphs(running), ...splitParagraphs(isolated)].map(toParagraph)
  return inReadingOrder(paragraphs.filter(({ text }) => text)).map(({ text }) => text)
}

function withoutOverprint(chars: readonly PageChar[]): PageChar[] {
  const kept: PageChar[] = []
  const indexesByLetter = new Map<string, number[]>()
  for (const char of chars) {
    const indexes = indexesByLetter.get(char.c) ?? []
    indexesByLetter.set(char.c, indexes)
    const twin = indexes.find((index) => isAtSamePlace((kept[index] as PageChar).rect, char.rect))
    if (twin === undefined) indexes.push(kept.push(char) - 1)
    else if (twin === kept.length - 1) kept[twin] = char // Only the later copy says what follows.
  }
  return kept
}

function isAtSamePlace([left, bottom, right, top]: Rect, other: Rect): boolean {
  const [width, height] = [right - left, top - bottom]
  const maxShift = Math.min(Math.max(width, height) * MAX_OVERPRINT_SHIFT, Math.min(width, height) / 2)
  return Math.abs(other[0] - left) < maxShift && Math.abs(other[1] - bottom) < maxShift
}

function splitParagraphs(chars: readonly PageChar[]): PageChar[][] {
  const paragraphs: PageChar[][] = []
  for (const [index, char] of chars.entries()) {
    const previous = chars[index - 1]
    if (!previous || beginsParagraph(char, previous)) paragraphs.push([char])
    else paragraphs.at(-1)?.push(char)
  }
  return paragraphs
}

function beginsParagraph(char: PageChar, previous: PageChar): boolean {
  if (previous.paragraphBreakAfter) return true
  if (!previous.lineBreakAfter) return false
  const [, bottom, , top] = previous.inlineRect
  const isFarBelow = char.rotation === 0 && bottom - char.inlineRect[3] > (top - bottom) * MAX_GAP_LINES
  return isFarBelow || Boolean(isListSymbol(char))
}

const isListSymbol = ({ c, spaceAfter }: PageChar) =>
  BULLET.test(c) || (spaceAfter && PLAIN_LIST_SYMBOL.test(c))

function toParagraph(chars: PageChar[]): Paragraph {
  const edges = (side: number) => chars.map(({ rect }) => rect[side] as number)
  return {
    text: getTextFromChars(chars),
    box: [Math.min(...edges(0)), Math.min(...edges(1)), Math.max(...edges(2)), Math.max(...edges(3))],
    isUpright: chars.every(({ rotation }) => rotation === 0),
  }
}

/**
 * Paragraphs keep the order of drawing, which keeps columns apart. Within a column they are sorted from top to bottom.
 */
function inReadingOrder(paragraphs: Paragraph[]): Paragraph[] {
  const ordered: Paragraph[] = []
  for (const paragraph of paragraphs) {
    const lastAbove = ordered.findLastIndex((other) => isAbove(other, paragraph))
    const firstBelow = ordered.findIndex((other, index) => index > lastAbove && isAbove(paragraph, other))
    ordered.splice(firstBelow < 0 ? ordered.length : firstBelow, 0, paragraph)
  }
  return ordered
}

/** Returns true only for paragraphs of the same column. */
function isAbove(upper: Paragraph, lower: Paragraph): boolean {
  const [[leftA, bottomA, rightA], [leftB, , rightB, topB]] = [upper.box, lower.box]
  const overlap = Math.min(rightA, rightB) - Math.max(leftA, leftB)
  const isSameColumn = overlap > Math.min(rightA - leftA, rightB - leftB) / 2
  return upper.isUpright && lower.isUpright && isSameColumn && bottomA >= topB
}
