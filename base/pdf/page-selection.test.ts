/*
 * Parses valid, reversed, out-of-range, full-width and malformed selections.
 */
import { expect, test } from 'vitest'
import { parsePageSelection } from './page-selection'

// "3--9" would run from 3 to 10 - 9 + 1 = 2, so it selects nothing.
test.each([
  ['2, 4-6,8--1', [2, 4, 5, 6, 8, 9, 10]],
  ['7--2', [7, 8, 9]],
  ['6-4,5', [4, 5, 6]],
  ['0,11,3x', [3]],
  ['9-999999999999', [9, 10]],
  ['1、３，５ー６、８～９', [1, 3, 5, 6, 8, 9]],
  ['3--9, 4-, -3, 1-2-3, 2 -- 2,', []],
])('"%s" of ten pages', (text, pages) => expect(parsePageSelection(text, 10)).toEqual(pages))
