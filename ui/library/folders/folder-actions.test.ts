// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { setNavigate } from '../../common/navigate'
import type { FolderRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { tabsStore } from '../../navigation'
import { WorkspaceSession } from '../session'
import { createLibraryStores, type FolderListType } from '../stores'
import { FolderActions } from './folder-actions'

const open = vi.fn()

beforeEach(() => {
  open.mockClear()
  setNavigate(open, () => true)
})

/**
 * Deletes a folder while the page of `shownId` is open, and returns the folder that the window then opens. In `list`,
 * "child<parent" is a folder "child" inside "parent".
 */
async function moveToTrash(
  deletedId: string,
  list: string[],
  shownId: string,
  from: FolderListType = 'homeFolder',
) {
  const library = new FakeLibrary('one')
  // An entry without "<" gets an empty `pid` and so lies at the top level.
  library.shelf().folders = list.map((text) => {
    const [folderId = '', pid = ''] = text.split('<')
    return { folderId, pid, name: folderId, workspaceId: 'one' } as FolderRecord
  })
  const { workspaceStore } = createLibraryStores(fakeHost(library.answers).host, new WorkspaceSession())
  await workspaceStore.initData()
  workspaceStore.setSelectFolderType(from)
  // The action takes the part after the last slash of this key as the id of the shown folder.
  tabsStore.setLastActiveKey(`/sivu/home/${shownId}`)
  await new FolderActions(workspaceStore).moveToTrash(workspaceStore.getFolder(deletedId) as FolderRecord)
  // The page of folder "a" gives "/a", the home page gives an empty string, and no navigation at
  // all gives undefined.
  return open.mock.lastCall?.[0]?.replace('/sivu/home', '')
}

// In the last case nothing after "parent" survives, because its child is deleted with it, so the
// choice falls back to the last remaining folder, "a".
test.each([
  ['a subfolder: its parent', 'child', ['child<parent', 'parent', 'other'], '/parent'],
  ['the one after it', 'b', ['a', 'b', 'c'], '/c'],
  ['before it, if it was the last', 'c', ['a', 'b', 'c'], '/b'],
  ['never one that went along', 'parent', ['child<parent', 'parent'], ''],
  ['never one that went along, though it follows', 'parent', ['a', 'parent', 'child<parent'], '/a'],
])('the page that opens when the shown folder is deleted: %s', async (_, deletedId, list, expected) => {
  expect(await moveToTrash(deletedId, list, deletedId)).toBe(expected)
})

test('a page stays while its folder exists, closes with its parent folder, and returns home from the favourites', async () => {
  // This must come first: the mock is cleared only between tests, so a navigation by an earlier
  // call would still be its last one.
  expect(await moveToTrash('a', ['a', 'b'], 'b')).toBeUndefined()
  // The shown folder is not the deleted one but goes with it. The search for a neighbour starts at
  // the position of "parent" and finds "b".
  expect(await moveToTrash('parent', ['child<parent', 'parent', 'b'], 'child')).toBe('/b')
  expect(await moveToTrash('a', ['a', 'b'], 'a', 'favoriteFolder')).toBe('')
})
