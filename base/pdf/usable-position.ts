import { annotationKinds, toAnnotationType } from './annotation-kinds'
import type { AnnotationPosition, AnnotationRecord, Rect } from './types'

/** Caches the results by position, so that a long drawing is checked only once, even if its annotation changes. */
const checked = new WeakMap<AnnotationPosition, boolean>()

/**
 * Returns true when a page can show the annotation. Other versions and programs can store records of other kinds, or
 * without a valid position. Those stay in the list as they are.
 */
export function hasUsablePosition({ type, position }: Pick<AnnotationRecord, 'type' | 'position'>): boolean {
  const kind = toAnnotationType(type)
  if (!kind || !position) return false
  const known = checked.get(position)
  if (known !== undefined) return known
  const isUsable = annotationKinds[kind].isDrawn ? hasStrokes(position) : hasRects(position)
  checked.set(position, isUsable)
  return isUsable
}

type Unchecked = Partial<Record<'pageIndex' | 'paths' | 'rects' | 'nextPageRects', unknown>>

const hasStrokes = ({ pageIndex, paths }: Unchecked) => isPageIndex(pageIndex) && isListOf(paths, isNumbers)

const hasRects = ({ pageIndex, paths, rects, nextPageRects }: Unchecked) =>
  isPageIndex(pageIndex) &&
  paths === undefined &&
  isListOf(rects, isRect) &&
  (!nextPageRects || (Array.isArray(nextPageRects) && nextPageRects.every(isRect)))

export const isPageIndex = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0

/** Returns true for a list with at least one entry, all of which are valid. */
export const isListOf = <T>(value: unknown, isEntry: (entry: unknown) => entry is T): value is T[] =>
  Array.isArray(value) && value.length > 0 && value.every(isEntry)

export const isRect = (value: unknown): value is Rect => isNumbers(value) && value.length === 4

export const isNumbers = (value: unknown): value is number[] =>
  Array.isArray(value) && value.every(Number.isFinite)
