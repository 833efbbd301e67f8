/*
 * Checks in tables how presses and arrow keys change the selected pages, including the order of
 * the result, as the last page is where the next step starts.
 */
import { expect, test } from 'vitest'
import { selectionAfterPress, selectionAfterStep } from './thumbnail-selection'

const plain = { button: 0, shiftKey: false, ctrlKey: false, metaKey: false }

// With Shift, the range from 5 to 2 is built as 2, 3, 4, 5 and loses the 5 already chosen, which
// gives 5, 2, 3, 4.
test.each([
  ['a plain press', [1, 2], 5, {}, [5]],
  ['Shift, backwards', [5], 2, { shiftKey: true }, [5, 2, 3, 4]],
  ['Ctrl on another page', [1], 3, { ctrlKey: true }, [1, 3]],
  ['Ctrl on a chosen page', [1, 3], 1, { ctrlKey: true }, [3]],
  ['the second button on a chosen page', [1, 3], 1, { button: 2 }, undefined],
  ['the second button on another page', [1, 3], 2, { button: 2 }, [2]],
])('%s', (_name, selected, page, keys, expected) => {
  expect(selectionAfterPress(selected, page, { ...plain, ...keys })).toEqual(expected)
})

// There are ten pages, so index 9 is the last.
test.each([
  ['forth', [3], 1, false, [4]],
  ['back at the first page', [0], -1, false, [0]],
  ['forth at the last page', [9], 1, false, [9]],
  ['with nothing chosen', [], 1, false, [0]],
  ['further with Shift', [3], 1, true, [3, 4]],
  ['back over a range with Shift', [2, 3, 4], -1, true, [2, 3]],
  ['against the edge with Shift', [0], -1, true, [0]],
] as const)('an arrow key %s', (_name, selected, step, extending, expected) => {
  expect(selectionAfterStep([...selected], step, 10, extending).selected).toEqual(expected)
})
