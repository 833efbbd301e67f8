// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { placeCroppedPictures } from './cropped-pictures'

// The clip cuts 20% from the left and 100 - 80 = 20% from the right, so the fixed point is 100 *
// 20 / 40 = 50%. Nothing is cut from the top, which gives 0%.
test('what is left of a cropped picture grows into its place', () => {
  document.body.innerHTML =
    '<img alt="" style="width: 400pt; height: 100pt; clip-path: rect(0.00% 80.00% 50.00% 20.00%)">'
  placeCroppedPictures(document.body)
  const style = document.querySelector('img')?.style
  expect(style?.transformOrigin).toBe('50% 0%')
})
