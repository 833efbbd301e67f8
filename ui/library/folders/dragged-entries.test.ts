// @vitest-environment jsdom
import type { DragEvent } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { LibraryFileRecord } from '../../common/types'
import { draggedEntries, startEntryDrag } from './dragged-entries'

const [one, two, three] = ['one', 'two', 'three'].map((fileId) => ({ fileId }) as LibraryFileRecord)
/**
 * Passed with every drag, including that of 'three', which is not ticked.
 */
const ticked = [one, two] as LibraryFileRecord[]

const start = (file = one) => {
  const event = { dataTransfer: { setData: vi.fn() }, stopPropagation: vi.fn() }
  startEntryDrag(event as unknown as DragEvent, file as LibraryFileRecord, ticked)
}
// Ends the drag that a test has left open, so the next one starts with nothing dragged.
afterEach(() => window.dispatchEvent(new Event('dragend')))

test('dragging a ticked document drags all ticked ones, dragging another one only that', () => {
  start(one)
  expect(draggedEntries()).toEqual(ticked)
  // Starts without an end in between, so the new drag has to replace the earlier entries.
  start(three)
  expect(draggedEntries()).toEqual([three])
})

test('the end of a drag is reported once, also when the dragged element was removed', () => {
  const onEnd = vi.fn()
  window.addEventListener('fileDragEnd', onEnd)
  start()
  // Either event may be the first sign that the drag is over. Both are sent, but `onEnd` may run
  // only once, and no entries may remain.
  window.dispatchEvent(new Event('pointermove'))
  window.dispatchEvent(new Event('dragend'))
  expect(onEnd).toHaveBeenCalledTimes(1)
  expect(draggedEntries()).toEqual([])
})
