/*
 * Checks where `splitText` cuts, how much neighbouring passages share and which lines they report.
 * The expected passages are trimmed, and blank text yields none.
 */
import { expect, test } from 'vitest'
import { splitText } from './chunks'

const texts = (text: string, size: number, overlap: number) =>
  Array.from(splitText(text, size, overlap), (chunk) => chunk.text)

test.each([
  ['a short text stays whole. Really.', 40, 10, ['a short text stays whole. Really.']],
  ['One one. Two two. Three', 16, 0, ['One one. Two two', '. Three']],
  ['aa bb cc dd', 6, 3, ['aa bb', 'bb cc', 'cc dd']],
  ['一二。三四。五六', 6, 3, ['一二。三四', '。三四。五六']],
  ['abcdef', 4, 1, ['abcd', 'def']],
  [' \n ', 4, 1, []],
])('%j in passages of %d characters that share %d', (text, size, overlap, expected) => {
  expect(texts(text, size, overlap)).toEqual(expected)
})

test('passages know their lines, and no character is parted', () => {
  expect(Array.from(splitText('a\nb\n\nc', 3, 0), ({ lines }) => lines)).toEqual([
    { from: 1, to: 2 },
    { from: 4, to: 4 },
  ])
  // Each emoji has a length of 2, so a second one would exceed 3. The passage stays shorter
  // instead of taking half of it.
  expect(texts('😀😀😀', 3, 0)).toEqual(['😀', '😀', '😀'])
})
