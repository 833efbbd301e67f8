/*
 * Checks that `signOf` goes by the drawn outline and keeps the character when the outline suits
 * it. Small builders produce flat lists of path steps, in which 0 moves, 1 draws a line, 3 bends
 * and 4 closes, and the table pairs them with characters and expected signs.
 */
import { expect, test } from 'vitest'
import { signOf } from './signs'

const bar = (bottom: number, top: number) => [0, 0.1, bottom, 1, 0.7, bottom, 1, 0.7, top, 1, 0.1, top, 4]
const polygon = (...points: number[][]) => [...points.flatMap((point, at) => [at ? 1 : 0, ...point]), 4]
/**
 * The centre is (0.4, 0.25), and each corner lies 0.03 from one axis, within the 0.09 allowed for
 * a width of 0.6.
 */
const plus = polygon(
  ...[
    [0.7, 0.22],
    [0.7, 0.28],
    [0.43, 0.28],
    [0.43, 0.55],
    [0.37, 0.55],
    [0.37, 0.28],
  ],
  ...[
    [0.1, 0.28],
    [0.1, 0.22],
    [0.37, 0.22],
    [0.37, -0.05],
    [0.43, -0.05],
    [0.43, 0.22],
  ],
)
const times = polygon(
  ...[
    [0.6, 0.04],
    [0.42, 0.25],
    [0.6, 0.46],
    [0.56, 0.5],
    [0.38, 0.29],
    [0.2, 0.5],
  ],
  ...[
    [0.16, 0.46],
    [0.34, 0.25],
    [0.16, 0.04],
    [0.2, 0],
    [0.38, 0.21],
    [0.56, 0],
  ],
)
/** Bends to `middle` and back, like "(", and much like "π" and "ε". */
const curved = (end: number, bottom: number, middle: number, top: number) => {
  // With `end` 0.3 and `middle` 0 both tips lie right of the centre at 0.15, which makes "(".
  const half = (end + middle) / 2
  return [0, end, top, 3, half, 0.5, middle, 0.25, 3, half, 0, end, bottom, 4]
}

test.each([
  ['\x02', 'a bar', bar(0.22, 0.28), '−'],
  ['¼', 'two bars', [...bar(0.1, 0.16), ...bar(0.3, 0.36)], '='],
  ['þ', 'an upright cross', plus, '+'],
  ['\x02', 'a slanted cross', times, '×'],
  ['ð', 'a bracket with its tips on the right', curved(0.3, -0.2, 0, 0.7), '('],
  ['Þ', 'a bracket with its tips on the left', curved(0, -0.2, 0.3, 0.7), ')'],
  ['\x02', 'another sign', curved(0, 0, 0.6, 0.45), '\ufffd'],
  ['\x02', 'a bar above other letters', bar(0.7, 0.76), '\ufffd'],
  ['\x03', 'nothing', [], '\x03'],
  ['3', 'a digit', curved(0, 0, 0.5, 0.7), '3'],
])('%j that is drawn as %s', (text, _, outline, expected) => {
  expect(signOf(text, Float32Array.from(outline))).toBe(expected)
})
