/*
 * Checks that absolute text sizes become rem, so that 24px / 16 and 18pt / 12 both give 1.5rem,
 * while other lengths stay.
 */
import { expect, test } from 'vitest'
import { withRelativeTextSizes } from './text-sizes'

test.each([
  ['p{font-size:24px;margin:8px}', 'p{font-size:1.5rem;margin:8px}'],
  ['p { LINE-HEIGHT : 18PT }', 'p { LINE-HEIGHT : 1.5rem }'],
  ['font: bold 8px/.5em "Arial"', 'font: bold 0.5rem/.5em "Arial"'],
  ['@font-face { src: url(a-16px.woff) } h1 { --my-font-size: 16px; font-size: 2em }', undefined],
])('%s', (css, expected = css) => {
  expect(withRelativeTextSizes(css)).toBe(expected)
})
