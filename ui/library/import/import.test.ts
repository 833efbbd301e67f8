// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { setNavigate } from '../../common/navigate'
import type { ImportableEntry, LibraryFileRecord, WorkspaceRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { WorkspaceSession } from '../session'
import { createLibraryStores } from '../stores'
import { validateBase64 } from './covers/base64'
import { normalizeLink } from './link-import'

// Pages can only be drawn in a real browser.
vi.mock('./covers/markdown-cover', () => ({ getMdCover: async (text: string) => `picture of ${text}` }))

let library: FakeLibrary
let fake: ReturnType<typeof fakeHost>
let session: WorkspaceSession
let stores: ReturnType<typeof createLibraryStores>
const navigate = vi.fn()

beforeEach(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  navigate.mockReset()
  setNavigate(navigate)
  library = new FakeLibrary('A', 'B')
  // The slot is the name of a global variable that holds the dropped file. Files of equal name get
  // equal paths, which the test of repeated drops relies on.
  library.answers['get-file-path'] = (slot) =>
    `/drop/${(globalThis as unknown as Record<string, File>)[slot]?.name}`
  // Tests replace single answers in this same object later on, and the fake host uses the
  // replacement for the requests that follow.
  fake = fakeHost(library.answers)
  session = new WorkspaceSession()
  stores = createLibraryStores(fake.host, session)
  await stores.dataStore.initData()
})

/**
 * Reads the list that was written to the host, not the state of the stores. Names come without
 * their ending: "0.pdf" is listed as "0".
 */
const names = (workspaceId = 'A') => library.shelf(workspaceId).files.map(({ name }) => name)
const asked = (name: string) => fake.requests.filter(([one]) => one === name)
/**
 * The type is empty unless given, so that the ending alone decides whether the file is supported.
 */
const file = (name: string, type = '') => new File([], name, { type })
const files = (count: number) => Array.from({ length: count }, (_, index) => file(`${index}.pdf`))

/** Makes the host's copies wait until `release` is called. */
function holdImports() {
  // Keeps the answer that was set before, so that a released copy still ends as it would have
  // without the hold.
  const saveFile = library.answers['file.saveFile']
  const waiting: (() => void)[] = []
  library.answers['file.saveFile'] = async (...args) => {
    await new Promise<void>((resolve) => waiting.push(resolve))
    return saveFile?.(...args) ?? { metadata: null }
  }
  return {
    started: () => asked('file.saveFile').length,
    // The default count is taken at the moment of the call. Copies that start afterwards wait for
    // another release: of 20 files the first call frees 16, and the last four need a second one.
    release: (count = waiting.length) => {
      for (const go of waiting.splice(0, count)) go()
    },
  }
}

test('many dropped files are shown at once and listed with one write; none is opened', async () => {
  const dropping = stores.dataStore.dropFile(files(30), 'folder')
  // Nothing is awaited before this check, so the jobs must be in the queue before the first path
  // is looked up.
  expect(stores.dataStore.importQueue.jobs.map(({ state }) => state)).toEqual(Array(30).fill('waiting'))
  await dropping
  expect(names()).toHaveLength(30)
  // Finished records are collected for a delayed write. When the import ends before that delay is
  // over, the write is cancelled and the final listing takes all 30 at once.
  expect(asked('file.updateData')).toHaveLength(1)
  expect(library.shelf('A').files[0]).toMatchObject({
    folderId: 'folder',
    workspaceId: 'A',
    byteSize: '0.95',
  })
  expect(stores.dataStore.importQueue.isRunning).toBe(false)
  expect(navigate).not.toHaveBeenCalled()
})

test('finished documents are listed while others are still being copied', async () => {
  const host = holdImports()
  const dropping = stores.dataStore.dropFile(files(2))
  // Both copies must have started, so that releasing one leaves the other one running.
  await vi.waitFor(() => expect(host.started()).toBe(2))
  host.release(1)
  // The second copy is still held here, so this entry can only come from the delayed write, not
  // from the listing at the end.
  await vi.waitFor(() => expect(names()).toEqual(['0']))
  host.release()
  await dropping
  expect(names()).toEqual(['1', '0'])
})

