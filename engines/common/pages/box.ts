// Boxes in points, with y running downwards.
import { getAxialAlignedBoundingBox } from '../../../base/pdf/geometry'
import type { Matrix } from '../../../base/pdf/types'

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

export const widthOf = (box: Box) => box.right - box.left
export const heightOf = (box: Box) => box.bottom - box.top
/**
 * Each side is clamped on its own, since a box inverted both ways, say -2 by -3, would otherwise
 * get the area 6.
 */
export const areaOf = (box: Box) => Math.max(0, widthOf(box)) * Math.max(0, heightOf(box))
export const centerX = (box: Box) => (box.left + box.right) / 2
export const centerY = (box: Box) => (box.top + box.bottom) / 2

/** Returns how far two boxes overlap in one direction. A negative result is the distance between them. */
export const overlapX = (a: Box, b: Box) => Math.min(a.right, b.right) - Math.max(a.left, b.left)
export const overlapY = (a: Box, b: Box) => Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)

/**
 * Boxes that only touch overlap by 0 and so count as near, even at distance 0.
 */
export const areNear = (a: Box, b: Box, distance = 0) =>
  overlapX(a, b) >= -distance && overlapY(a, b) >= -distance

/**
 * The edges count as inside, so a centre on the border between two adjoining boxes lies in both.
 */
export function holdsCenterOf(outer: Box, inner: Box): boolean {
  const [x, y] = [centerX(inner), centerY(inner)]
  return x >= outer.left && x <= outer.right && y >= outer.top && y <= outer.bottom
}

export const contains = (outer: Box, inner: Box) =>
  inner.left >= outer.left &&
  inner.right <= outer.right &&
  inner.top >= outer.top &&
  inner.bottom <= outer.bottom

/**
 * Without boxes the result stays inverted and infinite, which areaOf turns into 0.
 */
export function boxAround(boxes: readonly Box[]): Box {
  const around = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
  for (const box of boxes) extend(around, box)
  return around
}

/**
 * Changes `box` in place, so callers must own it.
 */
export function extend(box: Box, other: Box) {
  box.left = Math.min(box.left, other.left)
  box.top = Math.min(box.top, other.top)
  box.right = Math.max(box.right, other.right)
  box.bottom = Math.max(box.bottom, other.bottom)
}

/**
 * Boxes that lie apart give an inverted box with a negative width or height, which callers have to
 * check for.
 */
export const intersect = (a: Box, b: Box): Box => ({
  left: Math.max(a.left, b.left),
  top: Math.max(a.top, b.top),
  right: Math.min(a.right, b.right),
  bottom: Math.min(a.bottom, b.bottom),
})

export const grow = ({ left, top, right, bottom }: Box, by: number): Box => ({
  left: left - by,
  top: top - by,
  right: right + by,
  bottom: bottom + by,
})

export const toBox = ([left = 0, top = 0, right = 0, bottom = 0]: Iterable<number>): Box => ({
  left,
  top,
  right,
  bottom,
})

export const transformBox = ({ left, top, right, bottom }: Box, matrix: Matrix): Box =>
  toBox(getAxialAlignedBoundingBox([left, top, right, bottom], matrix))

/** Returns the horizontal stretches that the boxes cover, from the left; narrower gaps than `minGap` are closed. */
export function coveredStretches(boxes: readonly Box[], minGap: number): Box[] {
  // With a `minGap` of 5, boxes at 0–10, 12–20 and 25–30 give 0–20 and 25–30, since a gap of
  // exactly 5 stays open.
  const stretches: Box[] = []
  for (const box of boxes.toSorted((a, b) => a.left - b.left)) {
    // Sorting by the left edge means that a box can only join the last stretch. boxAround starts
    // each stretch as a new object, so extend leaves the caller's boxes unchanged.
    const last = stretches.at(-1)
    if (last && box.left - last.right < minGap) extend(last, box)
    else stretches.push(boxAround([box]))
  }
  return stretches
}
