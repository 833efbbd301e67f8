/*
 * Checks when `splitThinking` takes a lone end mark as the end of thinking, and when as text.
 */
import { expect, test } from 'vitest'
import { splitThinking } from './thinking'

// The mark counts after a blank too if a line break follows it. Only the answer loses its leading
// white space.
test.each([
  ['Is it a whale?\n</think>\n\nIt is.', 'Is it a whale?\n', 'It is.'],
  ['Is it?</think>It is.', 'Is it?', 'It is.'],
  ['\n</think>\n\nIt is.', '', 'It is.'],
  ['Is it? </think>\nIt is.', 'Is it? ', 'It is.'],
])('in %j the start of the thinking is missing', (reply, thinking, answer) =>
  expect(splitThinking(reply)).toEqual({ thinking, answer }),
)

// In order: a quote, a blank within the line, an earlier start mark, an open code fence, and JSON,
// whose escaped `\n` is no line break.
test.each([
  'The tag `</think>` ends it.',
  'It writes </think> when it is done.',
  'Write <think>\nWhy?\n</think>\nfirst.',
  'Write this:\n```\n</think>\n```',
  '[{"index":0,"text":"Das Ende:\\n</think>\\nDann „</think>“."}]',
])('%j is an answer about the marks', (reply) =>
  expect(splitThinking(reply)).toEqual({ thinking: '', answer: reply }),
)
