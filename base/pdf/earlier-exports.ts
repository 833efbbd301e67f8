// Recognises the annotations that an earlier export has written into a PDF.

import { annotationKinds, isTextMarkup, toAnnotationType } from './annotation-kinds'
import { getAnnotationContents } from './contents'
import { getPositionBoundingRect, unionRects } from './geometry'
import { growRect, normalizeRect, normalizeRects } from './rects'
import { type AnnotationRecord, hasPaths, type Rect } from './types'

const NAME_START = 'SivuAnnotation:'

/**
 * A record that runs across a page break has an entry on both pages. The page index tells their
 * names apart, while the id stays the same.
 */
export const getSivuAnnotationName = ({ id }: Pick<AnnotationRecord, 'id'>, pageIndex: number) =>
  `${NAME_START}${id || 'unknown'}:${pageIndex}`

/** Returns undefined for a name that another program has given. */
export function parseSivuAnnotationName(name: string): { id: string } | undefined {
  // Searched from the end, so that an id may hold colons itself: "SivuAnnotation:a:b:3" gives
  // "a:b". Without a page index, the last colon is that of the prefix, and the id is empty.
  const end = name.lastIndexOf(':')
  return name.startsWith(NAME_START)
    ? { id: name.slice(NAME_START.length, Math.max(end, NAME_START.length)) }
    : undefined
}

/** An annotation as it is stored in a PDF. */
export interface PageEntry {
  name: string
  subtype: string
  rect: readonly number[]
  contents: string
}

interface ExpectedEntry extends Omit<PageEntry, 'name'> {
  pageIndex: number
}

/** Older exports wrote no names. Their annotations are recognised because they equal a new export of the records. */
export const isSivuExportedAnnotation = (
  { name, subtype, rect, contents }: PageEntry,
  pageIndex: number,
  expected: readonly ExpectedEntry[],
) =>
  name.startsWith(NAME_START) ||
  expected.some(
    (entry) =>
      entry.pageIndex === pageIndex &&
      entry.subtype === subtype &&
      entry.contents === contents &&
      rectsApproximatelyEqual(entry.rect, rect),
  )

const ROUNDING = 0.75 // points

/**
 * Only `other` is put in order, because a PDF may give any two opposite corners. `one` must
 * already have its smaller values first. So [0, 0, 10, 10] equals [10.5, 10, 0, 0], as no side
 * differs by more than 0.75.
 */
export function rectsApproximatelyEqual(one: readonly number[], other: readonly number[]): boolean {
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = other
  const ordered = [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)]
  return one.every((value, index) => Math.abs(value - (ordered[index] as number)) <= ROUNDING)
}

/** Returns undefined for a page that doesn't exist or isn't needed. */
export type GetPageBox = (pageIndex: number) => Rect | undefined

/**
 * Lists what a new export of the records would write, for comparison with the entries of a PDF. A
 * record gives a second entry if its text goes on to the next page.
 */
export const getLegacyGeneratedAnnotationEntries = (
  records: readonly AnnotationRecord[],
  getPageBox: GetPageBox,
): ExpectedEntry[] =>
  records.flatMap((record) => {
    const { pageIndex } = record.position
    // Drawings consist of paths and have no part on a next page.
    const nextPageRects = hasPaths(record.position) ? undefined : record.position.nextPageRects
    return [
      ...entryOn(record, pageIndex, getPageBox),
      ...(nextPageRects ? entryOn(record, pageIndex + 1, getPageBox, nextPageRects) : []),
    ]
  })

/**
 * `rects` is only passed for the following page; otherwise the record's own position counts. The
 * result is empty if the page has no box, the type is unknown or no area is found.
 */
function entryOn(
  record: AnnotationRecord,
  pageIndex: number,
  getPageBox: GetPageBox,
  rects?: Rect[],
): ExpectedEntry[] {
  const type = toAnnotationType(record.type)
  const box = getPageBox(pageIndex)
  // `areaOf` gets the converted type, so that records with an earlier name for their kind are
  // compared too.
  const rect = box && type && areaOf({ ...record, type }, box, rects)
  if (!rect) return []
  const [subtype] = annotationKinds[type].pdfSubtypes
  return [{ pageIndex, subtype, rect, contents: getAnnotationContents(record) }]
}

function areaOf({ type, position }: AnnotationRecord, box: Rect, nextPageRects?: Rect[]): Rect | undefined {
  if (hasPaths(position)) {
    const area = getPositionBoundingRect(position)
    // The strokes reach beyond their points, so the area grows by the width, but by at least 2: a
    // width of 1 adds 2, a width of 5 adds 5.
    return area && normalizeRect(growRect(area, Math.max(2, position.width || 0)), box)
  }
  const rects = nextPageRects ?? position.rects ?? []
  // Marked text covers the union of its lines. Other kinds have their place in the first
  // rectangle, and further ones are ignored.
  return unionRects(normalizeRects(isTextMarkup(type) ? rects : rects.slice(0, 1), box))
}
