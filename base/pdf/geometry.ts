// Matrices, rectangles and positions on a page: plain functions for the reader's engine.
import {
  type AnnotationPosition,
  hasPaths,
  type Matrix,
  type PageChar,
  type PageRotation,
  type PageViewport,
  type PathsPosition,
  type Point,
  type Rect,
  type RectsPosition,
} from './types'

// Matrices and points

export const applyTransform = ([x, y]: Point, [a, b, c, d, e, f]: Matrix): Point => [
  a * x + c * y + e,
  b * x + d * y + f,
]

export function applyInverseTransform([x, y]: Point, [a, b, c, d, e, f]: Matrix): Point {
  const determinant = a * d - b * c
  return [(x * d - y * c + c * f - e * d) / determinant, (-x * b + y * a + e * b - f * a) / determinant]
}

export function inverseTransform([a, b, c, d, e, f]: Matrix): Matrix {
  const determinant = a * d - b * c
  return [
    d / determinant,
    -b / determinant,
    -c / determinant,
    a / determinant,
    (c * f - e * d) / determinant,
    (e * b - f * a) / determinant,
  ]
}

/** The product applies `m2` first. */
export const transform = (m1: Matrix, m2: Matrix): Matrix => [
  m1[0] * m2[0] + m1[2] * m2[1],
  m1[1] * m2[0] + m1[3] * m2[1],
  m1[0] * m2[2] + m1[2] * m2[3],
  m1[1] * m2[2] + m1[3] * m2[3],
  m1[0] * m2[4] + m1[2] * m2[5] + m1[4],
  m1[1] * m2[4] + m1[3] * m2[5] + m1[5],
]

/** Maps both corners and keeps their order, so a turned or mirrored rectangle isn't normalised. */
export const getBoundingBox = ([x1, y1, x2, y2]: Rect, matrix: Matrix): Rect => [
  ...applyTransform([x1, y1], matrix),
  ...applyTransform([x2, y2], matrix),
]

/** Scales and moves the first rectangle onto the second. */
export function getTransformFromRects(from: Rect, to: Rect): Matrix {
  const scaleX = width(to) / width(from)
  const scaleY = height(to) / height(from)
  return [scaleX, 0, 0, scaleY, to[0] - from[0] * scaleX, to[1] - from[1] * scaleY]
}

/** The largest factor at which the first rectangle fits into the second. */
export const calculateScale = (inner: Rect, outer: Rect) =>
  Math.min(height(outer) / height(inner), width(outer) / width(inner))

export const getRotationDegrees = ([a, b]: Matrix) => normalizeDegrees((-Math.atan2(b, a) * 180) / Math.PI)

/** Returns an angle of at least 0 and less than 360. */
export const normalizeDegrees = (angle: number) => ((angle % 360) + 360) % 360

// Rectangles

const width = ([x1, , x2]: Rect) => x2 - x1
const height = ([, y1, , y2]: Rect) => y2 - y1

/** Puts the smaller corner first. */
export const normalizeRect = ([x1, y1, x2, y2]: Rect): Rect => [
  Math.min(x1, x2),
  Math.min(y1, y2),
  Math.max(x1, x2),
  Math.max(y1, y2),
]

/** Rectangles that only share an edge also count as intersecting. */
export const quickIntersectRect = (r1: Rect, r2: Rect) =>
  r2[0] <= r1[2] && r2[2] >= r1[0] && r2[1] <= r1[3] && r2[3] >= r1[1]

export function getCenterRect([x1, y1, x2, y2]: Rect): Rect {
  const x = x1 + (x2 - x1) / 2
  const y = y1 + (y2 - y1) / 2
  return [x, y, x, y]
}

/** Returns the distance between the nearest points of both, or 0 when they touch. */
export function rectsDist(a: Rect, b: Rect): number {
  const gapX = Math.max(0, a[0] - b[2], b[0] - a[2])
  const gapY = Math.max(0, a[1] - b[3], b[1] - a[3])
  return Math.hypot(gapX, gapY)
}

export const distanceBetweenRects = rectsDist

