/*
 * Checks the text that `toText` makes of annotations: trimmed, quoted, and with the thread on new
 * lines once it has several.
 */
import { expect, test } from 'vitest'
import { toText } from './data-transfer'
import { annotation } from './testing'

const comments = [{ text: 'Why? ' }, { text: 'Because.' }]

test.each([
  ['a quotation with its comment', { text: ' abc ', comment: 'x' }, '“abc” x'],
  ['a quotation with its thread', { text: 'abc', comments }, '“abc”\nWhy?\nBecause.'],
  ['a note', { comments: comments.slice(0, 1) }, 'Why?'],
])('%s is copied as text', (_, fields, text) => {
  // The empty annotation must add nothing, not even a blank line.
  expect(toText([annotation('A', fields), annotation('empty')])).toBe(text)
})
