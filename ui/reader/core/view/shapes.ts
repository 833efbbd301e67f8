// Geometry on the pages: hit tests, the ends of marked text, frames that grow and turn, and nearest neighbours.
import {
  applyTransform,
  distanceBetweenRects,
  getCenterRect,
  getRectRotationOnText,
  getRotationDegrees,
  getRotationTransform,
  inverseTransform,
  normalizeDegrees,
  normalizeRect,
  quickIntersectRect,
} from '../../../../base/pdf/geometry'
import {
  type AnnotationPosition,
  hasPaths,
  type Matrix,
  type PageChar,
  type PagesData,
  type PageViewport,
  type PathsPosition,
  type Point,
  type Rect,
  type RectsPosition,
} from '../../../../base/pdf/types'
import { isRightToLeft } from '../writing'
import type { Direction } from './selection'

/** A place on a page, as a rectangle without area. */
export interface PointPosition extends RectsPosition {
  rects: [Rect]
}

export const pointPosition = (pageIndex: number, [x, y]: Point): PointPosition => ({
  pageIndex,
  rects: [[x, y, x, y]],
})

export const pointOf = ({ rects: [[x, y]] }: PointPosition): Point => [x, y]

// Hits

const MIN_INK_REACH = 7 // points; thin strokes are hard to hit

export function intersectAnnotationWithPoint(position: AnnotationPosition, point: PointPosition): boolean {
  if (hasPaths(position)) return position.pageIndex === point.pageIndex && hitsInk(position, pointOf(point))
  return hitsRects(rectsOnPage(position, point.pageIndex), pointOf(point))
}

/** Returns whether the point is in the box as it is displayed, that is, rotated. */
export function hitsTextBox(position: RectsPosition, point: PointPosition): boolean {
  const [rect] = position.rects
  if (!rect || position.pageIndex !== point.pageIndex) return false
  const [x, y] = applyTransform(
    pointOf(point),
    inverseTransform(getRotationTransform(rect, position.rotation ?? 0)),
  )
  return quickIntersectRect(rect, [x, y, x, y])
}

export function rectsOnPage(position: RectsPosition, pageIndex: number): Rect[] {
  if (pageIndex === position.pageIndex) return position.rects
  return pageIndex === position.pageIndex + 1 ? (position.nextPageRects ?? []) : []
}

function hitsInk({ paths, width }: PathsPosition, [x, y]: Point): boolean {
  const reach = Math.max(MIN_INK_REACH, width)
  return paths.some((path) => {
    for (let i = 0; i + 1 < path.length; i += 2) {
      if (Math.hypot((path[i] as number) - x, (path[i + 1] as number) - y) < reach) return true
    }
    return false
  })
}

const hitsRects = (rects: readonly Rect[], [x, y]: Point) =>
  rects.some((rect, index) => {
    const next = rects[index + 1]
    return quickIntersectRect(rect, [x, y, x, y]) || (next && isBetweenLines(rect, next, [x, y]))
  })

/** The narrow gap between two lines of a highlight belongs to it. */
function isBetweenLines(upper: Rect, lower: Rect, [x, y]: Point) {
  const isBesideNone = x > Math.max(upper[0], lower[0]) && x < Math.min(upper[2], lower[2])
  const gap = upper[1] - lower[3]
  return (
    isBesideNone && y < upper[3] && y > lower[1] && gap < Math.min(upper[3] - upper[1], lower[3] - lower[1])
  )
}

// Ends of marked text

/** A bar on the edge where marked text begins or ends, in the pixels of the view. */
export interface Grip {
  rect: Rect
  /** Moves up and down instead of sideways. */
  isVertical: boolean
}

type Side = 'left' | 'right' | 'top' | 'bottom'

/** By the rotation of the text on the screen. */
const textEdges: Record<number, { start: Side; end: Side }> = {
  0: { start: 'left', end: 'right' },
  90: { start: 'bottom', end: 'top' },
  180: { start: 'right', end: 'left' },
  270: { start: 'top', end: 'bottom' },
}

/** Returns the grips on this page. There are none until the characters of the marked text have been read. */
export function getGrips(
  position: RectsPosition,
  pageIndex: number,
  viewport: PageViewport,
  pages: PagesData,
  reach: number,
): { start?: Grip; end?: Grip } {
  const chars = pages.get(pageIndex)?.chars
  const lastPage = position.pageIndex + (position.nextPageRects ? 1 : 0)
  if (!chars || !pages.has(position.pageIndex) || !pages.has(lastPage)) return {}
  const rects = rectsOnPage(position, pageIndex)
  const grip = (rect: Rect | undefined, end: 'start' | 'end') => {
    const side = rect && textEdges[getReadingRotation(chars, rect, viewport)]?.[end]
    return side && barOn(side, toView(rect, viewport), reach)
  }
  return {
    start: pageIndex === position.pageIndex ? grip(rects[0], 'start') : undefined,
    end: pageIndex === lastPage ? grip(rects.at(-1), 'end') : undefined,
  }
}

/** Text that is read from right to left begins where other text ends, so it counts as turned by 180 degrees. */
function getReadingRotation(chars: readonly PageChar[], rect: Rect, viewport: PageViewport): number {
  const rotation = getShownTextRotation(chars, rect, viewport)
  const letters = chars.filter(
    (char) => /\p{L}/u.test(char.c) && quickIntersectRect(getCenterRect(char.rect), rect),
  )
  const isMirrored = letters.filter(isRightToLeft).length > letters.length / 2
  return isMirrored ? normalizeDegrees(rotation + 180) : rotation
}

