/*
 * Tests which label a new annotation gets on a given page, given the document's labels and one
 * earlier annotation.
 */
import { expect, test } from 'vitest'
import { annotation } from '../../testing'
import { getNewPageLabel } from './page-labels'

/**
 * Index 3 has the label 2, so a 120 there is the user's own count, and index 6 gets 6 - 3 + 120 =
 * 123.
 */
const labels = ['i', 'ii', '1', '2', '3', '4', 'A-1', 'A-2']
const on = (pageIndex: number, pageLabel: string) =>
  annotation('a', { pageLabel, position: { pageIndex, rects: [] } })

test.each([
  ['the numbering begins anew', on(5, '4'), 6, 'A-1'],
  ['the user has counted otherwise', on(3, '120'), 6, '123'],
  ['the user has given a range', on(3, '120–121'), 4, '121'],
  ['the user has given no number', on(3, 'cover'), 4, '3'],
  ['the annotation lies behind', on(7, '120'), 4, '3'],
])('the label of a new annotation when %s', (_, earlier, pageIndex, expected) => {
  expect(getNewPageLabel(labels, [earlier], pageIndex)).toBe(expected)
})
