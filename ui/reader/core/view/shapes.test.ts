/*
 * Checks the page geometry with figures small enough to work out by hand: hits, grips, frames,
 * neighbours, and the reshaping and erasing of strokes and boxes. The functions are called
 * directly, without a layer or events; only the test of the grips needs a viewport and artificial
 * text. On the page y points up, so the last number of a rectangle is its upper edge.
 */
import { expect, test } from 'vitest'
import type { AnnotationPosition, PageViewport, Rect } from '../../../../base/pdf/types'
import { resizeArea, resizeInk, resizeTextBox, snap } from './gestures/reshape'
import { eraseInk, removeIntersectingPoints, smoothPath } from './ink'
import {
  getClosestObject,
  getGrips,
  hitsTextBox,
  intersectAnnotationWithPoint,
  keepFixedCorner,
  pointPosition,
  scaleShape,
} from './shapes'
import { textPage } from './testing'

const viewport = {
  transform: [1, 0, 0, -1, 0, 800],
  convertToViewportPoint: (x, y) => [x, 800 - y],
} as PageViewport

/**
 * The gap is 1 point high, less than either line, so y = 9.5 hits although it lies in neither
 * rectangle. The sides of the gap are excluded, hence the miss at x = 100.
 */
const lines: AnnotationPosition = {
  pageIndex: 0,
  rects: [
    [0, 10, 100, 20],
    [0, 0, 100, 9],
  ],
}
/**
 * With a single point at the origin, the distance equals x. It must be less than the larger of 7
 * and the width.
 */
const stroke = (width: number): AnnotationPosition => ({ pageIndex: 0, width, paths: [[0, 0]] })

test.each([
  ['between two lines', lines, [50, 9.5], true],
  ['beside that gap', lines, [100, 9.5], false],
  ['near thin ink', stroke(2), [6.9, 0], true],
  ['too far from thin ink', stroke(2), [7, 0], false],
  ['on thick ink', stroke(10), [9.9, 0], true],
] as const)('a point %s', (_, position, point, expected) => {
  expect(intersectAnnotationWithPoint(position, pointPosition(0, [...point]))).toBe(expected)
  expect(intersectAnnotationWithPoint(position, pointPosition(1, [...point]))).toBe(false)
})

test.each([
  ['word', 0, 40],
  ['שלום', 40, 0],
])('marked text begins and ends where one reads it: %s', (text, start, end) => {
  const pages = new Map([[0, textPage([text])]])
  // A reach of 0 shrinks each grip to the edge itself. Both words fill x = 0 to 40, and only the
  // reading direction swaps the ends.
  const grips = getGrips({ pageIndex: 0, rects: [[0, 700, 40, 710]] }, 0, viewport, pages, 0)
  expect([grips.start?.rect[0], grips.end?.rect[0]]).toEqual([start, end])
})

test('a turned text box is hit where it is seen', () => {
  const position = { pageIndex: 0, rects: [[0, 0, 100, 10]] as Rect[], rotation: 90 }
  expect(hitsTextBox(position, pointPosition(0, [50, 50]))).toBe(true)
  expect(hitsTextBox(position, pointPosition(0, [5, 5]))).toBe(false)
})

test('a turned box keeps the corner opposite its handle', () => {
  // Turned by 90 degrees about its centre, the upper left corner of the box stands at its lower left.
  const resized = keepFixedCorner([0, 0, 100, 20], [0, 0, 140, 20], 90, 'r')
  const [x1, y1, x2, y2] = resized
  // The new box is [-20, 20, 120, 40]. Its length of 140 stands upright once turned, so 70 below
  // the centre is the lower edge, which stays at -40.
  expect([(x1 + x2) / 2, (y1 + y2) / 2 - 70]).toEqual([50, -40])
})

test('frames grow on all sides', () => {
  const corners = [
    [0, 0],
    [100, 0],
    [100, 50],
    [0, 50],
  ] as const
  const grown = scaleShape(
    corners.map(([x, y]) => [x, y]) as never,
    [
      [0, 0],
      [0, 25],
    ],
    10,
  )
  expect(grown.map((point) => point.map(Math.round))).toEqual([
    [-5, -5],
    [-5, 25],
  ])
})

test.each([
  ['right', { rect: [30, 0, 40, 10] }],
  ['left', { rect: [-5, 0, 5, 10] }],
  [undefined, { rect: [-5, 0, 5, 10] }],
] as const)('the nearest object to the %s', (direction, expected) => {
  // The farther object comes first, so order cannot decide. Nothing lies wholly to the left, so
  // that case falls back to the overlapping object.
  const objects = [
    [60, 0, 70, 10],
    [30, 0, 40, 10],
    [-5, 0, 5, 10],
  ].map((rect) => ({ rect: rect as Rect }))
  expect(getClosestObject([0, 0, 10, 10], objects, direction)).toEqual(expected)
})

test('strokes are smoothed, and cut where the eraser crosses them', () => {
  expect(smoothPath([0, 0, 8, 0])).toEqual([0, 0, 1.5, 0, 3, 0, 5, 0, 6.5, 0, 7.5, 0])
  const position = { pageIndex: 0, width: 1, paths: [[0, 0, 10, 0, 20, 0, 30, 0]] }
  // The eraser is 5 away from the removed points and 15 from those that stay, so 16 is not its
  // radius. Each remainder becomes a path of its own.
  expect(removeIntersectingPoints(15, 0, 16, position).paths).toEqual([
    [0, 0],
    [30, 0],
  ])
  expect(eraseInk(15, 50, 16, [{ position } as never])).toEqual([])
})

test('areas stay on the page and large enough to be met', () => {
  const page: Rect = [0, 0, 600, 800]
  expect(resizeArea([100, 100, 200, 200], [650, -10], 'br', page)).toEqual([100, 0, 600, 200])
  // The right edge would pass the left one at 100, so it stops 10 points beyond it.
  expect(resizeArea([100, 100, 200, 200], [50, 0], 'r', page)).toEqual([100, 100, 110, 200])
})

test('text boxes and drawings are never turned over, nor too small to be met', () => {
  const text = {
    text: 'a',
    position: { pageIndex: 0, rects: [[100, 100, 200, 124]] as Rect[], fontSize: 20 },
  }
  const shrunk = { ...text.position, rects: [[100, 112, 150, 124]], fontSize: 10 }
  expect(resizeTextBox(text, [100, 300, 20, 124], 'br', Math.floor)).toEqual(shrunk)
  const drawing = { pageIndex: 0, width: 2, paths: [[100, 100, 200, 150]] }
  // The drawing shrinks from 100 by 50 to 10 by 5, keeping its proportions and its upper left
  // corner at (100, 150).
  expect(resizeInk(drawing, [20, 400], 'br').paths).toEqual([[100, 145, 110, 150]])
})

test('turning stops at right angles', () => {
  expect([84, 82, 356, 3].map(snap)).toEqual([90, 82, 0, 0])
})
