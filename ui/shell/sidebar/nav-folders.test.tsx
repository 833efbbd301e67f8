// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { StoresProvider } from '../../common/inject'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import '../../dev/test-dom'
import type { Stores } from '../../common/inject'
import { KitProvider } from '../../kit'
import { WorkspaceSession } from '../../library/session'
import { createLibraryStores } from '../../library/stores'
import { NavFolders } from './nav-folders'

/**
 * Holds what the host has stored. The tests read the results of a drop from here and not from the
 * screen.
 */
let library: FakeLibrary

beforeEach(async () => {
  library = new FakeLibrary('one')
  const folder = (folderId: string, pid = '') => ({
    folderId,
    pid,
    name: folderId,
    level: 0,
    worspacePath: '',
    workspaceId: 'one',
    cTime: 0,
  })
  // Waves is listed before its parent Optics, so the tree cannot rely on parents coming first. The
  // start is Optics with Waves, Novels with Lens, and Loose outside of folders.
  library.shelf().folders = [folder('Waves', 'Optics'), folder('Optics'), folder('Novels')]
  library.addFiles('one', { fileId: 'Lens', folderId: 'Novels' }, { fileId: 'Loose' })
  const stores = createLibraryStores(fakeHost(library.answers).host, new WorkspaceSession())
  // The data is loaded before rendering, so the rows are there for the first queries below.
  await stores.dataStore.initData()
  render(
    <KitProvider env="test">
      <StoresProvider value={stores as Stores}>
        <MemoryRouter>
          <NavFolders />
        </MemoryRouter>
      </StoresProvider>
    </KitProvider>,
  )
  // Unfolds both folders, since Waves and Lens have no rows to drag or drop on while their folders
  // are closed.
  for (const name of ['Optics', 'Novels']) {
    act(() => row(name).focus())
    fireEvent.keyDown(row(name), { key: 'ArrowRight' })
  }
})
afterEach(cleanup)

const row = (name: string) => screen.getByRole('treeitem', { name })
/**
 * Belongs to no folder row, so a drop here bubbles up to the surrounding drop target and means the
 * top level.
 */
const group = () => screen.getByRole('region', { name: 'Folder' })

/** The folder of each folder and document, as the host has stored it. */
const places = () => {
  const { folders, files } = library.shelf()
  return Object.fromEntries([
    ...folders.map(({ folderId, pid }) => [folderId, pid]),
    ...files.map(({ fileId, folderId }) => [fileId, folderId ?? '']),
  ])
}
/**
 * Must match the entries made in beforeEach. An empty string stands for the top level.
 */
const before = { Waves: 'Optics', Optics: '', Novels: '', Lens: 'Novels', Loose: '' }

function drag(name: string, target: HTMLElement) {
  const written = new Map<string, string>()
  // Carries the data from dragStart to drop, as the browser would. The types are computed at each
  // reading, so dragOver sees what dragStart has written.
  const dataTransfer = {
    files: [],
    setData: (type: string, text: string) => written.set(type, text),
    getData: (type: string) => written.get(type) ?? '',
    get types() {
      return [...written.keys()]
    },
  }
  fireEvent.dragStart(row(name), { dataTransfer })
  // A target accepts a drag by calling preventDefault, and fireEvent returns false in that case,
  // hence the negation.
  const isAccepted = !fireEvent.dragOver(target, { dataTransfer })
  // Fired even after a refusal, which a browser would not do, so the tests also prove that a
  // refused drop changes nothing.
  fireEvent.drop(target, { dataTransfer })
  fireEvent.dragEnd(row(name), { dataTransfer })
  return isAccepted
}

test.each([
  ['a document', 'Loose', 'Optics', { Loose: 'Optics' }],
  ['a document beside another one', 'Loose', 'Lens', { Loose: 'Novels' }],
  ['a document out of its folder', 'Lens', undefined, { Lens: '' }],
  ['a folder', 'Novels', 'Optics', { Novels: 'Optics' }],
  ['a folder out of another one', 'Waves', undefined, { Waves: '' }],
])('%s comes where it is dropped', async (_, dragged, target, moved) => {
  expect(drag(dragged, target ? row(target) : group())).toBe(true)
  // The move reaches the library asynchronously. Comparing all places also shows that nothing else
  // has moved.
  await waitFor(() => expect(places()).toEqual({ ...before, ...moved }))
})

test('there is no third level of folders, and nothing is dropped where it is', async () => {
  // Waves already lies in Optics, so it cannot take a folder.
  expect(drag('Novels', row('Waves'))).toBe(false)
  // Lens is in Novels already.
  expect(drag('Lens', row('Novels'))).toBe(false)
  // Optics has a subfolder of its own. The target accepts the drag, and the refusal comes as a
  // message after the drop.
  expect(drag('Optics', row('Novels'))).toBe(true)
  await screen.findByText(/Only one level of subfolders/)
  expect(places()).toEqual(before)
})

test('a double click changes the name of a folder, but only opens a document', () => {
  fireEvent.doubleClick(screen.getByText('Loose'))
  expect(screen.queryByRole('textbox')).toBeNull()
  fireEvent.doubleClick(screen.getByText('Optics'))
  expect(screen.getByRole('textbox', { name: 'Rename' })).toBeTruthy()
})
