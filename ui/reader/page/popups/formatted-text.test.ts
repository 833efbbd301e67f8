/*
 * Checks that `toRuns` drops ignorable characters, joins neighbours of the same look and writes
 * spaces for breaks.
 */
import { expect, test } from 'vitest'
import type { PageChar } from '../../../../base/pdf/types'
import { toRuns } from './formatted-text'

test('characters of a page become runs of one look', () => {
  const chars = [
    { c: '-', ignorable: true },
    { c: 'O' },
    { c: 'n', spaceAfter: true },
    { c: 'A', italic: true },
    { c: 'x', italic: true, lineBreakAfter: true },
    { c: 'L', url: 'https://example.org', lineBreakAfter: true },
  ] as PageChar[]
  // The hyphen is gone, and the line break after "x" has become a space. "L" gets none, since no
  // character follows it.
  expect(toRuns(chars)).toMatchObject([
    { text: 'On ' },
    { text: 'Ax ', italic: true },
    { text: 'L', url: 'https://example.org' },
  ])
})