test('files are listed in their order, whichever is copied first', async () => {
  const saveFile = library.answers['file.saveFile']
  library.answers['file.saveFile'] = async (path, ...rest) => {
    // The first file finishes last, but within the delay of the listing. If the other two were
    // written earlier, "0" would be put in front of them and the order below would differ.
    if (path.includes('0.pdf')) await new Promise((resolve) => setTimeout(resolve, 20))
    return saveFile?.(path, ...rest) as never
  }
  await stores.dataStore.dropFile(files(3))
  expect(names()).toEqual(['2', '1', '0'])
})

test('a single file opens in its reader', async () => {
  await stores.dataStore.dropFile([file('Report.PDF')])
  const { fileId } = library.shelf('A').files[0] as LibraryFileRecord
  // The capital ending still leads to the PDF reader, and the title is the name without it.
  expect(navigate).toHaveBeenCalledExactlyOnceWith(`/sivu/pdf-reader/${fileId}`, {
    state: { target: 'pdf-reader', title: 'Report', fileId, classify: 'pdf' },
  })
})

test('the window asks before it closes only while files wait for their import', async () => {
  const host = holdImports()
  const dropping = stores.dataStore.dropFile(files(20))
  // Sixteen is the limit of concurrent imports; the other four files wait in the window until a
  // place is free.
  await vi.waitFor(() => expect(host.started()).toBe(16))
  expect(session.isInDanger).toBe(true)
  host.release()
  await vi.waitFor(() => expect(host.started()).toBe(20))
  host.release()
  await dropping
  expect(session.isInDanger).toBe(false)
})

test('a cancelled import keeps the finished documents and drops the others', async () => {
  const { importQueue, dropFile } = stores.dataStore
  const host = holdImports()
  const dropping = dropFile(files(20))
  await vi.waitFor(() => expect(host.started()).toBe(16))
  // The host reports progress by document id, which is the id of the job.
  fake.push('renderer-message', {
    type: 'file-import-progress',
    data: { fileId: importQueue.jobs[0]?.id, progress: 40 },
  })
  expect(importQueue.jobs[0]?.progress).toBe(40)
  host.release(1)
  // The end of the first job frees a place, which the 17th file takes. So 16 copies are running
  // when everything is cancelled.
  await vi.waitFor(() => expect(importQueue.jobs[0]?.state).toBe('done'))
  importQueue.cancelAll()
  // The held copies finish although they were cancelled. Without this release the import would
  // wait for them forever, and the erasing of late copies would not be tested.
  host.release()
  await dropping
  expect(names()).toEqual(['0'])
  expect(library.disk.size).toBe(1) // copies that were finished nevertheless are deleted
  expect(asked('file.cancelImport').length).toBeGreaterThanOrEqual(15)
  // The first sixteen and the one that took the free place. The last three were cancelled while
  // waiting, and a job that has ended does not start its work.
  expect(host.started()).toBe(17)
})

test('a file that fails says why, and the others are imported', async () => {
  const saveFile = library.answers['file.saveFile']
  library.answers['file.saveFile'] = (path, ...rest) => {
    if (path.includes('1.pdf')) throw new Error('No space left')
    return saveFile?.(path, ...rest) as never
  }
  // The error is thrown only after the whole import has ended, so the other two documents are
  // already listed at this point.
  await expect(stores.dataStore.dropFile(files(3))).rejects.toThrow('No space left')
  expect(names().sort()).toEqual(['0', '2'])
  expect(stores.dataStore.importQueue.jobs.map(({ error }) => error?.message)).toEqual([
    ...[undefined, 'No space left', undefined],
  ])
})

