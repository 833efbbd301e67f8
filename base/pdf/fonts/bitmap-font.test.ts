import { expect, test } from 'vitest'
import { readBitmapFont } from './bitmap-font'

/** The letters "k", "T" and "M", in thousandths of the font size. */
const BOXES = { k: '665 0 0 0 670 760', T: '682 0 0 0 700 729', M: '995 0 0 0 940 729' }

test.each([
  ['bitmaps', 'q 670 0 0 760 0 0 cm BI', 'MSBM10'],
  ['outlines, whose sizes are alike by chance', '84 0 m 84 760 l', undefined],
])('reads a font of %s', (_, drawing, name) => {
  const glyphs = new Map(
    Object.entries(BOXES).map(([letter, box]) => {
      const bytes = new TextEncoder().encode(`${box} d1\n${drawing}`)
      return [letter, { getBytes: () => bytes, reset: () => {} }]
    }),
  )
  const differences = [...glyphs.keys()].flatMap((letter) => [letter.charCodeAt(0), { name: letter }])
  const entries: Record<string, unknown> = {
    Encoding: { getArray: () => differences },
    CharProcs: glyphs,
    FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
  }
  const font = { get: (key: string) => entries[key], getArray: (key: string) => entries[key] }
  expect(readBitmapFont(font)?.name).toBe(name)
})
