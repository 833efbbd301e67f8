import { getCenterRect, quickIntersectRect } from '../../../base/pdf/geometry'
import type { PageChar, Rect } from '../../../base/pdf/types'
import { getTextFromChars } from './view/selection'

/** Fonts without a table of characters give such ones. */
const UNREADABLE = /[\p{Cc}\p{Co}\ufffd]/gu

/** Returns the page's own text in the areas, or "" if there is none that can be read. */
export function getTextInAreas(chars: readonly PageChar[], areas: readonly Rect[]): string {
  const isInside = ({ rect }: PageChar) => areas.some((area) => quickIntersectRect(getCenterRect(rect), area))
  const text = getTextFromChars(chars.filter(isInside))
  return text.replace(UNREADABLE, '').length > text.length / 2 ? text : ''
}
