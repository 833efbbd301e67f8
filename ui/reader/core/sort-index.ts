import { getClosestOffset, getPositionBoundingRect, getTopMostRectFromPosition } from './geometry'
import type { AnnotationPosition, PagesData } from './types'

/**
 * The text by which annotations are sorted: page, nearest character, distance from the top. Made whenever a position
 * is new; without the page's data only the page counts.
 */
export function getSortIndex(pages: PagesData, position: AnnotationPosition): string {
  const page = pages.get(position.pageIndex)
  const rect = getTopMostRectFromPosition(position) ?? getPositionBoundingRect(position)
  const offset = page && rect ? getClosestOffset(page.chars, rect) : 0
  const top = page && rect ? Math.max(0, page.viewBox[3] - page.viewBox[1] - rect[3]) : 0
  return [field(position.pageIndex, 5), field(offset, 6), field(Math.floor(top), 5)].join('|')
}

const field = (value: number, width: number) => String(value).slice(0, width).padStart(width, '0')
