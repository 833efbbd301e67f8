/*
 * Checks where drawTextBox breaks lines, by reading the text operands back from the operators it
 * returns.
 */
import { expect, test } from 'vitest'
import { drawTextBox } from './text-box-look'

/** Every letter is half as wide as the font is high. */
const linesOf = (text: string, width: number) => {
  // Border and padding take 2 on each side, which the added 4 makes up for. A letter measures 500
  // * 2 / 1000 = 1, so the width is the number of letters that fit.
  const content = drawTextBox({
    text,
    width: width + 4,
    height: 100,
    fontSize: 2,
    alignment: 0,
    borderWidth: 1,
    background: null,
    color: [0, 0, 0],
    fontName: 'F',
    measure: (line) => line.length * 500,
    encode: (line) => line,
  })
  return Array.from(content.matchAll(/<(.*?)> Tj/g), ([, line]) => line)
}

test.each([
  ['words', 'one two\nsix', 5, ['one', 'two', 'six']],
  ['a word that is too long', 'a lengthy one', 5, ['a', 'lengt', 'hy', 'one']],
  ['a long row of signs in a narrow box', '_'.repeat(5000), 1, Array(5000).fill('_')],
  ['Chinese, without a sign at the start of a line', '好中文，好', 3, ['好', '中文，', '好']],
])('a text box divides %s into lines', (_, text, width, lines) => {
  expect(linesOf(text, width)).toEqual(lines)
})
