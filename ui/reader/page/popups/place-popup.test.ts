/*
 * Checks where `placePopup` puts a popup for anchors in the middle, near each edge, larger than
 * the view and scrolled away. The expected numbers include the gap of 10 that each call passes.
 */
import { expect, test } from 'vitest'
import { placePopup } from './place-popup'

const popup = { width: 100, height: 40 }
const container = { width: 600, height: 400 }

// Anchors are left, top, right, bottom. In the first case the middle is 250, so a popup 100 wide
// starts at 200, and 120 + 10 gives y = 130.
test.each([
  ['below it', [200, 100, 300, 120], { side: 'bottom', x: 200, y: 130 }],
  ['above it near the lower edge', [200, 350, 300, 390], { side: 'top', x: 200, y: 300 }],
  ['at its right near the left edge', [0, 100, 60, 120], { side: 'right', x: 70, y: 90 }],
  ['at its left near the right edge', [560, 100, 600, 120], { side: 'left', x: 450, y: 90 }],
  ['inside when there is no room around it', [50, 5, 590, 395], { side: 'right', x: 490, y: 180 }],
  ['along its top when it would pass the upper edge', [0, 2, 60, 10], { side: 'right', x: 70, y: 2 }],
  ['along its foot when it would pass the lower edge', [0, 390, 60, 398], { side: 'right', x: 70, y: 358 }],
  ['inside what fills the view', [50, -900, 590, 450], { side: 'right', x: 490, y: 180 }],
  ['out of sight with what has been scrolled away', [200, -90, 300, -70], { side: 'bottom', x: 200, y: -60 }],
] as const)('a popup lies %s', (_name, [left, top, right, bottom], expected) => {
  expect(placePopup([left, top, right, bottom], popup, container, 10)).toEqual(expected)
})

// Neither side has room for 500, so x is limited to the range from 10 to 90. The second popup goes
// above, as 320 + 200 + 10 exceeds 400.
test('a wide popup stays whole, also beside an edge', () => {
  const wide = { width: 500, height: 200 }
  expect(placePopup([100, 100, 160, 120], wide, container, 10)).toEqual({ side: 'bottom', x: 10, y: 130 })
  expect(placePopup([450, 300, 590, 320], wide, container, 10)).toEqual({ side: 'top', x: 90, y: 90 })
})