test('nothing is copied into a library whose list cannot be read', async () => {
  library.answers['file.getData'] = () => Promise.reject(new Error('damaged'))
  // The stores made before each test have already loaded their list, so new ones are needed to
  // meet the failing answer.
  stores = createLibraryStores(fake.host, new WorkspaceSession())
  await stores.dataStore.initData()
  await expect(stores.dataStore.dropFile(files(2))).rejects.toThrow('damaged')
  // The error has to come before the first copy, or files would be left on the disk without an
  // entry in the list.
  expect(asked('file.saveFile')).toEqual([])
})

test('a file that is dropped again during its import is imported once', async () => {
  const host = holdImports()
  const drops = [stores.dataStore.dropFile([file('a.pdf')])]
  // Once the copy has started, the path is known to be pending. Dropping the file earlier could
  // miss that.
  await vi.waitFor(() => expect(host.started()).toBe(1))
  // This resolves while the first import is still held: the repeated file loses its job and leaves
  // nothing to wait for.
  expect(await stores.dataStore.dropFile([file('a.pdf')])).toEqual([])
  host.release()
  await Promise.all(drops)
  expect(names()).toEqual(['a'])
  // The held answer would make the next copy wait for a release. The path is no longer pending, so
  // the same file is imported a second time.
  library.answers['file.saveFile'] = new FakeLibrary().answers['file.saveFile']
  await stores.dataStore.dropFile([file('a.pdf')])
  expect(names()).toEqual(['a', 'a'])
})

test('archives are replaced by their files, and a broken one does not stop the others', async () => {
  const entry = (name: string): ImportableEntry => ({ name, extension: 'pdf', path: `/unpacked/${name}` })
  library.answers['file.unZipFolder'] = (path) => {
    if (path.includes('broken')) throw new Error('no archive')
    if (path.includes('empty')) return []
    return [entry('x.pdf'), entry('y.pdf')]
  }
  const dropped = [
    file('a.pdf'),
    file('b.zip', 'application/x-zip-compressed'),
    file('broken.zip'),
    file('empty.zip'),
    file('c.exe'),
  ]
  // The first failed job in the order of the dropped files decides the error. The refused "c.exe"
  // is not among the jobs that are searched, so it would not reject the drop by itself.
  await expect(stores.dataStore.dropFile(dropped)).rejects.toThrow('no archive')
  expect(names().sort()).toEqual(['a', 'x', 'y'])
  // The files of "b.zip" take the place of its job, while archives that fail keep theirs. "c.exe"
  // comes last because refused files are added after the supported ones.
  expect(stores.dataStore.importQueue.jobs.map(({ name, error }) => [name, error?.message])).toEqual([
    ['a.pdf', undefined],
    ['x.pdf', undefined],
    ['y.pdf', undefined],
    ['broken.zip', 'no archive'],
    ['empty.zip', 'The archive holds nothing that can be imported'],
    ['c.exe', 'Files of this kind cannot be imported'],
  ])

  library.answers.openDialog = () => [{ name: 'b.zip', extension: 'zip', path: '/b.zip' }]
  expect(await stores.dataStore.openFileDialog()).toEqual([entry('x.pdf'), entry('y.pdf')])
  // A cancelled dialog gives undefined, not an empty list.
  library.answers.openDialog = () => undefined
  expect(await stores.dataStore.openFileDialog()).toBeUndefined()
})

test('documents are listed in the workspace in which their import began', async () => {
  const { workspaceStore, dataStore } = stores
  const [a, b] = workspaceStore.spaceList as [WorkspaceRecord, WorkspaceRecord]
  const host = holdImports()
  const dropping = dataStore.dropFile(files(3))
  await vi.waitFor(() => expect(host.started()).toBe(3))
  host.release(1)
  // Waits for the job and not for the list, so that leaving the workspace is what brings the
  // document into the list.
  await vi.waitFor(() => expect(dataStore.importQueue.jobs[0]?.state).toBe('done'))
  await workspaceStore.selectCurrentWorkspace(b)
  expect(names('A')).toEqual(['0']) // the finished document is listed before the workspace is left
  host.release()
  await dropping
  expect([names('A'), names('B')]).toEqual([['2', '1', '0'], []])
  // Each request holds its name, the path, the id and then the options. The copies go to A as
  // well, not just the entries in the list.
  expect(asked('file.saveFile').map(([, , , options]) => options)).toMatchObject(
    Array(3).fill({ workspaceId: 'A' }),
  )
  // The store must also show the two documents that were listed while B was open.
  await workspaceStore.selectCurrentWorkspace(a)
  expect(dataStore.originFileData).toHaveLength(3)
})

