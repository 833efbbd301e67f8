/*
 * Checks that emOf gets within 2 of the same size from a font with varied letter widths and one
 * with even widths.
 */
import { expect, test } from 'vitest'
import type { DrawnGlyph } from '../model'
import { emOf } from './fonts'

test.each([
  ['CMR10', { i: 25.4, l: 25.4, m: 76, t: 35.5 }],
  ['CMTT10', { i: 48, l: 48, m: 48, t: 48 }],
])('text of 91 pixels in %s has that size, whatever letters it has', (name, widths) => {
  const glyphs = Object.entries(widths).map(([text, width]) => ({ code: text.charCodeAt(0), width }))
  expect(Math.abs(emOf(name, glyphs as DrawnGlyph[]) - 91)).toBeLessThan(2)
})
