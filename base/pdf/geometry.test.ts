/*
 * Checks the arithmetic of rectangles, matrices and positions, and the sort keys built on it, with
 * numbers small enough to follow by hand. The fake viewport applies one matrix in both directions,
 * so positions can be sent to the screen and back; the fake characters hold just a box and a
 * rotation.
 */
import { expect, test } from 'vitest'
import {
  adjustRectHeightByRatio,
  applyInverseTransform,
  applyTransform,
  calculateScale,
  getClosestOffset,
  getPageIndexesFromAnnotations,
  getPositionBoundingRect,
  getRectRotationOnText,
  getRotationDegrees,
  getRotationTransform,
  getTopMostRectFromPosition,
  getTransformFromRects,
  inverseTransform,
  normalizeDegrees,
  p2v,
  quickIntersectRect,
  rectsDist,
  transform,
  v2p,
} from './geometry'
import { getSortIndex } from './sort-index'
import type { Matrix, PageChar, PageData, PageRotation, PageViewport, Rect } from './types'

const charAt = (rect: Rect, rotation: PageRotation = 0) => ({ rect, rotation }) as PageChar

/** A page 100 by 200 turned by a quarter and shown twice as large. */
const turned: Matrix = [0, 2, 2, 0, 0, 0]
/**
 * A point (x, y) is shown at (2y, 2x), so (10, 20) goes to (40, 20).
 */
const viewport = {
  scale: 2,
  convertToViewportPoint: (x, y) => applyTransform([x, y], turned),
  convertToPdfPoint: (x, y) => applyInverseTransform([x, y], turned),
} as PageViewport

test('matrices: the product applies its second factor first, and inverses lead back', () => {
  const skewed: Matrix = [2, 1, -1, 3, 5, 7]
  const moved: Matrix = [1, 0, 0, 1, 10, 20]
  // (1, 2) is moved to (11, 22) and then skewed to (5, 84).
  expect(applyTransform([1, 2], transform(skewed, moved))).toEqual(
    applyTransform(applyTransform([1, 2], moved), skewed),
  )
  for (const back of [
    applyInverseTransform(applyTransform([1, 2], skewed), skewed),
    applyTransform(applyTransform([1, 2], skewed), inverseTransform(skewed)),
  ]) {
    // The determinant of the skewed matrix is 7, so its inverse has fractions that floats only
    // approximate.
    expect(back[0]).toBeCloseTo(1)
    expect(back[1]).toBeCloseTo(2)
  }
  expect(getTransformFromRects([0, 0, 10, 10], [5, 5, 25, 15])).toEqual([2, 0, 0, 1, 5, 5])
  // The centre (5, 10) stays in place: -10 + 15 = 5 and 5 + 5 = 10. Adding 0 turns -0 into 0,
  // which toEqual tells apart.
  expect(getRotationTransform([0, 0, 10, 20], 90).map((n) => Math.round(n) + 0)).toEqual([0, 1, -1, 0, 15, 5])
})

test('angles', () => {
  expect([-90, 450, 360].map(normalizeDegrees)).toEqual([270, 90, 0])
  // This is the matrix that getRotationTransform gives for 90 degrees; the two count in opposite
  // directions.
  expect(getRotationDegrees([0, 1, -1, 0, 0, 0])).toBe(270)
})

// The gaps of the third pair are 3 and 4, hence 5. Rectangles that only share an edge are at
// distance 0 and count as intersecting.
test.each<[Rect, Rect, number]>([
  [[0, 0, 5, 5], [3, 3, 9, 9], 0],
  [[0, 0, 5, 5], [5, 0, 9, 5], 0],
  [[0, 0, 1, 1], [4, 5, 6, 6], 5],
  [[0, 0, 1, 1], [0, 8, 1, 9], 7],
])('distance of %j and %j is %d', (a, b, distance) => {
  expect(rectsDist(a, b)).toBe(distance)
  expect(rectsDist(b, a)).toBe(distance)
  expect(quickIntersectRect(a, b)).toBe(distance === 0)
})

test('rectangles', () => {
  expect(calculateScale([0, 0, 10, 20], [0, 0, 100, 100])).toBe(5)
  // The new height is the width over the ratio, 10 / 2 = 5. With "br" the edge at 99 stays, with
  // "t" the one at 0.
  expect(adjustRectHeightByRatio([0, 0, 10, 99], 2, 'br')).toEqual([0, 94, 10, 99])
  expect(adjustRectHeightByRatio([0, 0, 10, 99], 2, 't')).toEqual([0, 0, 10, 5])
  expect(
    getTopMostRectFromPosition({
      pageIndex: 0,
      rects: [
        [0, 700, 300, 710],
        [0, 690, 500, 700],
      ],
    }),
  ).toEqual([0, 690, 500, 700])
})