export const getRectsAreaSize = (rects: Rect[]) =>
  rects.reduce((area, rect) => area + width(rect) * height(rect), 0)

/** Makes the height fit the ratio; the direction names the edge that moves: "b" below, "t" above. */
export function adjustRectHeightByRatio(rect: Rect, ratio: number, direction: string): Rect {
  const [x1, y1, x2, y2] = rect
  const newHeight = (x2 - x1) / ratio
  if (direction.includes('b')) return [x1, y2 - newHeight, x2, y2]
  if (direction.includes('t')) return [x1, y1, x2, y1 + newHeight]
  return [x1, y1, x2, y2]
}

/** Despite its name, returns the rectangle that reaches furthest right, because stored sort keys depend on that. */
export function getTopMostRectFromPosition(position: AnnotationPosition): Rect | undefined {
  if (hasPaths(position)) return undefined
  return position.rects.reduce<Rect | undefined>(
    (best, rect) => (best && best[2] >= rect[2] ? best : rect),
    undefined,
  )
}

export function getPageIndexesFromAnnotations(
  annotations: readonly { position: AnnotationPosition }[],
): number[] {
  const indexes = new Set<number>()
  for (const { position } of annotations) {
    indexes.add(position.pageIndex)
    if (continuesOnNextPage(position)) indexes.add(position.pageIndex + 1)
  }
  return [...indexes]
}

const continuesOnNextPage = (
  position: AnnotationPosition,
): position is RectsPosition & { nextPageRects: Rect[] } =>
  !hasPaths(position) && Boolean(position.nextPageRects)

/** Returns true also when the annotation only continues on the page. */
export const isOnPage = (position: AnnotationPosition, pageIndex: number) =>
  position.pageIndex === pageIndex || (position.pageIndex + 1 === pageIndex && continuesOnNextPage(position))

/**
 * Returns the box around the part of the position that lies on the page, or undefined when there is none. Around a
 * turned text box, it is larger than the unturned one.
 */
export function getPositionBoundingRect(position: AnnotationPosition, pageIndex?: number): Rect | undefined {
  if (hasPaths(position)) return unionRects(position.paths.flatMap(pointRects))
  if (position.nextPageRects && pageIndex === position.pageIndex + 1)
    return unionRects(position.nextPageRects)
  if (pageIndex !== undefined && pageIndex !== position.pageIndex) return undefined
  const [rect] = position.rects
  if (!position.rotation || !rect) return unionRects(position.rects)
  return getAxialAlignedBoundingBox(rect, getRotationTransform(rect, position.rotation))
}

/** Returns the upright box around a rectangle that the matrix turns. */
export function getAxialAlignedBoundingBox([x1, y1, x2, y2]: Rect, matrix: Matrix): Rect {
  const corners: Point[] = [
    [x1, y1],
    [x2, y2],
    [x1, y2],
    [x2, y1],
  ]
  const [xs, ys] = [0, 1].map((axis) =>
    corners.map((corner) => applyTransform(corner, matrix)[axis] as number),
  ) as [number[], number[]]
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}

/** Turns about the centre of the rectangle, counter-clockwise where y grows upwards. */
export function getRotationTransform(rect: Rect, degrees: number): Matrix {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [x, y] = getCenterRect(normalizeRect(rect))
  return [cos, sin, -sin, cos, x - (cos * x - sin * y), y - (sin * x + cos * y)]
}

/** Returns the smallest rectangle that contains all of them. */
export function unionRects(rects: readonly Rect[]): Rect | undefined {
  const [first, ...others] = rects
  return (
    first &&
    others.reduce<Rect>(
      (box, [x1, y1, x2, y2]) => [
        Math.min(box[0], x1),
        Math.min(box[1], y1),
        Math.max(box[2], x2),
        Math.max(box[3], y2),
      ],
      first,
    )
  )
}

function pointRects(path: readonly number[]): Rect[] {
  const rects: Rect[] = []
  for (let i = 0; i + 1 < path.length; i += 2) {
    const [x, y] = [path[i] as number, path[i + 1] as number]
    rects.push([x, y, x, y])
  }
  return rects
}

