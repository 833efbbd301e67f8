/*
 * Lays out lines glyph by glyph as they look on the page, and checks that they are read back in
 * logical order and that their main direction is recognised.
 */
import { expect, test } from 'vitest'
import { PLAIN_FONT } from '../content/fonts'
import type { Glyph } from '../model'
import { isRightToLeft, toCharacters } from './characters'

/** Returns the glyphs of a line as they lie on the page, from left to right. */
const glyphsOf = (line: string): Glyph[] =>
  [...line].flatMap((text, at) => {
    const [left, right] = [at * 5, at * 5 + 5]
    const box = { left, right, top: 0, bottom: 10, baseline: 8, size: 10 }
    // A blank yields no glyph but keeps its place, so its neighbours lie 5 points apart at size
    // 10: 0.5 em, above the 0.14 em that makes a blank.
    const isBlank = text === ' '
    const followsBlank = line[at - 1] === ' '
    return isBlank
      ? []
      : { ...box, text, font: PLAIN_FONT, color: '#000000', direction: 'upright', order: at, followsBlank }
  })

test.each([
  ['an entry of a table of contents', '5 . . . . . . . . . םימ', 'מים . . . . . . . . . 5', true],
  ['brackets', '(1987) םימ', 'מים (1987)', true],
  ['an English line with a Hebrew word', 'The word םימ means water.', 'The word מים means water.', false],
])('%s is read in its order', (_, line, expected, isFromRight) => {
  const glyphs = glyphsOf(line)
  expect(
    toCharacters(glyphs)
      .map(({ text }) => text)
      .join(''),
  ).toBe(expected)
  expect(isRightToLeft(glyphs)).toBe(isFromRight)
})
