// Turns the annotations of other programs into records.
import { annotationKinds, annotationTypes } from './annotation-kinds'
import { rgbToHex } from './hex-colors'
import { getImportedSortIndex } from './sort-index'
import type {
  AnnotationPosition,
  AnnotationRecord,
  AnnotationType,
  PageAnnotation,
  PathsPosition,
  Rect,
  RectsPosition,
} from './types'

const DEFAULT_COLOR = '#ffd966'
/**
 * Given to each imported stroke, because the entry's own width isn't read.
 */
const INK_WIDTH = 2
const FONT_SIZE = 14

/** The reader has no such kinds, and the engine draws them. They are imported for their comments. */
const COMMENTED_SHAPES: Record<string, AnnotationType> = {
  caret: 'note',
  circle: 'image',
  line: 'image',
  polygon: 'image',
  polyline: 'image',
}

interface Place {
  pageIndex: number
  fileId: string
  /** The number of the annotation among all of the document. */
  number: number
}

/** Returns undefined for links, forms and everything else that the reader has no kind for. */
export function toImportedRecord(
  entry: PageAnnotation,
  { pageIndex, fileId, number }: Place,
): AnnotationRecord | undefined {
  // Comes first, since an entry without a usable kind or place yields no record at all.
  const content = readContent(entry, pageIndex)
  if (!content) return undefined
  const now = new Date().toISOString()
  // The sort number takes the lower edge of the rectangle: page index 2 with an edge at 700 gives
  // 200700. Without a rectangle the edge counts as 0.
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

/**
 * Records made in the same millisecond differ only by `number`, so it must not repeat within an
 * import.
 */
export const generateImportedAnnotationId = (number: number) =>
  `PDF${Date.now().toString(36)}${number.toString(36)}`.toUpperCase()

function readContent(
  entry: PageAnnotation,
  pageIndex: number,
): { type: AnnotationType; position: AnnotationPosition } | undefined {
  const subtype = entry.subtype.toLowerCase()
  // Subtypes are compared without regard to case. The fallback needs contents: a circle with a
  // comment becomes an image, and one without is dropped.
  const type =
    annotationTypes.find((type) =>
      annotationKinds[type].pdfSubtypes.some((name) => name.toLowerCase() === subtype),
    ) ?? (entry.contents ? COMMENTED_SHAPES[subtype] : undefined)
  const place = type && readPlace[type](entry, normalizePdfRect(entry.rect))
  return place && { type, position: { pageIndex, ...place } }
}

/**
 * Returns the place without its page, which `readContent` adds, or undefined to drop the entry.
 */
type ReadPlace = (
  entry: PageAnnotation,
  rect: Rect | undefined,
) => Omit<RectsPosition, 'pageIndex'> | Omit<PathsPosition, 'pageIndex'> | undefined

const readLines: ReadPlace = ({ quadPoints }, rect) => {
  const rects = normalizeQuadPoints(quadPoints, rect)
  return rects.length ? { rects } : undefined
}
const readWrittenBox: ReadPlace = (_, rect) => rect && { rects: [rect], fontSize: FONT_SIZE, rotation: 0 }

/**
 * The record type demands a reader for each annotation type, so a new type doesn't compile until
 * it has one here.
 */
const readPlace: Record<AnnotationType, ReadPlace> = {
  highlight: readLines,
  underline: readLines,
  note: readWrittenBox,
  text: readWrittenBox,
  image: (_, rect) => rect && { rects: [rect] },
  ink({ inkLists }) {
    // Four numbers make two points, the least that a line needs. Ink without such a path is
    // dropped.
    const paths = inkLists.filter((path) => path.length >= 4)
    return paths.length ? { width: INK_WIDTH, paths } : undefined
  },
}

function normalizeQuadPoints(points: readonly number[], fallback: Rect | undefined): Rect[] {
  const rects: Rect[] = []
  // Each quad takes eight numbers, x and y of four corners. An incomplete rest is ignored: 20
  // numbers give two rectangles.
  for (let start = 0; start + 8 <= points.length; start += 8) {
    const quad = points.slice(start, start + 8)
    const [xs, ys] = [0, 1].map((axis) => quad.filter((_, index) => index % 2 === axis)) as [
      number[],
      number[],
    ]
    // Taking the extremes makes the order of the corners irrelevant; a slanted quad becomes its
    // upright box.
    rects.push([Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)])
  }
  // The annotation's own rectangle serves only when there is no complete quad.
  return rects.length || !fallback ? rects : [fallback]
}

function normalizePdfRect(numbers: readonly number[]): Rect | undefined {
  if (numbers.length < 4) return undefined
  const [x1, y1, x2, y2] = numbers as Rect
  return [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)]
}

function normalizePdfColor(channels: readonly number[]): string {
  if (channels.length < 3) return DEFAULT_COLOR
  // Values up to 1 count as fractions, larger ones as bytes: 1, 0.5 and 0 become 255, 128 and 0,
  // thus "#ff8000". Channels after the third are ignored.
  const [red, green, blue] = channels.map((value) =>
    Math.round(Math.min(Math.max(value <= 1 ? value * 255 : value, 0), 255)),
  ) as [number, number, number]
  return rgbToHex(red, green, blue)
}
