/*
 * Checks that a line break becomes a space, except after a hyphen between a letter and a small
 * letter, and next to Chinese or Japanese characters.
 */
import { expect, test } from 'vitest'
import { joinLines } from './writing'

test.each([
  ['words', ['a quick', 'brown fox'], 'a quick brown fox'],
  ['a word that goes on in the next line', ['text recog-', 'nition'], 'text recognition'],
  ['a dash, and a hyphen before a capital', ['from 3 -', 'see Jean-', 'Paul'], 'from 3 - see Jean- Paul'],
  [
    'Chinese and Japanese',
    ['文字识别，', '准确率超过', '95%', 'ひらがな'],
    '文字识别，准确率超过95%ひらがな',
  ],
])('joins %s', (_, lines, text) => {
  expect(joinLines(lines)).toBe(text)
})
