// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { eventBus } from '../../common/events'
import type { FolderRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { WorkspaceSession } from '../session'
import { createLibraryStores, toTrashEntry } from '.'

let library: FakeLibrary
let fake: ReturnType<typeof fakeHost>
let stores: ReturnType<typeof createLibraryStores>
let session: WorkspaceSession

const open = async () => {
  session = new WorkspaceSession()
  stores = createLibraryStores(fake.host, session)
  await stores.dataStore.initData()
}

beforeEach(async () => {
  localStorage.clear()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  library = new FakeLibrary('A', 'B')
  library.addFiles('A', { fileId: 'a1' }, { fileId: 'a2', folderId: 'f1' }, { fileId: 'a3' })
  library.addFiles('B', { fileId: 'b1' })
  fake = fakeHost(library.answers)
  await open()
})
afterEach(() => vi.restoreAllMocks())

const fileIds = (workspaceId: string) => library.shelf(workspaceId).files.map(({ fileId }) => fileId)
const addFolder = async (name: string, parentId?: string) => {
  const folder = (await stores.workspaceStore.addFolder(parentId)) as FolderRecord
  await stores.workspaceStore.updateFolderName(folder.folderId, name)
  return { ...folder, name }
}

test('documents are found by id, changed and stored', async () => {
  const { dataStore } = stores
  await dataStore.updateFileData({ isFavorate: true }, ['a1', 'a3', 'unknown'])
  expect(dataStore.getFileData('a1')?.isFavorate).toBe(true)
  expect(library.shelf('A').files.map(({ isFavorate }) => isFavorate)).toEqual([true, undefined, true])
})

test('a folder goes to the trash with all in it and comes back whole', async () => {
  const { dataStore, workspaceStore } = stores
  const top = await addFolder('top')
  const child = await addFolder('child', top.folderId)
  await dataStore.updateFileData({ folderId: child.folderId }, 'a1')
  await workspaceStore.softDeleteFolder(top)
  expect([fileIds('A'), library.shelf('A').folders]).toEqual([['a2', 'a3'], []])
  expect(library.shelf('A').trash).toMatchObject([{ id: top.folderId, classify: 'folders' }])

  await dataStore.revertFile(dataStore.trashData)
  expect(fileIds('A')).toEqual(['a1', 'a2', 'a3'])
  expect(library.shelf('A').folders.map(({ name, pid }) => [name, pid])).toEqual([
    ['child', top.folderId],
    ['top', ''],
  ])
  expect(library.shelf('A').trash).toEqual([])
})

test('deleted documents close their tabs together; deleting for good erases them', async () => {
  const { dataStore } = stores
  const heard = vi.fn()
  eventBus.on('need:change:tab', heard)
  const [first, , third] = dataStore.originFileData
  if (!first || !third) throw new Error('Documents are missing')
  await dataStore.deleteFile([toTrashEntry(first), toTrashEntry(third)])
  eventBus.off('need:change:tab', heard)
  expect(heard).toHaveBeenCalledExactlyOnceWith(['/sivu/pdf-reader/a1', '/sivu/pdf-reader/a3'])
  expect(dataStore.trashData.map(({ id }) => id)).toEqual(['a1', 'a3'])

  expect(await dataStore.removeCompletelyFile([toTrashEntry(first)])).toBe(true)
  expect(dataStore.trashData.map(({ id }) => id)).toEqual(['a3'])
  expect([library.disk.has(`A${first.path}`), library.disk.has(`A${third.path}`)]).toEqual([false, true])
})

test('a switch changes everything at once, and back', async () => {
  const { dataStore, workspaceStore, tagStore } = stores
  tagStore.addTag({ uuid: 'red', text: 'red', color: '#ffe2dd', cTime: 1 })
  const [, other] = workspaceStore.spaceList
  if (!other) throw new Error('Workspace B is missing')
  await workspaceStore.selectCurrentWorkspace(other)
  expect(workspaceStore.curWorkspace?.workspaceId).toBe('B')
  expect(dataStore.originFileData.map(({ fileId }) => fileId)).toEqual(['b1'])
  expect(tagStore.tags.size).toBe(0)
  expect(library.shelf('A').tags).toHaveLength(1)
})
