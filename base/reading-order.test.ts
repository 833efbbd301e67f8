/*
 * Passes boxes in reverse to `inReadingOrder` and expects the order in which each case lists them.
 */
import { expect, test } from 'vitest'
import { type Box, inReadingOrder } from './reading-order'

const box = (x: number, y: number, width: number, height = 20): Box => [
  { x, y },
  { x: x + width, y },
  { x: x + width, y: y + height },
  { x, y: y + height },
]

/** In the order in which they are read. */
test.each([
  ['lines, one of them in two pieces', [box(0, 0, 400), box(0, 25, 150), box(170, 22, 230), box(0, 50, 90)]],
  [
    'two columns under a title, with lines that reach into each other',
    [
      box(100, 0, 300),
      ...[60, 78, 96, 114].map((y) => box(0, y, 240)),
      ...[55, 73, 91, 109].map((y) => box(260, y, 240)),
      box(240, 160, 20),
    ],
  ],
  ['vertical lines', [box(60, 0, 20, 300), box(30, 0, 20, 300), box(0, 2, 20, 90)]],
  ['a table', [0, 30, 60, 90].flatMap((y) => [0, 120, 240].map((x) => box(x, y, 80)))],
])('reads %s', (_, boxes) => {
  expect(inReadingOrder(boxes.toReversed())).toEqual(boxes)
})