// Characters of a page

/** Returns the index of the nearest character, or 0 when there is none. */
export function getClosestOffset(chars: readonly PageChar[], rect: Rect): number {
  let closest = 0
  let smallest = Number.POSITIVE_INFINITY
  for (const [index, char] of chars.entries()) {
    const distance = rectsDist(char.rect, rect)
    if (distance >= smallest) continue
    smallest = distance
    closest = index
  }
  return closest
}

/**
 * A cache, because underlines need the rotation at every move of the pointer, and a page has thousands of characters.
 */
const knownRotations = new WeakMap<readonly PageChar[], WeakMap<Rect, PageRotation>>()

/** Returns the rotation of most characters under the rectangle. */
export function getRectRotationOnText(chars: readonly PageChar[], rect: Rect): PageRotation {
  const known = knownRotations.get(chars) ?? new WeakMap<Rect, PageRotation>()
  knownRotations.set(chars, known)
  const under = () => chars.filter((char) => quickIntersectRect(getCenterRect(char.rect), rect))
  const rotation = known.get(rect) ?? getMostCommonValue(under().map((char) => char.rotation)) ?? 0
  known.set(rect, rotation)
  return rotation
}

/** Returns the largest of equally common values. */
export function getMostCommonValue<T extends number>(values: readonly T[]): T | undefined {
  const counts = new Map<T, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  const [best] = [...counts].sort(([a, countA], [b, countB]) => countB - countA || b - a)
  return best?.[0]
}

// Positions through the viewport of a page

type NextPagePosition = { pageIndex: number; nextPageRects: Rect[] }

/**
 * Returns the position in CSS pixels of a page's viewport. For the page on which marked text only continues, the result
 * has `nextPageRects` instead of `rects`.
 */
export function p2v(position: PathsPosition, viewport: PageViewport, pageIndex?: number): PathsPosition
export function p2v(position: RectsPosition, viewport: PageViewport): RectsPosition
export function p2v(
  position: RectsPosition,
  viewport: PageViewport,
  pageIndex: number | undefined,
): RectsPosition | NextPagePosition
export function p2v(
  position: AnnotationPosition,
  viewport: PageViewport,
  pageIndex?: number,
): AnnotationPosition | NextPagePosition
export function p2v(
  position: AnnotationPosition,
  viewport: PageViewport,
  pageIndex?: number,
): AnnotationPosition | NextPagePosition {
  const toView: MapPoint = (x, y) => viewport.convertToViewportPoint(x, y)
  if (hasPaths(position)) {
    return {
      pageIndex: position.pageIndex,
      width: position.width * viewport.scale,
      paths: position.paths.map((path) => mapPath(path, toView)),
    }
  }
  if (pageIndex === position.pageIndex + 1 && position.nextPageRects) {
    return {
      pageIndex: position.pageIndex,
      nextPageRects: position.nextPageRects.map((rect) => mapRect(rect, toView)),
    }
  }
  return {
    pageIndex: position.pageIndex,
    rects: position.rects.map((rect) => mapRect(rect, toView)),
    ...(position.fontSize && { fontSize: position.fontSize * viewport.scale }),
    ...(position.rotation && { rotation: position.rotation }),
  }
}

/** The inverse of `p2v`. Part of the contract; only tests call it so far. */
export const v2p = ({ pageIndex, rects }: RectsPosition, viewport: PageViewport): RectsPosition => ({
  pageIndex,
  rects: rects.map((rect) => mapRect(rect, (x, y) => viewport.convertToPdfPoint(x, y))),
})

type MapPoint = (x: number, y: number) => Point

/** Two corners are enough, because pages are only turned by multiples of 90 degrees. */
const mapRect = ([x1, y1, x2, y2]: Rect, map: MapPoint): Rect =>
  normalizeRect([...map(x1, y1), ...map(x2, y2)])

function mapPath(path: readonly number[], map: MapPoint): number[] {
  const mapped: number[] = []
  for (let i = 0; i + 1 < path.length; i += 2) mapped.push(...map(path[i] as number, path[i + 1] as number))
  return mapped
}
