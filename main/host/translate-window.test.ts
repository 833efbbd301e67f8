import { expect, test } from 'vitest'
import { positionTranslateWindow } from './translate-window'

const size = { width: 520, height: 600 }
const parent = { left: 2000, top: 100, width: 1500, height: 900 }
const workArea = { left: 1920, top: 30, width: 1920, height: 1050 }

test.each([
  ['at the point', 300, 200, { left: 2300, top: 300 }],
  ['left of a point near the right edge', 1400, 200, { left: 2870, top: 300 }],
  ['higher than a point near the bottom', 300, 850, { left: 2300, top: 480 }],
  ['inside the work area', -500, -500, { left: 1920, top: 30 }],
])('the window opens %s', (_, sourceX, sourceY, place) => {
  expect(positionTranslateWindow(size, parent, { sourceX, sourceY, workArea })).toEqual(place)
})
