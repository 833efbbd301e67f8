/*
 * Checks the order in which splitDubbingSegments tries its separators, from blank lines down to
 * bare length.
 */
import { expect, test } from 'vitest'
import { splitDubbingSegments } from './segments'

/**
 * Longer than both length limits, so an uncut line shows that they don't apply once line breaks
 * have split the text.
 */
const long = 'x'.repeat(200)

// In the row of words, the 18th blank is at index 89, the last within the limit of 90.
test.each([
  ['blocks keep their lines', 'One\nstill one\r\n \r\nTwo', ['One\nstill one', 'Two']],
  ['lines are never cut', `${long}\n\tTwo`, [long, 'Two']],
  [
    'short sentences stay together with their blanks',
    'Is it? It is!  Good. 是吗？是。',
    ['Is it? It is! Good. 是吗？是。'],
  ],
  [
    'long sentences part',
    `${'a'.repeat(100)}! ${'b'.repeat(30)}? c`,
    [`${'a'.repeat(100)}!`, `${'b'.repeat(30)}? c`],
  ],
  [
    'else commas part',
    `${'a'.repeat(100)}, ${'b'.repeat(30)}。`,
    [`${'a'.repeat(100)},`, `${'b'.repeat(30)}。`],
  ],
  ['else the last blank', `${'word '.repeat(20)}end`, ['word '.repeat(18).trim(), 'word word end']],
  ['never half a character', `${'a'.repeat(89)}🙂b`, ['a'.repeat(89), '🙂b']],
  ['nothing gives nothing', ' \n\n ', []],
])('%s', (_, text, segments) => expect(splitDubbingSegments(text)).toEqual(segments))
