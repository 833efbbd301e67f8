/*
 * Feeds readBitmapFont with hand-made fonts that hold just the entries it reads, and checks the
 * name of the TeX font it finds. fontOf turns a record of letters and boxes into such a font; the
 * tables of cases vary the glyph names, the drawing behind each box, the unit and the table of
 * characters.
 */
import { expect, test } from 'vitest'
import { readBitmapFont } from './bitmap-font'

/** The letters "k", "T" and "M", in thousandths of the font size. */
const BOXES = { k: '665 0 0 0 670 760', T: '682 0 0 0 700 729', M: '995 0 0 0 940 729' }

/** In pixels. */
const UPRIGHT = {
  d: '51 0 3 -1 48 63',
  e: '40 0 3 -1 37 41',
  f: '28 0 3 0 33 64',
  l: '25 0 2 0 23 63',
  t: '35 0 2 -1 30 56',
}
/**
 * The ink is off the middle by about 0.059, 0.075, 0.339, 0.077 and 0.1 of the width. The median,
 * 0.077, is above the limit of 0.045; for the upright letters it is 0.
 */
const SLANTED = {
  d: '51 0 6 -1 51 63',
  e: '40 0 5 -1 41 41',
  f: '28 0 3 0 44 64',
  l: '26 0 3 0 27 63',
  t: '35 0 8 -1 34 56',
}

const NO_TABLE = { toUnicode: { length: 0, get: () => undefined } }

test.each([
  ['bitmaps', 'q 670 0 0 760 0 0 cm BI', 'MSBM10'],
  ['outlines, whose sizes are alike by chance', '84 0 m 84 760 l', undefined],
])('reads a font of %s', (_, drawing, name) => {
  expect(readBitmapFont(fontOf(BOXES, 0.001, drawing), NO_TABLE)?.name).toBe(name)
})

test.each([
  ['upright', UPRIGHT, 'CMR10'],
  ['slanted', SLANTED, 'CMSL10'],
])('tells %s letters by the place of their ink', (_, boxes, name) => {
  expect(readBitmapFont(fontOf(boxes, 1), NO_TABLE)?.name).toBe(name)
})

// The code of "k" is 107, and 107 + 360 is "CZ" in base 36. The "\r" for "T" is accepted because
// "CC" is such a number too.
test.each([
  ['repeats the codes', [...'kTM'], { k: 'k', T: 'T' }, 'MSBM10'],
  ['takes numbers for the names of characters', ['CZ', 'CC', 'C5'], { T: '\r' }, 'MSBM10'],
  ['tells other characters', [...'kTM'], { k: 'к', T: 'T' }, undefined],
])('reads a font with a table that %s', (_, names, table: Record<string, string>, name) => {
  const toUnicode = { length: 256, get: (code: number) => table[String.fromCharCode(code)] }
  const properties = { hasIncludedToUnicodeMap: true, toUnicode }
  expect(readBitmapFont(fontOf(BOXES, 0.001, '', names), properties)?.name).toBe(name)
})

function fontOf(boxes: Record<string, string>, scale: number, drawing = '', names = Object.keys(boxes)) {
  const glyphs = new Map(
    Object.values(boxes).map((box, at) => {
      const bytes = new TextEncoder().encode(`${box} d1\n${drawing}`)
      return [names[at], { getBytes: () => bytes, reset: () => {} }]
    }),
  )
  // Each code stands before its name, since the codes aren't consecutive.
  const differences = Object.keys(boxes).flatMap((letter, at) => [letter.charCodeAt(0), { name: names[at] }])
  const entries: Record<string, unknown> = {
    Encoding: { getArray: () => differences },
    CharProcs: glyphs,
    FontMatrix: [scale, 0, 0, scale, 0, 0],
  }
  return { get: (key: string) => entries[key], getArray: (key: string) => entries[key] }
}
