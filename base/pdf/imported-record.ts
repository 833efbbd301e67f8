// What an annotation of another program becomes.
import { rgbToHex } from './hex-colors'
import { getImportedSortIndex } from './sort-index'
import type { AnnotationPosition, AnnotationRecord, AnnotationType, PageAnnotation, Rect } from './types'

const DEFAULT_COLOR = '#ffd966'
const INK_WIDTH = 2
const FONT_SIZE = 14

interface Place {
  pageIndex: number
  fileId: string
  /** Among all annotations of the document. */
  number: number
}

/** Undefined for links, forms and whatever else the reader has no kind for. */
export function toImportedRecord(
  entry: PageAnnotation,
  { pageIndex, fileId, number }: Place,
): AnnotationRecord | undefined {
  const content = readContent(entry, pageIndex)
  if (!content) return undefined
  const now = new Date().toISOString()
  return {
    ...content,
    id: generateImportedAnnotationId(number),
    color: normalizePdfColor(entry.color),
    pageLabel: String(pageIndex + 1),
    sortIndex: getImportedSortIndex(pageIndex, normalizePdfRect(entry.rect)?.[1] ?? 0) as unknown as string,
    text: entry.contents,
    comment: entry.contents,
    tags: [],
    authorName: entry.author,
    dateCreated: now,
    dateModified: entry.modified || now,
    isExternal: true,
    readOnly: true,
    fileId,
  }
}

export const generateImportedAnnotationId = (number: number) =>
  `PDF${Date.now().toString(36)}${number.toString(36)}`.toUpperCase()

function readContent(
  entry: PageAnnotation,
  pageIndex: number,
): { type: AnnotationType; position: AnnotationPosition } | undefined {
  const subtype = entry.subtype.toLowerCase()
  const rect = normalizePdfRect(entry.rect)
  if (subtype === 'highlight' || subtype === 'underline') {
    const rects = normalizeQuadPoints(entry.quadPoints, rect)
    return rects.length ? { type: subtype, position: { pageIndex, rects } } : undefined
  }
  if (subtype === 'ink') {
    const paths = entry.inkLists.filter((path) => path.length >= 4)
    return paths.length ? { type: 'ink', position: { pageIndex, width: INK_WIDTH, paths } } : undefined
  }
  if (!rect) return undefined
  if (subtype === 'text' || subtype === 'freetext') {
    const position = { pageIndex, rects: [rect], fontSize: FONT_SIZE, rotation: 0 }
    return { type: subtype === 'text' ? 'note' : 'text', position }
  }
  if (subtype === 'square' || subtype === 'stamp')
    return { type: 'image', position: { pageIndex, rects: [rect] } }
  return undefined
}

function normalizeQuadPoints(points: readonly number[], fallback: Rect | undefined): Rect[] {
  const rects: Rect[] = []
  for (let start = 0; start + 8 <= points.length; start += 8) {
    const quad = points.slice(start, start + 8)
    const [xs, ys] = [0, 1].map((axis) => quad.filter((_, index) => index % 2 === axis)) as [
      number[],
      number[],
    ]
    rects.push([Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)])
  }
  return rects.length || !fallback ? rects : [fallback]
}

function normalizePdfRect(numbers: readonly number[]): Rect | undefined {
  if (numbers.length < 4) return undefined
  const [x1, y1, x2, y2] = numbers as Rect
  return [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)]
}

function normalizePdfColor(channels: readonly number[]): string {
  if (channels.length < 3) return DEFAULT_COLOR
  const [red, green, blue] = channels.map((value) =>
    Math.round(Math.min(Math.max(value <= 1 ? value * 255 : value, 0), 255)),
  ) as [number, number, number]
  return rgbToHex(red, green, blue)
}
