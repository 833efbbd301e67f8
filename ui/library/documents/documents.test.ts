// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { WorkspaceSession } from '../session'
import { createLibraryStores } from '../stores'
import { DocumentActions } from './document-actions'
import { coverAddress } from './document-cover'
import { type DocumentFilters, documentsIn, filterDocuments, noFilters } from './document-filters'

/**
 * Replaced before each test, so no record, request or store state passes from one test to the
 * next.
 */
let library: FakeLibrary
let fake: ReturnType<typeof fakeHost>
let stores: ReturnType<typeof createLibraryStores>
let actions: DocumentActions

beforeEach(async () => {
  library = new FakeLibrary('one')
  // Requests to the host are recorded in `fake.requests`, which the tests below read to see what
  // was saved, copied or opened.
  fake = fakeHost({ ...library.answers, copyToClipboard: () => undefined, openFolderDialog: () => true })
  stores = createLibraryStores(fake.host, new WorkspaceSession())
  actions = new DocumentActions(stores, fake.host)
})

/**
 * Puts the files on the shelf of the library and then has the store read them. Without `initData`,
 * `file` would not find them in the store.
 */
async function load(...files: Parameters<FakeLibrary['addFiles']>[1][]) {
  library.addFiles('one', ...files)
  await stores.dataStore.initData()
}
/**
 * Looks the record up anew on each call, so a second `toggleFavourite` gets the state that the
 * first one left.
 */
const file = (fileId: string) => stores.dataStore.getFileData(fileId) as LibraryFileRecord

test('a favourite stores the time when it was marked, which is removed with the mark', async () => {
  await load({ fileId: 'a' })
  const before = file('a')
  await actions.toggleFavourite(file('a'))
  expect(file('a')).toMatchObject({ isFavorate: true, favorateTime: expect.any(Number) })
  await actions.toggleFavourite(file('a'))
  // Compares what the library has saved, not the store's copy. A leftover `favorateTime` would
  // make the records differ.
  expect(library.shelf().files).toEqual([{ ...before, isFavorate: false }])
})

test('several documents go to the trash at once, also those without a name', async () => {
  await load({ fileId: 'a', name: '' }, { fileId: 'b', coverUrl: '/b.png' }, { fileId: 'c' })
  await actions.moveToTrash(file('a'), file('b'))
  // For arrays, `toMatchObject` also compares the length, so this proves that 'c' was not moved.
  expect(stores.dataStore.trashData).toMatchObject([
    { id: 'a', name: 'Untitled', workspaceId: 'one' },
    { id: 'b', name: 'b', icon: '/b.png' },
  ])
  // Two documents, but one saving of the index: they have to be passed to the store together.
  expect(fake.requests.filter(([name]) => name === 'file.saveLibraryIndex')).toHaveLength(1)
})

test('a document is found from outside by its link, and on the disk by its folder', async () => {
  await load({ fileId: 'a', path: '/pdf/other/a.pdf' })
  await actions.copyLink(file('a'))
  await actions.openFolder(file('a'))
  // The link carries the id twice, in the reader's address and as a parameter, and names the
  // workspace.
  expect(fake.requests).toContainEqual([
    'copyToClipboard',
    'sivu://#/sivu/pdf-reader/a?workspaceId=one&fileId=a',
  ])
  // The document's path is joined to the folder of its workspace; the '..' after it then leads
  // from the file to the folder that holds it.
  expect(fake.requests.at(-1)).toEqual([
    'openFolderDialog',
    ['/home/reader/one.library/pdf/other/a.pdf', '..'],
  ])
})

/**
 * The folder ids suit the tree in the folder test: 'f1' lies in 'f', and 'f2' in 'f1'. 'nameless'
 * has neither name, tags nor folder, so it exercises the fallbacks. The name of 'mac' is
 * decomposed by NFD and has a full-width digit, so it differs from the search typed in the table
 * below unless both are normalized.
 */
const documents = [
  { fileId: 'pdf', name: 'Report.pdf', classify: 'pdf', folderId: '', tags: ['x'] },
  { fileId: 'book', name: 'Book', classify: 'epub', folderId: 'f', tags: ['y', 'z'] },
  { fileId: 'below', name: 'Below', classify: 'pdf', folderId: 'f1' },
  { fileId: 'deep', name: 'Deep', classify: 'pdf', folderId: 'f2' },
  { fileId: 'nameless', classify: 'link' },
  { fileId: 'mac', name: 'ガラス 第２版'.normalize('NFD'), classify: 'epub', folderId: 'g' },
] as LibraryFileRecord[]
const idsOf = (files: LibraryFileRecord[]) => files.map(({ fileId }) => fileId)

// Tags are alternatives: 'x' finds 'pdf' and 'z' finds 'book'. Different filters must all match:
// 'e' together with the kind 'pdf' leaves Report.pdf, Below and Deep. The folder filter takes no
// subfolders, so 'f' leaves only 'book', and the empty id matches both an empty and an absent
// `folderId`.
test.each<[Partial<DocumentFilters>, string[]]>([
  [{}, ['pdf', 'book', 'below', 'deep', 'nameless', 'mac']],
  [{ search: 'ガラス 第2版' }, ['mac']],
  [{ search: 'PDF' }, ['pdf']],
  [{ kind: 'pdf', search: 'e' }, ['pdf', 'below', 'deep']],
  [{ tags: ['x', 'z'] }, ['pdf', 'book']],
  [{ folder: { folderId: 'f', name: '' } }, ['book']],
  [{ folder: { folderId: '', name: '' } }, ['pdf', 'nameless']],
])('the filters %j leave %j', (filters, expected) => {
  expect(idsOf(filterDocuments(documents, { ...noFilters, ...filters }))).toEqual(expected)
})

test('a folder shows its own documents and those of the folders right below it', () => {
  const folders = [
    { folderId: 'f', pid: '' },
    { folderId: 'f1', pid: 'f' },
    { folderId: 'f2', pid: 'f1' },
  ] as FolderRecord[]
  // 'below' is in 'f1', a direct child of 'f', and is included. 'deep' is in 'f2', one level
  // further down, and is not.
  expect(idsOf(documentsIn(documents, folders, 'f'))).toEqual(['book', 'below'])
  // `toBe` checks that without a folder the same array is returned, not a copy.
  expect(documentsIn(documents, folders)).toBe(documents)
})

// An empty address makes `CoverPicture` show its children instead of requesting a picture.
test('no cover is loaded from the web', async () => {
  await load({ fileId: 'film', classify: 'media', coverUrl: 'http://example.invalid/cover.png' })
  expect(coverAddress(file('film'), stores.workspaceStore)).toBe('')
})
