import { expect, test } from 'vitest'
import { countTokens, truncateTextToTokenLimit } from './tokens'

test.each([
  ['', 0],
  ['   ', 1],
  ['Hello, world!', 3],
  ['internationalization', 5],
  ['你好，world', 4],
  [`鲸${' '.repeat(30)}😀😀`, 5],
])('%j counts %i tokens', (text, count) => {
  expect(countTokens(text)).toBe(count)
})

test.each([
  ['one two three', 'one two three'],
  ['a.b😀c d e f g h i j', 'a.b😀c '],
])('%j is cut to %j for a context of 10 tokens', (text, cut) => {
  expect(truncateTextToTokenLimit(text, 10)).toBe(cut)
})
