import { getClosestOffset, getPositionBoundingRect, getTopMostRectFromPosition } from './geometry'
import type { AnnotationPosition, PagesData } from './types'

/**
 * Returns the text by which annotations are sorted: page, nearest character, distance from the top. It is needed again
 * whenever the position changes. Without the page's data it only contains the page.
 */
export function getSortIndex(pages: Pick<PagesData, 'get'>, position: AnnotationPosition): string {
  const page = pages.get(position.pageIndex)
  const rect = getTopMostRectFromPosition(position) ?? getPositionBoundingRect(position)
  const offset = page && rect ? getClosestOffset(page.chars, rect) : 0
  const top = page && rect ? Math.max(0, page.viewBox[3] - page.viewBox[1] - rect[3]) : 0
  return [field(position.pageIndex, 5), field(offset, 6), field(Math.floor(top), 5)].join('|')
}

const IMPORTED_STEP = 100_000 // points; no page is as high

/** The sort keys of annotations of other programs are stored as numbers. */
export const getImportedSortIndex = (pageIndex: number, bottom: number) => pageIndex * IMPORTED_STEP + bottom

/** Annotations of other programs follow the others of their page, from top to bottom. */
export function toSortKey(sortIndex: string | number): string {
  if (typeof sortIndex === 'string') return sortIndex
  const top = IMPORTED_STEP - 1 - Math.floor(sortIndex % IMPORTED_STEP)
  return `${field(Math.floor(sortIndex / IMPORTED_STEP), 5)}|~${field(top, 5)}`
}

const field = (value: number, width: number) => String(value).slice(0, width).padStart(width, '0')
