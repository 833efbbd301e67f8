/*
 * Checks which removed pictures lose their files, and that copied pictures outlive their note. The
 * host is replaced by two mocks, so the tests look at calls and touch no files. The set and the
 * map of the tested module are shared by all tests and not emptied: '/note/copied.png' is still on
 * the clipboard in the last test, but is skipped there because its folder is not 'n'.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { NoteData, WorkspaceRecord } from '../common/types'

/**
 * Vitest moves `vi.mock` above the imports, so the mocks it uses must be hoisted as well.
 */
const deleteNoteImg = vi.hoisted(() => vi.fn(async () => {}))
const readFileUint8 = vi.hoisted(() => vi.fn())
vi.mock('../common/host', () => ({ host: { file: { deleteNoteImg, readFileUint8 } } }))

import {
  keepPicturesOnClipboard,
  picturesOfDeletedNotes,
  picturesOnClipboard,
  RemovedPictures,
} from './removed-pictures'

const noteWith = (absolutePath: string) =>
  ({
    content: { type: 'doc', content: [{ type: 'imageUpload', attrs: { absolutePath } }] },
  }) as never as NoteData

const notes = [noteWith('/note/undone.png')]
const stateOf = (workspaceId: string, noteData: NoteData[], areNotesOpen = true) => ({
  dataStore: { areNotesOpen, noteData },
  workspaceStore: { curWorkspace: { workspaceId } as WorkspaceRecord },
})

beforeEach(() => deleteNoteImg.mockClear())

test.each([
  ['only what no note shows and nobody can paste is deleted', stateOf('A', notes), [['/note/gone.png', 'A']]],
  ['all stay when another workspace is shown meanwhile', stateOf('B', []), []],
  ['all stay when the notes cannot be read any more', stateOf('A', [], false), []],
])('%s', async (_, later, deleted) => {
  const stores = stateOf('A', notes)
  const removed = new RemovedPictures(stores)
  picturesOnClipboard.add('/note/copied.png')
  for (const name of ['gone', 'undone', 'copied']) removed.add(`/note/${name}.png`)
  // Changes the same object that the instance holds, after its constructor has remembered
  // workspace 'A'.
  Object.assign(stores, later)
  await removed.deleteUnused()
  expect(deleteNoteImg.mock.calls).toEqual(deleted)
})

test('a picture that cannot be read keeps neither its note from being deleted nor the other pictures', async () => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  for (const name of ['unreadable', 'a']) picturesOnClipboard.add(`/note/n/${name}.png`)
  // A set keeps the order of insertion, so the rejection meets 'unreadable' and the bytes go to
  // 'a'.
  readFileUint8.mockRejectedValueOnce(new Error('EIO')).mockResolvedValueOnce(new Uint8Array())
  await keepPicturesOnClipboard('n')
  expect([...picturesOfDeletedNotes.keys()]).toEqual(['/note/n/a.png'])
})