test('a text file gets its cover and the document that its reader edits', async () => {
  // Gives a cover only for the picture of this very text, which proves that the content of the
  // file reached the drawing.
  library.answers['file.saveFileCover'] = (_path, picture) =>
    picture === 'picture of # Title' ? '/cover.png' : ''
  await stores.dataStore.createFile({ path: '/a.MD' }, '', {
    fileName: 'Mine',
    link: 'https://a.b/',
    templateId: 't',
  })
  const [record] = library.shelf('A').files as [LibraryFileRecord]
  expect(record).toMatchObject({
    link: 'https://a.b/',
    templateId: 't',
    coverUrl: '/cover.png',
    parseData: {
      storageType: 'rich-text-file',
      exportFormat: 'md',
      contentFileName: 'content',
      contentVersion: 1,
    },
  })
  expect(asked('file.saveFileData')).toEqual([
    ['file.saveFileData', record.path, { fileName: 'content', contents: expect.any(Object) }, 'A'],
  ])
  // An import for another feature must not appear in the panel.
  expect(stores.dataStore.importQueue.jobs).toEqual([])
})

test('a web page is saved once, however its address is typed', async () => {
  library.answers['file.saveLink'] = (fileId, link) => ({
    fileId,
    link,
    path: '/link/x/page.mhtml',
    name: 'Page',
    classify: 'link',
  })
  const { addLink } = stores.dataStore
  const [first, second] = await Promise.all([
    addLink('example.org '),
    addLink('https://example.org/', '', 'Other'),
  ])
  expect(second).toBe(first)
  expect(await addLink('https://example.org')).toMatchObject({ name: 'Page', workspaceId: 'A' })
  expect([asked('file.saveLink').length, names()]).toEqual([1, ['Page']])

  // The host reports this failure as a normal answer, which must become an error. The address is a
  // new one, since a saved page would be returned without asking the host.
  library.answers['file.saveLink'] = () => ({ success: false, error: 'No page' })
  await expect(addLink('example.com')).rejects.toThrow('No page')
})

// A missing scheme becomes https, but a given one is kept. Text that cannot be read as an address
// comes back unchanged.
test.each([
  [' example.org ', 'https://example.org/'],
  ['HTTP://Example.org/a', 'http://example.org/a'],
  ['mailto:a@b.c', 'mailto:a@b.c'],
  ['not an address', 'not an address'],
  [' ', ''],
])('%j is the address %j', (typed, address) => {
  expect(normalizeLink(typed)).toBe(address)
})

// Only the fields given here are compared. "AAA" fails by its length of 3, while "A?AA" has a
// valid length of 4 and so gets as far as the check of its characters.
test.each([
  ['data:image/png;base64,AAAA', { isValid: true, isDataUrl: true, mimeType: 'image/png', format: 'png' }],
  ['data:image/svg+xml;base64,AAAA', { isValid: true, format: 'svg' }],
  ['AAAA', { isValid: true, isDataUrl: false }],
  ['', { isValid: false, error: '输入不是有效的字符串' }],
  ['data:text/html;base64,AAAA', { error: '不支持的MIME类型: text/html' }],
  ['data:image/png;base64,', { error: 'base64数据无效: base64字符串为空' }],
  ['AAA', { error: 'base64长度必须是4的倍数' }],
  ['A?AA', { error: '包含非base64字符' }],
])('the picture text %j', (text, expected) => {
  expect(validateBase64(text)).toMatchObject(expected)
})