test('pages that annotations touch', () => {
  const positions = [
    { pageIndex: 3, rects: [], nextPageRects: [] },
    { pageIndex: 4, rects: [] },
  ]
  // Page 4 comes from both positions but is listed once.
  expect(getPageIndexesFromAnnotations(positions.map((position) => ({ position })))).toEqual([3, 4])
})

test('the box around a position', () => {
  const twoPages = { pageIndex: 2, rects: [[0, 0, 9, 9]] as Rect[], nextPageRects: [[5, 5, 6, 6]] as Rect[] }
  expect([1, 2, 3, undefined].map((page) => getPositionBoundingRect(twoPages, page))).toEqual([
    undefined,
    [0, 0, 9, 9],
    [5, 5, 6, 6],
    [0, 0, 9, 9],
  ])
  expect(
    getPositionBoundingRect({
      pageIndex: 0,
      width: 9,
      paths: [
        [3, 4],
        [1, 9, 5, 2],
      ],
    }),
  ).toEqual([1, 2, 5, 9])
  // Turned about its centre (5, 10), the box swaps its half sizes of 5 and 10. Rounding hides the
  // error of the sine and cosine.
  const box = getPositionBoundingRect({ pageIndex: 0, rects: [[0, 0, 10, 20]], rotation: 90 })
  expect(box?.map(Math.round)).toEqual([-5, 5, 15, 15])
})

test('text under a rectangle', () => {
  const chars = [
    charAt([0, 0, 2, 2], 90),
    charAt([4, 0, 6, 2]),
    charAt([8, 0, 10, 2], 90),
    charAt([12, 0, 14, 2]),
  ]
  // Both neighbours are 1 away, and the earlier one wins.
  expect(getClosestOffset(chars, [7, 0, 7, 0])).toBe(1)
  expect(getClosestOffset([], [7, 0, 7, 0])).toBe(0)
  expect(getRectRotationOnText(chars, [0, 0, 20, 2])).toBe(90) // two of each: the larger
  expect(getRectRotationOnText(chars, [50, 50, 60, 60])).toBe(0)
})

test('positions through a turned viewport, and back', () => {
  const position = {
    pageIndex: 1,
    rects: [[10, 20, 30, 60]] as Rect[],
    nextPageRects: [[0, 0, 1, 2]] as Rect[],
  }
  const shown = { pageIndex: 1, rects: [[40, 20, 120, 60]] as Rect[] }
  expect(p2v(position, viewport)).toEqual(shown)
  // A page that is neither 1 nor 2 is handled like the position's own.
  expect(p2v(position, viewport, 7)).toEqual(shown)
  expect(p2v(position, viewport, 2)).toEqual({ pageIndex: 1, nextPageRects: [[0, 0, 4, 2]] })
  expect(v2p(shown, viewport)).toEqual({ pageIndex: 1, rects: position.rects })
  expect(p2v({ pageIndex: 1, width: 3, paths: [[1, 2, 3, 4]] }, viewport)).toEqual({
    pageIndex: 1,
    width: 6,
    paths: [[4, 2, 8, 6]],
  })
  // The font size grows with the scale, but the rotation stays as it is although the viewport is
  // turned.
  expect(p2v({ pageIndex: 1, rects: [], fontSize: 14, rotation: 30 }, viewport)).toMatchObject({
    fontSize: 28,
    rotation: 30,
  })
})

test('sort keys: page, nearest character, distance from the top', () => {
  const chars = Array.from({ length: 121 }, (_, i) => charAt([i * 10, 700, i * 10 + 9, 710]))
  const pages = new Map([[3, { chars, overlays: [], viewBox: [0, 0, 600, 800] } as PageData]])
  const at = (pageIndex: number, rect: Rect) => getSortIndex(pages, { pageIndex, rects: [rect] })
  // The distance is taken from the page's top at 800 and cut to a whole number: 800 - 711.3 = 88.7
  // becomes 88, and 800 - 900 becomes 0. Padding with zeros lets the keys be compared as strings.
  expect([
    at(3, [1200, 700, 1209, 711.3]),
    at(3, [0, 790, 9, 900]), // above the page's edge
    at(12, [0, 0, 1, 1]), // its data have not arrived
    getSortIndex(pages, { pageIndex: 3, width: 1, paths: [[1205, 705]] }),
  ]).toEqual(['00003|000120|00088', '00003|000000|00000', '00012|000000|00000', '00003|000120|00095'])
})
