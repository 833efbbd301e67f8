// @vitest-environment jsdom
// The host may die between any two writes of a move to or from the trash.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { type Answers, fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { WorkspaceSession } from '../session'
import { createLibraryStores, toTrashEntry } from '.'

type Stores = Awaited<ReturnType<typeof open>>

/**
 * The host calls that the tests below wrap to make them fail. A write under a name that is not
 * listed here would still go through.
 */
const WRITES = [
  'file.saveLibraryIndex',
  'file.updateData',
  'file.saveTrash',
  'workspace.saveFolderData',
] as const

const folder = { folderId: 'folder', name: '', pid: '', level: 0 } as FolderRecord

beforeEach(() => {
  localStorage.clear()
  // Writes fail on purpose in these tests, so the error output is silenced until `restoreAllMocks`
  // runs.
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

/**
 * Acts as one start of the window. Opening again over the same library is a restart: the stores in
 * memory are new, while the library keeps what was stored.
 */
async function open(answers: Answers) {
  const session = new WorkspaceSession({ next: () => Promise.resolve(), skip() {} })
  const stores = createLibraryStores(fakeHost(answers).host, session)
  await stores.dataStore.initData()
  return { ...stores, session }
}

/**
 * One document at the top level and one in the only folder, so the complete set of ids is `filed`,
 * `folder` and `loose`.
 */
function createLibrary() {
  const library = new FakeLibrary('A')
  library.shelf().folders = [folder]
  library.addFiles('A', { fileId: 'loose' }, { fileId: 'filed', folderId: 'folder' })
  return library
}

const trashDocument = ({ dataStore }: Stores) =>
  dataStore.deleteFile([toTrashEntry(dataStore.getFileData('loose') as LibraryFileRecord)])
const trashFolder = ({ workspaceStore }: Stores) => workspaceStore.softDeleteFolder(folder)
/**
 * Takes what is in the trash at the moment of the call. In the case `both ways at once` that is
 * just the folder, because the document is trashed after this call.
 */
const restoreAll = ({ dataStore }: Stores) => dataStore.revertFile(dataStore.trashData)
const nothing = async () => {}

/** The ids of all documents and folders, once for every list that holds them. */
function everything(library: FakeLibrary) {
  const { files, folders, trash } = library.shelf()
  // A folder entry counts with its own id and those of its documents, but not those of its
  // subfolders. Duplicates are kept, so a record in two lists fails the comparison just as a lost
  // one does.
  const trashed = trash.flatMap((entry) => [entry.id, ...(entry.files ?? []).map(({ fileId }) => fileId)])
  return [...files.map(({ fileId }) => fileId), ...folders.map(({ folderId }) => folderId), ...trashed].sort()
}

// Each case has a name, a preparation that runs on a working host, and the move whose writes are
// lost.
test.each<[string, (stores: Stores) => Promise<unknown>, (stores: Stores) => Promise<unknown>]>([
  ['a document into the trash', nothing, trashDocument],
  ['a folder into the trash', nothing, trashFolder],
  ['a document back', trashDocument, restoreAll],
  ['a folder back', trashFolder, restoreAll],
  ['both ways at once', trashFolder, (stores) => Promise.all([restoreAll(stores), trashDocument(stores)])],
  [
    'with another change of the list',
    nothing,
    (stores) =>
      Promise.all([trashDocument(stores), stores.dataStore.updateFileData({ readTime: 1 }, 'filed')]),
  ],
])(
  'whichever writes are lost, every record is in exactly one list afterwards: %s',
  async (_, prepare, move) => {
    // Each bit of `lost` says whether one of the first writes is lost.
    for (let lost = 0; lost < 2 ** 5; lost++) {
      // Every pattern needs a new library, since the round before has already moved records in its
      // own.
      const library = createLibrary()
      await prepare(await open(library.answers))
      let writeCount = 0
      const failing = WRITES.map((name) => [
        name,
        (list: never) => {
          // The counter is shared by all wrapped calls. With `lost` = 5, binary 101, the first and
          // third writes throw and the second is stored; a sixth write is above the highest bit
          // and goes through. Throwing before the real answer runs leaves the library as it was.
          if (lost & (1 << writeCount++)) throw new Error('The host is gone')
          return library.answers[name]?.(list)
        },
      ])
      // The failing answers are spread last, so they replace the working ones. A lost write may
      // reject the move, which is expected here.
      await move(await open({ ...library.answers, ...Object.fromEntries(failing) })).catch(() => {})
      await new Promise((resolve) => setTimeout(resolve)) // The other writes of a failed move end too.

      // A restart on a working host: the first load takes records that are in both lists out of
      // the trash, and `flush` stores that before the check.
      await (await open(library.answers)).session.flush()
      expect(everything(library), `lost writes: ${lost.toString(2)}`).toEqual(['filed', 'folder', 'loose'])
    }
  },
)

test('a document that another computer is moving into the trash is not restored', async () => {
  const library = createLibrary()
  const stores = await open(library.answers)
  const entry = toTrashEntry(stores.dataStore.getFileData('loose') as LibraryFileRecord)
  // The first load is over, so `loose` now being in both lists counts as a move in progress
  // elsewhere. Restoring it would undo that move.
  library.shelf().trash = [entry]
  await stores.session.reload()
  await stores.session.flush()
  expect(library.shelf().trash).toEqual([entry])
})

test('a document whose move was half stored at the start is in the trash when the other half follows', async () => {
  const library = createLibrary()
  const shelf = library.shelf()
  const [loose, filed] = shelf.files as [LibraryFileRecord, LibraryFileRecord]
  // `loose` is in both lists before the window opens, so the first load restores it and remembers
  // its entry for later reloads.
  shelf.trash = [toTrashEntry(loose)]
  const stores = await open(library.answers)
  await stores.session.flush()
  expect(everything(library)).toEqual(['filed', 'folder', 'loose'])
  // The second half of the move arrives. The document is now in neither list, but its file still
  // exists, so the reload puts the remembered entry back into the trash.
  shelf.files = [filed]
  await stores.session.reload()
  await stores.session.flush()
  expect(shelf).toMatchObject({ files: [filed], trash: [{ id: 'loose' }] })

  // Once deleted for good, the entry must not be brought back by another reload.
  await stores.dataStore.removeCompletelyFile(stores.dataStore.trashData)
  await stores.session.reload()
  await stores.session.flush()
  expect(shelf.trash).toEqual([])
})

test('a document that was half moved at the start, and is then deleted for good elsewhere, does not return', async () => {
  const library = createLibrary()
  const shelf = library.shelf()
  const [loose, filed] = shelf.files as [LibraryFileRecord, LibraryFileRecord]
  shelf.trash = [toTrashEntry(loose)]
  const stores = await open(library.answers)
  await stores.session.flush()
  shelf.files = [filed]
  // The missing file is the only difference from the test before: it shows that the document was
  // deleted, not moved, so the reload creates no entry.
  library.disk.delete('A/pdf/loose/loose.pdf')
  await stores.session.reload()
  await stores.session.flush()
  expect(shelf).toMatchObject({ files: [filed], trash: [] })
})

test('a document stays in the library when the half moved folder that held it is removed later', async () => {
  const library = createLibrary()
  const shelf = library.shelf()
  const [loose, filed] = shelf.files as [LibraryFileRecord, LibraryFileRecord]
  const entry = { id: 'folder', name: '', classify: 'folders', cTime: 0, workspaceId: 'A' } as const
  shelf.trash = [{ ...entry, originalData: folder, folders: [folder], files: [filed] }]
  const stores = await open(library.answers)
  await stores.session.flush()
  // The folder is gone and `filed` is at the top level, so the remembered entry no longer matches
  // the library. Its document is still listed, though, so nothing has to go to the trash.
  const files = [loose, { ...filed, folderId: '' }]
  Object.assign(shelf, { files, folders: [] })
  await stores.session.reload()
  await stores.session.flush()
  expect(shelf).toMatchObject({ files, folders: [], trash: [] })
})

test('what another computer puts into a folder is not lost while the folder moves to the trash', async () => {
  const library = createLibrary()
  const saveIndex = vi.fn(library.answers['file.saveLibraryIndex'])
  // Just the first write of the index fails; later ones reach the library.
  saveIndex.mockRejectedValueOnce(new Error('Disk full'))
  const stores = await open({ ...library.answers, 'file.saveLibraryIndex': saveIndex })
  await expect(trashFolder(stores)).rejects.toThrow('Disk full')
  // The trash entry was made before this document arrived and does not contain it. When the move
  // is applied to the reloaded lists, it must leave `new` alone instead of dropping everything in
  // the folder.
  library.addFiles('A', { fileId: 'new', folderId: 'folder' })
  await stores.session.reload()
  await stores.session.flush()
  expect(everything(library)).toEqual(['filed', 'folder', 'loose', 'new'])
})

test('what another computer puts into a folder stays when that folder is deleted for good', async () => {
  const library = createLibrary()
  const stores = await open(library.answers)
  await trashFolder(stores)
  library.addFiles('A', { fileId: 'new', folderId: 'folder' })
  await stores.dataStore.removeCompletelyFile(stores.dataStore.trashData)
  expect(everything(library)).toEqual(['loose', 'new'])
  // The file of `filed` is erased with its folder entry, while `new`, which named the same folder,
  // keeps its file.
  expect([...library.disk]).toEqual(['A/pdf/loose/loose.pdf', 'A/pdf/new/new.pdf'])
})

test('a move that failed is completed when its lists can be stored again', async () => {
  const library = createLibrary()
  const saveIndex = vi.fn(library.answers['file.saveLibraryIndex'])
  saveIndex.mockRejectedValueOnce(new Error('Disk full'))
  const stores = await open({ ...library.answers, 'file.saveLibraryIndex': saveIndex })
  await expect(trashDocument(stores)).rejects.toThrow('Disk full')
  // The rejected write carried both lists, so the stored library still has both documents until
  // `flush` repeats the move.
  expect(library.shelf().files).toHaveLength(2)
  await stores.session.flush()
  expect(library.shelf()).toMatchObject({ files: [{ fileId: 'filed' }], trash: [{ id: 'loose' }] })
})

// The last two values are the expected ids in the library and in the trash. A restored document
// goes in front, hence `loose` before `filed`.
test.each([
  ['deleted and restored', nothing, [trashDocument, restoreAll], ['loose', 'filed'], []],
  ['restored and deleted', trashDocument, [restoreAll, trashDocument], ['filed'], ['loose']],
])(
  'a document that is %s at once on a full disk is where it was put last',
  async (_, prepare, moves, ...places) => {
    const library = createLibrary()
    await prepare(await open(library.answers))
    let isFull = true
    const answers = { ...library.answers }
    for (const name of WRITES)
      Object.assign(answers, {
        [name]: (list: never) => {
          // `isFull` is read at each call, so the same window can store again once it is set to
          // false.
          if (isFull) throw new Error('Disk full')
          return library.answers[name]?.(list)
        },
      })
    const stores = await open(answers)
    // The moves start in order without waiting for each other, so the second must already see the
    // result of the first in memory. Either may reject while the disk is full.
    await Promise.allSettled(moves.map((move) => move(stores)))
    isFull = false
    await stores.session.flush()
    await stores.session.flush()
    const { files, trash } = library.shelf()
    expect([files.map(({ fileId }) => fileId), trash.map(({ id }) => id)]).toEqual(places)
  },
)

test('a restored document that another computer has deleted for good leaves the library again', async () => {
  const library = createLibrary()
  const stores = await open({
    ...library.answers,
    'file.saveLibraryIndex': (lists) => {
      library.answers['file.saveLibraryIndex']?.(lists)
      // The answer names documents that were deleted for good elsewhere. Trashing sends an index
      // without `loose` and gets an empty list; restoring sends one with it and gets `loose` back,
      // which makes the window remove it again.
      return lists.files?.some(({ fileId }) => fileId === 'loose') ? ['loose'] : []
    },
  })
  await trashDocument(stores)
  await restoreAll(stores)
  // The restore does not wait for that removal to be stored, so the check needs this flush.
  await stores.session.flush()
  expect(library.shelf()).toMatchObject({ files: [{ fileId: 'filed' }], trash: [] })
})
