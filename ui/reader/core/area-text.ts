import { getCenterRect, quickIntersectRect } from '../../../base/pdf/geometry'
import type { PageChar, Rect } from '../../../base/pdf/types'
import { getTextFromChars } from './view/selection'

/** Fonts without a table of characters give such ones. */
const UNREADABLE = /[\p{Cc}\p{Co}\ufffd]/gu

/** Returns the page's own text in an area, or "" if there is none that can be read. */
export function getTextInArea(chars: readonly PageChar[], area: Rect): string {
  const text = getTextFromChars(chars.filter(({ rect }) => quickIntersectRect(getCenterRect(rect), area)))
  return text.replace(UNREADABLE, '').length > text.length / 2 ? text : ''
}
