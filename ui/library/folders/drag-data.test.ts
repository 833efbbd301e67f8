/*
 * Checks how a document's id is written into a drag and read back from a drop. The writing test
 * fixes both stored forms exactly, and the table covers which form wins when they disagree or are
 * unusable.
 */
import { expect, test } from 'vitest'
import {
  getWorkspaceFileIdFromDataTransfer,
  SIVU_WORKSPACE_FILE_DRAG_MIME as mime,
  setWorkspaceFileDragData,
} from './drag-data'

test('a dragged document carries its id in both forms', () => {
  const written: Record<string, string> = {}
  // Records what is written by type, and has only the members that the function uses, hence the
  // cast.
  const data = { effectAllowed: '', setData: (type: string, text: string) => (written[type] = text) }
  setWorkspaceFileDragData(data as unknown as DataTransfer, 'one')
  expect(written).toEqual({ [mime]: '{"fileId":"one"}', 'text/plain': 'sivu-workspace-file:one' })
  expect(data.effectAllowed).toBe('copy')
})

// The text is consulted only if the document's own form cannot be parsed. A parsed one with a
// blank id gives null, even though the text names 'two'.
test.each([
  ['its own form first', { [mime]: '{"fileId":"one"}', 'text/plain': 'sivu-workspace-file:two' }, 'one'],
  [
    'blank, whatever the text says',
    { [mime]: '{"fileId":" "}', 'text/plain': 'sivu-workspace-file:two' },
    null,
  ],
  ['broken, then the text', { [mime]: '{"fileId', 'text/plain': 'sivu-workspace-file:two' }, 'two'],
  ['text with blanks', { 'text/plain': 'sivu-workspace-file: two ' }, 'two'],
  ['text without an id', { 'text/plain': 'sivu-workspace-file: ' }, null],
  ['any other text', { 'text/plain': 'two' }, null],
  ['nothing', {}, null],
])('the id in a drop: %s', (_, data: Record<string, string>, expected) => {
  // An absent type reads as '', as in a real `DataTransfer`.
  expect(getWorkspaceFileIdFromDataTransfer({ getData: (type) => data[type] ?? '' })).toBe(expected)
})
