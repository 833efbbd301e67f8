// @vitest-environment jsdom
import '../../dev/test-dom'
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { type Stores, StoresProvider } from '../../common/inject'
import { KitProvider } from '../../kit'
import type { DataStore } from '../../library'
import { navigateToReader } from '../../navigation'
import { DeletedText } from './deleted-text'
import type { OpenTextFile } from './open-text-file'

/**
 * Vitest moves vi.mock above the other statements, so a plain constant would not be set yet when
 * the factory reads it.
 */
const saveFileData = vi.hoisted(() => vi.fn())
vi.mock('../../common/host', async () => {
  // Loaded inside the factory, since that may run before the imports of this file are ready.
  const { fakeHost } = await import('../../dev/fake-host')
  return fakeHost({
    'file.saveTempFile': () => ({ path: '/temp/trip.md', fileName: 'trip.md' }),
    'file.pathExist': () => true,
    'file.saveNoteImg': (url, noteId) => ({
      url,
      absolutePath: url.replace('/library/note/trip', `/note/${noteId}`),
    }),
    'file.saveFileData': saveFileData,
  })
})
vi.mock('../../navigation', () => ({ navigateToReader: vi.fn() }))

test('a text that is saved as a new document keeps its pictures', async () => {
  const file = { fileId: 'trip', name: 'Trip', path: '/md/trip/trip.md', ext: '.md', classify: 'md' as const }
  const created = { ...file, fileId: 'new', path: '/md/new/new.md' }
  // The picture lies inside a quotation, so the test fails if only the top level of the document
  // is searched.
  const textWith = (absolutePath: string) => ({
    type: 'doc',
    content: [
      { type: 'titleHeading', content: [{ type: 'text', text: 'Trip' }] },
      { type: 'blockquote', content: [{ type: 'imageUpload', attrs: { absolutePath } }] },
    ],
  })
  // Like the real store, it hands over the new record through storeParts before it resolves. The
  // pictures are copied in that call.
  const createFile: DataStore['createFile'] = async (_source, _folderId, options) => {
    await options?.storeParts?.(created)
    return created
  }
  // No folder is found, as when it was deleted together with the file.
  const stores = {
    dataStore: { createFile },
    workspaceStore: { getFolder: () => undefined, curWorkspace: { path: '/library' } },
  }
  render(
    <KitProvider env="test">
      <StoresProvider value={stores as unknown as Stores}>
        <DeletedText file={file} text={{ document: textWith('/note/trip/map.png') } as OpenTextFile} />
      </StoresProvider>
    </KitProvider>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Save as New Document' }))
  // Opening the new document is the last step of saving, so the edited text must have been stored
  // by then.
  await vi.waitFor(() => expect(navigateToReader).toHaveBeenCalledWith(created))
  // The picture's path now has the id "new" in place of "trip". The last argument below is
  // undefined because the record names no workspace.
  const part = { fileName: 'content', contents: textWith('/note/new/map.png') }
  expect(saveFileData).toHaveBeenCalledWith(created.path, part, undefined)
})
