/*
 * Checks that `rangeWithRow` adds a row to those near the view only if it exists and is not among
 * them.
 */
import { expect, test } from 'vitest'
import { rangeWithRow } from './kept-row'

test.each([
  ['far away', 40, [7, 8, 9, 10, 40]],
  ['in view', 9, [7, 8, 9, 10]],
  ['no longer in the list', 50, [7, 8, 9, 10]],
  ['not there', -1, [7, 8, 9, 10]],
])('a row that is %s', (_case, index, indexes) => {
  // Rows 8 and 9 with one more on either side give 7 to 10. Index 50 is just past the last of 50
  // rows.
  expect(rangeWithRow({ startIndex: 8, endIndex: 9, overscan: 1, count: 50 }, index)).toEqual(indexes)
})
