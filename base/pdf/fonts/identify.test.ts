/*
 * Checks which characters identifyTexFont gives to glyphs known only by code and size, and when it
 * finds no font. Without a font size, it has to fit one to the glyphs. Codes that keep their own
 * character are dropped before comparing, so the expected records list only changes.
 */
import { expect, test } from 'vitest'
import { identifyTexFont } from './identify'
import type { GlyphSize } from './known-fonts'

/** Measured in pixels, at 300 dpi and a font size of 10 points. */
const TEXT: Record<string, GlyphSize> = {
  a: [21, -1, 19],
  n: [23, 0, 18],
  t: [16, -1, 26],
  '\f': [23, 0, 29],
}
const MATH: Record<string, GlyphSize> = { x: [24, -1, 18], '\v': [27, -1, 18], '\f': [24, -8, 29] }
/**
 * Three glyphs are just enough for "2" to be read with the ordinary margin, though its code is a
 * printable character.
 */
const SIGNS: Record<string, GlyphSize> = { '\0': [32, 9, 11], '\u000f': [21, 3, 18], '2': [28, -2, 22] }
const UNKNOWN: Record<string, GlyphSize> = { a: [40, -12, 35], n: [12, 3, 40], '\f': [31, -9, 12] }

// An empty record means that a font matched but no code changed; undefined means that none
// matched.
test.each([
  ['ligatures of a text font', TEXT, { '\f': 'ﬁ' }],
  ['Greek letters of a font for formulas', MATH, { '\v': 'α', '\f': 'β' }],
  ['signs, also those at the code of a digit', SIGNS, { '\0': '−', '\u000f': '•', '2': '∈' }],
  ['nothing in a font that is not one of TeX', UNKNOWN, undefined],
  ['nothing in a digit of an unknown font that looks like a sign', { '9': [23, 0, 29] as const }, {}, 41.5],
])('recognises %s', (_, sizes, expected, fontSize?: number) => {
  const glyphs = new Map(Object.entries(sizes).map(([character, size]) => [character.charCodeAt(0), size]))
  const characters = identifyTexFont(glyphs, fontSize)?.characters
  const changed = [...(characters ?? [])].map(([code, character]) => [String.fromCharCode(code), character])
  expect(characters && Object.fromEntries(changed.filter(([code, character]) => code !== character))).toEqual(
    expected,
  )
})

// The title font has the heights of CMR10 and its widths times 0.918, so only the proportions tell
// them apart.
test('tells the narrow letters of a title from those without serifs', () => {
  const title: Record<string, GlyphSize> = {
    E: [90, 0, 98],
    d: [73, -1, 100],
    e: [58, -1, 64],
    h: [73, 0, 100],
    i: [35, 0, 95],
    r: [51, 0, 63],
    t: [51, -1, 88],
    w: [96, -1, 62],
  }
  const glyphs = new Map(Object.entries(title).map(([character, size]) => [character.charCodeAt(0), size]))
  expect(identifyTexFont(glyphs)?.name).toBe('CMR17')
})