/** Returns the rotation on the screen of the text in a rectangle of the page. */
export const getShownTextRotation = (chars: readonly PageChar[], rect: Rect, viewport: PageViewport) =>
  normalizeDegrees(getRectRotationOnText(chars, rect) + getRotationDegrees(viewport.transform))

function barOn(side: Side, [x1, y1, x2, y2]: Rect, reach: number): Grip {
  if (side === 'left') return { rect: [x1 - reach, y1, x1 + reach, y2], isVertical: false }
  if (side === 'right') return { rect: [x2 - reach, y1, x2 + reach, y2], isVertical: false }
  if (side === 'top') return { rect: [x1, y1 - reach, x2, y1 + reach], isVertical: true }
  return { rect: [x1, y2 - reach, x2, y2 + reach], isVertical: true }
}

/** Converts a rectangle of the page to the pixels of its view. */
export const toView = ([x1, y1, x2, y2]: Rect, viewport: PageViewport): Rect =>
  normalizeRect([...viewport.convertToViewportPoint(x1, y1), ...viewport.convertToViewportPoint(x2, y2)])

// Frames

/** Moves points away from the centre, so that the quadrilateral grows by the amount in both directions. */
export function scaleShape(
  corners: readonly [Point, Point, Point, Point],
  points: readonly Point[],
  amount: number,
): Point[] {
  const [p0, p1, p2, p3] = corners
  const center: Point = [(p0[0] + p2[0]) / 2, (p0[1] + p2[1]) / 2]
  const axes = [p1, p3].map(([x, y]) => {
    const length = Math.hypot(x - p0[0], y - p0[1])
    return { length, x: (x - p0[0]) / length, y: (y - p0[1]) / length }
  })
  return points.map(([px, py]) => {
    const grown: Point = [center[0], center[1]]
    for (const { length, x, y } of axes) {
      if (!length) continue
      const share = ((px - center[0]) * x + (py - center[1]) * y) * ((length + amount) / length)
      grown[0] += share * x
      grown[1] += share * y
    }
    return grown
  })
}

/** The edges of a box that a handle moves: "t", "b", "l", "r" or two of them. */
export type HandleDirection = 'tl' | 'tr' | 'bl' | 'br' | 't' | 'b' | 'l' | 'r'
export type Handle = HandleDirection | 'rotate'

/** Returns the translation from the corner that must stay in place to where the new box would put it. */
export function getScaleTransform(
  oldRect: Rect,
  newRect: Rect,
  oldRotation: Matrix,
  newRotation: Matrix,
  direction: HandleDirection,
): Matrix {
  const [oldX, oldY] = applyTransform(fixedCorner(oldRect, direction), oldRotation)
  const [newX, newY] = applyTransform(fixedCorner(newRect, direction), newRotation)
  return [1, 0, 0, 1, newX - oldX, newY - oldY]
}

function fixedCorner([x1, y1, x2, y2]: Rect, direction: HandleDirection): Point {
  if (direction === 'tl' || direction === 't' || direction === 'l') return [x2, y1]
  if (direction === 'bl') return [x2, y2]
  if (direction === 'tr') return [x1, y1]
  return [x1, y2]
}

/** Returns the new box, moved so that the corner opposite the handle stays in place on the page. */
export function keepFixedCorner(
  oldRect: Rect,
  newRect: Rect,
  degrees: number,
  direction: HandleDirection,
): Rect {
  const oldRotation = getRotationTransform(oldRect, degrees)
  const newRotation = getRotationTransform(newRect, degrees)
  const [, , , , dx, dy] = getScaleTransform(oldRect, newRect, oldRotation, newRotation, direction)
  const [x1, y1, x2, y2] = newRect
  return [x1 - dx, y1 - dy, x2 - dx, y2 - dy]
}

// Neighbours

/**
 * Returns the nearest object on that side of the rectangle or, if there is none, the nearest one that overlaps it.
 * Without a direction, returns the nearest of all.
 */
export function getClosestObject<Item extends { rect: Rect }>(
  rect: Rect,
  objects: readonly Item[],
  direction?: Direction,
): Item | undefined {
  const isBeside = ({ rect: other }: Item) => {
    if (direction === 'left') return other[2] <= rect[0]
    if (direction === 'right') return other[0] >= rect[2]
    if (direction === 'up') return other[3] <= rect[1]
    return other[1] >= rect[3]
  }
  const nearest = (items: readonly Item[], from: Rect, edgeOf: (rect: Rect) => Rect) => {
    const distances = items.map((item) => distanceBetweenRects(from, edgeOf(item.rect)))
    return items[distances.indexOf(Math.min(...distances))]
  }
  const whole = (other: Rect) => other
  if (!direction) return nearest(objects, rect, whole)
  const [own, facing] = facingEdges[direction]
  return (
    nearest(objects.filter(isBeside), own(rect), facing) ??
    nearest(
      objects.filter((item) => quickIntersectRect(item.rect, rect)),
      rect,
      whole,
    )
  )
}

const leftEdge = ([x, y1, , y2]: Rect): Rect => [x, y1, x, y2]
const rightEdge = ([, y1, x, y2]: Rect): Rect => [x, y1, x, y2]
const upperEdge = ([x1, y, x2]: Rect): Rect => [x1, y, x2, y]
const lowerEdge = ([x1, , x2, y]: Rect): Rect => [x1, y, x2, y]

const facingEdges = {
  left: [leftEdge, rightEdge],
  right: [rightEdge, leftEdge],
  up: [upperEdge, lowerEdge],
  down: [lowerEdge, upperEdge],
} as const
