import type { Rect } from './types'

/** Limits a rectangle to the page's box and puts the smaller corner first. Returns undefined for any other value. */
export function normalizeRect(value: unknown, box: Rect): Rect | undefined {
  if (!Array.isArray(value) || value.length < 4) return undefined
  const [x1, y1, x2, y2] = value.slice(0, 4).map((number, index) => clamp(number, box, index % 2)) as Rect
  return [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)]
}

export const normalizeRects = (values: readonly unknown[], box: Rect): Rect[] =>
  values.map((value) => normalizeRect(value, box)).filter((rect) => rect !== undefined)

export const clamp = (value: unknown, box: Rect, axis: number) =>
  Math.min(Math.max(Number(value) || 0, box[axis] as number), box[axis + 2] as number)

export const growRect = ([x1, y1, x2, y2]: Rect, by: number): Rect => [x1 - by, y1 - by, x2 + by, y2 + by]

/** Returns the corners in the order upper left, upper right, lower left, lower right. */
export const rectToQuadPoints = ([x1, y1, x2, y2]: Rect): number[] => [x1, y2, x2, y2, x1, y1, x2, y1]
