// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { eventBus } from '../../common/events'
import type { FolderRecord, LibraryFileRecord, NoteData, WorkspaceRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { followLibraryPauses } from '../library-pauses'
import { WorkspaceSession } from '../session'
import { convertFilesToTree, createLibraryStores, type SyncSettings, toTrashEntry } from '.'

/**
 * Replaced before each test. Some tests call `open` again or build a second set of stores on the
 * same library.
 */
let library: FakeLibrary
let fake: ReturnType<typeof fakeHost>
let stores: ReturnType<typeof createLibraryStores>
let session: WorkspaceSession

/**
 * Starts a new session with new stores on the same fake host, as a restart of the window would.
 * The library keeps its content, so a test can change stored data or answers first and then load
 * them.
 */
const open = async () => {
  session = new WorkspaceSession()
  stores = createLibraryStores(fake.host, session)
  await stores.dataStore.initData()
}

// The local storage is emptied first, because new stores show the workspaces and folders that an
// earlier test left there.
beforeEach(async () => {
  localStorage.clear()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  library = new FakeLibrary('A', 'B')
  // No folder record exists for `f1`, so a2 also covers documents whose folder is unknown.
  library.addFiles('A', { fileId: 'a1' }, { fileId: 'a2', folderId: 'f1' }, { fileId: 'a3' })
  library.addFiles('B', { fileId: 'b1' })
  // The host looks up its answers in this object, so a test can replace one later to make a
  // request fail or take longer.
  fake = fakeHost(library.answers)
  await open()
})
afterEach(() => vi.restoreAllMocks())

const tag = (uuid: string) => ({ uuid, text: uuid, color: '#ffe2dd', cTime: 1 })
/**
 * Reads what the host has stored, while `shown` reads what the window lists. A test needs this one
 * to prove that a change was saved.
 */
const fileIds = (workspaceId: string) => library.shelf(workspaceId).files.map(({ fileId }) => fileId)
/**
 * The store creates a folder with an empty name, so the name takes a second request. The record
 * returned by the first one is older than the name, which is why the name is added to the copy.
 */
const addFolder = async (name: string, parentId?: string) => {
  const folder = (await stores.workspaceStore.addFolder(parentId)) as FolderRecord
  await stores.workspaceStore.updateFolderName(folder.folderId, name)
  return { ...folder, name }
}

test('documents are found by id, changed and stored', async () => {
  const { dataStore } = stores
  // An unknown id among the known ones must neither fail the call nor add a record. Only a1 and a3
  // get the mark, and a2 stays without the field.
  await dataStore.updateFileData({ isFavorate: true }, ['a1', 'a3', 'unknown'])
  expect(dataStore.getFileData('a1')?.isFavorate).toBe(true)
  expect(library.shelf('A').files.map(({ isFavorate }) => isFavorate)).toEqual([true, undefined, true])
})

test('removing another workspace does not affect the current one', async () => {
  const { workspaceStore } = stores
  const [leave, closeTabs] = [vi.fn(), vi.fn()]
  session.register({ leave })
  eventBus.on('need:change:tab', closeTabs)
  await workspaceStore.deleteWorkspace(workspaceStore.getWorkspaceFromId('B') as WorkspaceRecord)
  // The event bus is shared by all tests of the file, so a listener that stays would also hear the
  // events of later tests.
  eventBus.off('need:change:tab', closeTabs)
  expect([leave, closeTabs].map(({ mock }) => mock.calls)).toEqual([[], []])
  expect(workspaceStore.spaceList.map(({ workspaceId }) => workspaceId)).toEqual(['A'])
  expect([...library.shelves.keys()]).toEqual(['A'])
})

test('a folder moves to the trash with its content, and is restored with it', async () => {
  const { dataStore, workspaceStore } = stores
  const top = await addFolder('top')
  const child = await addFolder('child', top.folderId)
  // The document lies two levels down, in `child` inside `top`, so deleting `top` has to reach
  // through the subfolder.
  await dataStore.updateFileData({ folderId: child.folderId }, 'a1')
  await workspaceStore.softDeleteFolder(top)
  expect([fileIds('A'), library.shelf('A').folders]).toEqual([['a2', 'a3'], []])
  // The match includes the length of the list: one entry stands for the whole folder, with no
  // separate entries for `child` or a1.
  expect(library.shelf('A').trash).toMatchObject([{ id: top.folderId, classify: 'folders' }])

  await dataStore.revertFile(dataStore.trashData)
  expect(fileIds('A')).toEqual(['a1', 'a2', 'a3'])
  // New folders go to the front of the list, so `child` precedes `top`. It still has the id of
  // `top` as its `pid`, so the nesting survives the trash.
  expect(library.shelf('A').folders.map(({ name, pid }) => [name, pid])).toEqual([
    ['child', top.folderId],
    ['top', ''],
  ])
  expect(library.shelf('A').trash).toEqual([])
})

test('deleted documents close their tabs together; deleting for good erases them', async () => {
  const { dataStore } = stores
  const listener = vi.fn()
  eventBus.on('need:change:tab', listener)
  // The records are taken before the deletion, because the list no longer has them afterwards, and
  // the last steps need their paths.
  const [first, , third] = dataStore.originFileData
  if (!first || !third) throw new Error('Documents are missing')
  await dataStore.deleteFile([toTrashEntry(first), toTrashEntry(third)])
  eventBus.off('need:change:tab', listener)
  // Both tabs must arrive in one event. One event for each document would call the listener twice.
  expect(listener).toHaveBeenCalledExactlyOnceWith(['/sivu/pdf-reader/a1', '/sivu/pdf-reader/a3'])
  expect(dataStore.trashData.map(({ id }) => id)).toEqual(['a1', 'a3'])

  expect(await dataStore.removeCompletelyFile([toTrashEntry(first)])).toBe(true)
  expect(dataStore.trashData.map(({ id }) => id)).toEqual(['a3'])
  // Keys of the disk are the workspace id followed by the path, such as `A/pdf/a1/a1.pdf`. Only
  // the document removed for good loses its file, and a3 in the trash keeps its own.
  expect([library.disk.has(`A${first.path}`), library.disk.has(`A${third.path}`)]).toEqual([false, true])
})

const select = async (workspaceId: string) => {
  const workspace = stores.workspaceStore.getWorkspaceFromId(workspaceId)
  if (!workspace) throw new Error(`There is no workspace ${workspaceId}`)
  await stores.workspaceStore.selectCurrentWorkspace(workspace)
}
const shown = () => stores.dataStore.originFileData.map(({ fileId }) => fileId)
const record = (fileId: string) => stores.dataStore.getFileData(fileId) as LibraryFileRecord

test('a switch of the workspace replaces all lists at once', async () => {
  const { workspaceStore, tagStore } = stores
  // The tag is not awaited, so its save may still be under way when the switch begins. B must not
  // show it, and the last line finds it again in A.
  tagStore.addTag(tag('red'))
  await select('B')
  expect([workspaceStore.curWorkspace?.workspaceId, shown(), tagStore.tags.size]).toEqual(['B', ['b1'], 0])
  await select('A')
  expect([workspaceStore.curWorkspace?.workspaceId, shown().length, tagStore.tags.size]).toEqual(['A', 3, 1])
})

test('unsaved text of an editor is stored in its own workspace, also when the switch fails', async () => {
  const note = { noteId: 'n1', title: 'Plan', content: null } as unknown as NoteData
  // Plays an editor with unsaved text, which the session asks to save before the workspace
  // changes. If that happened after the change, the note would end up in B.
  session.register({ flush: () => stores.dataStore.updateNote(note) })
  await select('B')
  expect([library.shelf('A').notes.length, library.shelf('B').notes.length]).toEqual([1, 0])

  await select('A')
  const saveWorkspace = library.answers['workspace.saveWorkspace']
  // The host carries out the request for B and fails only afterwards, so it has saved the
  // workspace while the window sees an error.
  library.answers['workspace.saveWorkspace'] = (workspace) => {
    const answer = saveWorkspace?.(workspace)
    if (workspace.workspaceId === 'B') throw new Error('The answer got lost')
    return answer as never
  }
  await expect(select('B')).rejects.toThrow('lost')
  // After the failed switch the window still shows A, so this change must reach the a1 of A and
  // leave the documents of B as they were.
  await stores.dataStore.updateFileData({ name: 'mine' }, 'a1')
  expect([library.shelf('A').files[0]?.name, fileIds('B')]).toEqual(['mine', ['b1']])
})

test('with a damaged trash, documents are still listed and none is lost', async () => {
  // Set before `open`, because the lists are loaded there. The failure of one list must not take
  // the documents with it.
  library.answers['file.getTrash'] = () => Promise.reject(new Error('damaged'))
  await open()
  expect(shown()).toEqual(['a1', 'a2', 'a3'])
  // Without a loaded trash the document would leave one list and enter no other, so the deletion
  // is refused and a1 stays.
  await expect(stores.dataStore.deleteFile([toTrashEntry(record('a1'))])).rejects.toThrow('not loaded')
  fake.push('renderer-message', {
    type: 'download-file-done',
    data: { metadata: { ...record('a1'), fileId: 'new' }, folderId: '', workspaceId: 'A' },
  })
  // The pushed message gives no promise to wait for, so the check is repeated until the new
  // document is stored. It comes first, and a1 is still there after the refused deletion.
  await vi.waitFor(() => expect(fileIds('A')).toEqual(['new', 'a1', 'a2', 'a3']))
})

test('a damaged list of documents is never written over', async () => {
  library.answers['file.getData'] = () => Promise.reject(new Error('damaged'))
  await open()
  // The window has no list to add to here. Saving one with only `new` in it would replace the
  // three stored documents.
  await expect(stores.dataStore.setFileData({ fileId: 'new' } as LibraryFileRecord)).rejects.toThrow()
  expect(fileIds('A')).toEqual(['a1', 'a2', 'a3'])
})

test('deleting a folder for good keeps the documents that were restored from it', async () => {
  const { dataStore, workspaceStore } = stores
  const folder = await addFolder('papers')
  await dataStore.updateFileData({ folderId: folder.folderId }, ['a1', 'a2'])
  const file = record('a1')
  // a1 goes to the trash by itself before the folder does, so the folder takes only a2 with it.
  await dataStore.deleteFile([toTrashEntry(file)])
  await workspaceStore.softDeleteFolder(folder)
  await dataStore.revertFile([toTrashEntry(file)])
  // Its folder is in the trash by now, so the restored document moves to the top level instead of
  // pointing to a folder that is not listed.
  expect(record('a1').folderId).toBe('')
  // A document was dropped on the deleted folder while its row was still visible.
  await dataStore.updateFileData({ folderId: folder.folderId }, 'a3')

  // Only the folder's entry is left in the trash. Both a1 and a3 have had that folder's id, but
  // they are in the list of documents, so a2 alone is erased.
  await dataStore.removeCompletelyFile(dataStore.trashData)
  expect([fileIds('A').sort(), library.shelf('A').trash]).toEqual([['a1', 'a3'], []])
  expect(['a1', 'a2', 'a3'].map((id) => library.disk.has(`A/pdf/${id}/${id}.pdf`))).toEqual([
    true,
    false,
    true,
  ])
})

test('a document that is in the list is not erased with an old trash entry', async () => {
  const entry = toTrashEntry(record('a1'))
  // Puts a1 in both stored lists at once, and opening again makes the window load that state. The
  // list of documents decides: its file stays on the disk.
  library.shelf('A').trash = [entry]
  await open()
  await stores.dataStore.removeCompletelyFile([entry])
  expect(library.disk.has('A/pdf/a1/a1.pdf')).toBe(true)
})

test('changes that overlap are all stored', async () => {
  const { dataStore, workspaceStore } = stores
  // The elements are awaited in turn, so folder 1 is created before folder 2 and stands behind it
  // in the list.
  const [first, second] = [await addFolder('1'), await addFolder('2')]
  const note = (noteId: string) => ({ noteId, title: noteId, content: null }) as unknown as NoteData
  // No call waits for another, and several change the same list. Each has to build on the latest
  // list, or the last save would drop the changes of the others.
  await Promise.all([
    workspaceStore.updateFolderName(first.folderId, 'one'),
    workspaceStore.updateFolder({ ...second, icon: 'star', fileList: [], children: [] }),
    workspaceStore.addFolder(),
    dataStore.updateNote(note('n1')),
    dataStore.updateNote(note('n2')),
  ])
  expect(library.shelf('A').folders).toEqual([
    expect.objectContaining({ name: '' }),
    { ...second, icon: 'star' },
    { ...first, name: 'one' },
  ])
  expect(library.shelf('A').notes).toHaveLength(2)
})

test('a screen that saves its copy of the notes does not undo the changes of another editor', async () => {
  const { dataStore } = stores
  const note = (noteId: string, title: string) => ({ noteId, title, content: null }) as unknown as NoteData
  for (const noteId of ['n1', 'n2', 'n3']) await dataStore.updateNote(note(noteId, 'old'))
  // The screen has deleted n1, and its copy still holds n2 with the old title.
  const copy = dataStore.noteData.filter(({ noteId }) => noteId !== 'n1')
  // `changesBetween` ignores a note of the copy only if it is older than the listed one. With
  // equal times the old title of n2 would count as a change and win.
  await new Promise((resolve) => setTimeout(resolve, 2)) // so that the next note has a later time
  // Not awaited, so the copy is saved while this change is still on its way.
  const saving = dataStore.updateNote(note('n2', 'new'), 'editor')
  // The missing n1 counts as deleted, but the outdated n2 does not count as an edit. This leaves
  // n2 with its new title and n3 untouched.
  await dataStore.updateNoteData(copy, note('n1', ''))
  await saving
  expect(
    library
      .shelf('A')
      .notes.map(({ noteId, title }) => [noteId, title])
      .sort(),
  ).toEqual([
    ['n2', 'new'],
    ['n3', 'old'],
  ])
})

test('typing into the name of a workspace keeps every letter and every other field', async () => {
  const { workspaceStore } = stores
  const current = () => workspaceStore.curWorkspace as WorkspaceRecord
  // Each save spreads the workspace as it is shown at that moment, before the host has answered.
  // The third one thus has to find `describe: 'Mine'` from the second, or it would write the old
  // text back.
  const saves = [workspaceStore.createWorkspace({ ...current(), name: 'Ap' })]
  saves.push(workspaceStore.createWorkspace({ ...current(), describe: 'Mine' }))
  saves.push(workspaceStore.createWorkspace({ ...current(), name: 'App' }))
  // Checked before the saves are awaited: the window must show each change at once, or the next
  // letter would be added to an old name.
  expect(current()).toMatchObject({ name: 'App', describe: 'Mine' })
  await Promise.all(saves)
  expect(library.workspaces[0]).toMatchObject({ name: 'App', describe: 'Mine', isCurrent: true })
})

test('a new workspace becomes current only when it is selected', async () => {
  const { workspaceStore, dataStore } = stores
  // The record claims to be current, but creating it must not switch the window. The change below
  // therefore still goes to A, and C stays empty.
  const created = { workspaceId: 'C', name: 'C', path: '/home', icon: '', describe: '', isCurrent: true }
  expect(await workspaceStore.createWorkspace(created)).toMatchObject({ success: true })
  await dataStore.updateFileData({ name: 'mine' }, 'a1')
  expect([library.shelf('A').files[0]?.name, fileIds('C')]).toEqual(['mine', []])
  await select('C')
  expect(shown()).toEqual([])
})

test.each(['sync', 'import'])(
  'the result of a %s is shown, and changes made meanwhile are kept',
  async (kind) => {
    const { workspaceStore, tagStore, syncStore, dataStore } = stores
    // The host's share of both cases. The window renames a1 without waiting, then the library gets
    // a document, a tag and a folder directly, which the window can learn only by loading again.
    const merge = async () => {
      dataStore.updateFileData({ name: 'mine' }, 'a1')
      // Lets a turn of the event loop pass, so that the renaming is under way before the stored
      // lists change.
      await new Promise(setImmediate)
      library.addFiles('A', { fileId: 'fetched' })
      library.shelf('A').tags.push(tag('fetched'))
      library.shelf('A').folders.push({ folderId: 'fetched' } as FolderRecord)
      return { success: true }
    }
    // Plays the host's side of a sync: it asks for a pause, waits until the window reports it,
    // changes the library and then lets the window resume.
    library.answers['sync.start'] = async () => {
      const pause = { pauseId: 'p', workspaceId: 'A' }
      // Until the host asks for the pause, changes are stored as usual: a sync may take an hour.
      tagStore.addTag(tag('early'))
      await expect.poll(() => library.shelf('A').tags).toHaveLength(1)
      await new Promise<void>((resolve) => {
        // The answer is set before the message is pushed, because the window may reply at once.
        library.answers['library-paused'] = () => resolve()
        fake.push('renderer-message', { type: 'library:pause', data: pause })
      })
      // The sync drops the tag `early`, so the window must end with one tag, `fetched`. Two tags
      // would mean that it kept its own list instead of the stored one.
      library.shelf('A').tags = []
      await merge()
      fake.push('renderer-message', { type: 'library:resume', data: pause })
      return { success: true }
    }
    followLibraryPauses(fake.hostChannel, session, workspaceStore)
    library.answers['workspace.importWorkspace'] = merge
    if (kind === 'sync') await syncStore.syncSpace({} as SyncSettings, 'A')
    else await workspaceStore.importWorkspace(workspaceStore.curWorkspace as WorkspaceRecord)
    expect([shown().includes('fetched'), tagStore.tags.size, workspaceStore.allFolderList.length]).toEqual([
      ...[true, 1, 1],
    ])
    // Waits for the renaming to be saved. The stored list then has both `mine` from the window and
    // `fetched` from the host, so neither side has overwritten the other.
    await session.flush()
    expect(library.shelf('A').files.map(({ name }) => name)).toEqual(['mine', 'a2', 'a3', 'fetched'])
  },
)

test('changes by another computer are shown, and changes made meanwhile are kept', async () => {
  const { workspaceStore, dataStore } = stores
  followLibraryPauses(fake.hostChannel, session, workspaceStore)
  const { path } = workspaceStore.curWorkspace as WorkspaceRecord
  // Adding files to the library tells the window nothing. This message does, and it names the
  // workspace by its path.
  const change = () => fake.push('renderer-message', { type: 'library:change', data: { path } })
  library.addFiles('A', { fileId: 'theirs' })
  change()
  // Made while the window may still be loading the other computer's list, so the loaded list must
  // not replace the new name.
  dataStore.updateFileData({ name: 'mine' }, 'a1')
  await expect.poll(() => shown()).toContain('theirs')
  await session.flush()
  // A second round shows that the window still follows changes after it has saved one of its own.
  library.addFiles('A', { fileId: 'later' })
  change()
  await expect.poll(() => shown()).toContain('later')
  expect(library.shelf('A').files.map(({ name }) => name)).toEqual(['mine', 'a2', 'a3', 'theirs', 'later'])
})

test('a deleted tag is removed from all documents, and no other tag is', async () => {
  const { dataStore, tagStore } = stores
  tagStore.addTag(tag('red'))
  // The second id has no tag in the list. Deleting `red` must remove that id alone, and not every
  // id that the list does not know.
  await dataStore.updateFileData({ tags: ['red', 'of a lost list'] }, 'a1')
  tagStore.deleteTag(tag('red'))
  // `deleteTag` is not awaited, so the flush waits until both the documents and the tags are
  // saved.
  await session.flush()
  expect(library.shelf('A').files.map(({ tags }) => tags)).toEqual([['of a lost list'], undefined, undefined])
  expect(library.shelf('A').tags).toEqual([])
})

test('stored tags without ids get those of their texts, once', async () => {
  // The first tag has an empty id and the second has one, so only the first may get a new key.
  library.shelf('A').tags = [{ ...tag(''), text: 'red' }, tag('blue')]
  await open()
  await session.flush()
  expect([...stores.tagStore.tags.keys()]).toEqual(['bda9643ac6601722a28f238714274da4', 'blue'])
  const saved = fake.requests.filter(([name]) => name === 'file.saveTags')
  // The new id is saved once, and opening again adds no request. Documents refer to tags by id, so
  // it must not change from one start to the next.
  expect(saved).toHaveLength(1)
  await open()
  expect(fake.requests.filter(([name]) => name === 'file.saveTags')).toEqual(saved)
})

test('documents that the agent stores show up in their own workspace only', async () => {
  const store = (file: object) =>
    fake.push('renderer-message', { type: 'agent:file-stored', data: { file: { classify: 'md', ...file } } })
  store({ fileId: 'b9', workspaceId: 'B' })
  store({ fileId: 'a9', workspaceId: 'A' })
  // Names a known document and no workspace. The new name is merged into the record of a2, which
  // keeps its place and its path.
  store({ fileId: 'a2', name: 'written anew' })
  expect(shown()).toEqual(['a9', 'a1', 'a2', 'a3'])
  expect(record('a2')).toMatchObject({ name: 'written anew', path: '/pdf/a2/a2.pdf' })
  // The message reports documents that are already stored, so the window only shows them and sends
  // no list back.
  expect(fake.requests.some(([name]) => name === 'file.updateData')).toBe(false)
})

test('after a restart the sidebar shows the last workspaces and folders until the host answers', async () => {
  await addFolder('papers')
  // The copy in the local storage may be written after the folder is saved, so the test waits
  // until it has the name.
  await vi.waitFor(() => expect(localStorage.getItem('workspaceStore')).toContain('papers'))
  session = new WorkspaceSession()
  // `initData` is not called, so everything shown here comes from the local storage.
  const { workspaceStore } = createLibraryStores(fake.host, session)
  expect(workspaceStore.curWorkspace?.workspaceId).toBe('A')
  expect(workspaceStore.getFolderTree()).toMatchObject([{ name: 'papers', children: [] }])

  // Moves the date ahead by 86,500,000 ms, 100 seconds more than a day. A copy of that age is no
  // longer shown, and the list of workspaces starts empty.
  vi.setSystemTime(Date.now() + 86_500_000)
  expect(createLibraryStores(fake.host, new WorkspaceSession()).workspaceStore.spaceList).toEqual([])
  // Restoring the mocks does not bring the real date back, so it is done here.
  vi.useRealTimers()
})

test('the tree of folders has two levels with their documents; pickers get one', async () => {
  const { workspaceStore, dataStore } = stores
  const top = await addFolder('top')
  const child = await addFolder('child', top.folderId)
  // On the third level, this folder must appear neither under `child` nor, as the empty `others`
  // shows, at the top.
  await addFolder('deep', child.folderId)
  await dataStore.updateFileData({ folderId: child.folderId }, ['a1', 'a3'])
  const [root, ...others] = workspaceStore.getFolderTree()
  expect(others).toEqual([])
  expect(root?.children?.map(({ name, fileList }) => [name, fileList?.length])).toEqual([['child', 2]])
  // Only folders that directly hold documents appear, so `top` and `deep` are missing. The unknown
  // folder of a2 has an empty name and sorts before `child`.
  expect(convertFilesToTree(dataStore.originFileData, workspaceStore)).toMatchObject([
    { name: '', children: [{ id: 'a2' }] },
    { name: 'child', children: [{ id: 'a1' }, { id: 'a3' }] },
  ])
})

test("a sync is requested in the host's format, and a failed request returns false", async () => {
  const settings: SyncSettings = {
    url: 'https://dav',
    username: 'u',
    password: 'p',
    path: '/home/B.library',
    remotePath: '',
    strategy: 'both',
    conflictStrategy: 'local',
  }
  // The part that both requests share. The rest differs: the sync passes the empty `remotePath`
  // and the chosen conflict strategy on, while the connection test sends the library's path and
  // `remote`.
  const config = {
    type: 'webdav',
    strategy: 'both',
    localPath: '/home/B.library',
    credentials: { url: 'https://dav', username: 'u', password: 'p' },
  }
  library.answers['sync.start'] = () => ({ success: false, error: 'full' })
  // The host's refusal is handed on with its reason, whereas `connect` reduces a failure to
  // `false`.
  expect(await stores.syncStore.syncSpace(settings, 'B')).toEqual({ success: false, error: 'full' })
  expect(await stores.syncStore.connect(settings)).toBe(false)
  expect(fake.requests.slice(-2)).toEqual([
    [
      'sync.start',
      {
        ...config,
        id: expect.stringMatching(/^sync-\d+$/),
        remotePath: '',
        options: { conflictStrategy: 'local' },
      },
      'B',
    ],
    [
      'sync.connection',
      {
        ...config,
        id: 'test-connection',
        remotePath: '/home/B.library',
        options: { conflictStrategy: 'remote' },
      },
    ],
  ])
})
