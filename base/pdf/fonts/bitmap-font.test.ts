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
const SLANTED = {
  d: '51 0 6 -1 51 63',
  e: '40 0 5 -1 41 41',
  f: '28 0 3 0 44 64',
  l: '26 0 3 0 27 63',
  t: '35 0 8 -1 34 56',
}

test.each([
  ['bitmaps', 'q 670 0 0 760 0 0 cm BI', 'MSBM10'],
  ['outlines, whose sizes are alike by chance', '84 0 m 84 760 l', undefined],
])('reads a font of %s', (_, drawing, name) => {
  expect(readBitmapFont(fontOf(BOXES, 0.001, drawing))?.name).toBe(name)
})

test.each([
  ['upright', UPRIGHT, 'CMR10'],
  ['slanted', SLANTED, 'CMSL10'],
])('tells %s letters by the place of their ink', (_, boxes, name) => {
  expect(readBitmapFont(fontOf(boxes, 1))?.name).toBe(name)
})

function fontOf(boxes: Record<string, string>, scale: number, drawing = '') {
  const glyphs = new Map(
    Object.entries(boxes).map(([letter, box]) => {
      const bytes = new TextEncoder().encode(`${box} d1\n${drawing}`)
      return [letter, { getBytes: () => bytes, reset: () => {} }]
    }),
  )
  const differences = [...glyphs.keys()].flatMap((letter) => [letter.charCodeAt(0), { name: letter }])
  const entries: Record<string, unknown> = {
    Encoding: { getArray: () => differences },
    CharProcs: glyphs,
    FontMatrix: [scale, 0, 0, scale, 0, 0],
  }
  return { get: (key: string) => entries[key], getArray: (key: string) => entries[key] }
}
