/*
 * Checks which part of a model's reply counts as JSON when prose, code fences or thinking surround
 * it, and that blank text gives null.
 */
import { expect, test } from 'vitest'
import { extractJSONFromText, extractObjectFromText } from './extract-json'

test.each([
  ['{"a":1}', { a: 1 }],
  ['[1]', [1]],
  ['Here:\n```JSON\n{"a":1}\n``` Done {}', { a: 1 }],
  ['Sure {"a":1} there', { a: 1 }],
  ['```\nnot json\n``` but {"a":1}', { a: 1 }],
  ['<think>{"a":0}</think>{"a":1}', { a: 1 }],
  ['Is it {a}?\n</think>\n{"a":1}', { a: 1 }],
  ['{"a":"It ends here.</think>"}', { a: 'It ends here.</think>' }],
  ['no', null],
  [' ', null],
])('the JSON in %j is found', (reply, value) => {
  expect(extractJSONFromText(reply)).toEqual(value)
})

test('an expected object is found, and not a list in it', () => {
  // Here `[1]` is parsed before the object around it, so the search must go on to the first
  // record.
  expect(extractObjectFromText('Sure: {"a":[1]}')).toEqual({ a: [1] })
  expect(extractObjectFromText('[1]')).toBeUndefined()
})
