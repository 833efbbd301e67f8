// Fits text boxes to their text.
import type { AnnotationRecord, Rect, RectsPosition } from '../../../../base/pdf/types'
import { keepFixedCorner } from './shapes'

const MAX_SINGLE_LINE_WIDTH = 300 // points; longer lines wrap
const CARET_ROOM = 5 // points behind the last letter

/** Text boxes use the font of the window, both when they are measured and when they are drawn. */
export const getTextFont = () => getComputedStyle(document.body).fontFamily

/** Returns the position with its rectangle fitted to the text. The upper left corner stays in place. */
export function measureTextAnnotationDimensions(
  annotation: Pick<AnnotationRecord, 'text' | 'position'>,
  { adjustSingleLineWidth = false, enableSingleLineMaxWidth = false } = {},
): RectsPosition {
  const { text } = annotation
  const position = annotation.position as RectsPosition
  const size = position.fontSize as number
  const rect = position.rects[0] as Rect
  const [left, bottom, right, top] = rect
  const isWidthFixed = top - bottom >= 2 * size || !adjustSingleLineWidth
  let width = isWidthFixed ? right - left : measureWidth(text, size)
  let height = measureHeight(text, width, size)
  if (height < 2 * size && !isWidthFixed) {
    width = measureWidth(text, size) + CARET_ROOM
    if (enableSingleLineMaxWidth && width > MAX_SINGLE_LINE_WIDTH) {
      width = MAX_SINGLE_LINE_WIDTH
      height = measureHeight(text, width, size)
    }
  }
  const grown: Rect = [left, bottom, left + width, bottom + height]
  const placed = keepFixedCorner(rect, grown, position.rotation ?? 0, 'br')
  return { ...position, rects: [placed.map((value) => Math.round(value * 1000) / 1000) as Rect] }
}

export const measureHeight = (text: string, width: number, size: number) =>
  measure(text, size, { width: `${width}px`, height: `${size}px` }, (field) => field.scrollHeight)

export const measureWidth = (text: string, size: number) =>
  measure(text, size, { width: '0', height: '0', whiteSpace: 'pre' }, (field) => field.scrollWidth) + 1

/** Measures in pixels, of which each stands for one point of the page. */
function measure(
  text: string,
  size: number,
  style: Partial<CSSStyleDeclaration>,
  read: (field: HTMLTextAreaElement) => number,
): number {
  const field = document.createElement('textarea')
  Object.assign(field.style, fieldStyle, { fontFamily: getTextFont(), fontSize: `${size}px` }, style)
  field.value = text || 'A'
  document.body.append(field)
  const result = read(field)
  field.remove()
  return result
}

/** The same style as the fields on the viewer page have, but invisible. */
const fieldStyle: Partial<CSSStyleDeclaration> = {
  position: 'absolute',
  top: '0',
  left: '0',
  boxSizing: 'border-box',
  overflow: 'hidden',
  visibility: 'hidden',
  pointerEvents: 'none',
  padding: '0',
  margin: '0',
  border: 'none',
  outline: 'none',
  lineHeight: '1.2',
  wordBreak: 'break-word',
}
