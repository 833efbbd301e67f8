// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import type { LibraryFileRecord } from '../../common/types'
import { type Answers, fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { createLibraryStores } from '../../library'
import { WorkspaceSession } from '../../library/session'
import { getRichTextNodeText } from '../../rich-text'
import { buildRichTextFileDocument } from '../../rich-text/markdown'
import { OpenTextFile } from './open-text-file'

/**
 * The map of open files belongs to the module and outlives a test, and the tests here open the
 * same path, so a text left open could be handed to the next one. `splice(0)` empties the list as
 * it returns it, so none is closed again after a later test.
 */
const opened: OpenTextFile[] = []
afterEach(() => Promise.all(opened.splice(0).map((text) => text.close())))

/**
 * `answers` is spread last, so a test can replace single answers of the fake library.
 */
async function setUp(answers: Answers = {}) {
  const library = new FakeLibrary('one')
  library.addFiles('one', { fileId: 'a', classify: 'md', ext: '.md', path: '/md/a/a.md' })
  const { host } = fakeHost({ ...library.answers, ...answers })
  const session = new WorkspaceSession()
  const { dataStore } = createLibraryStores(host, session)
  await session.reload()
  const file = dataStore.getFileData('a') as LibraryFileRecord
  // `OpenTextFile.open` returns while the text is still loading. The wait also ends at `failed`,
  // so a test can check for that state itself.
  const open = async () => {
    const text = OpenTextFile.open({ host, session, dataStore }, file)
    opened.push(text)
    await vi.waitFor(() => expect(text.state.status).not.toBe('loading'))
    return text
  }
  const stored = async () => (await host.file.readFileData(file.path, 'content', 'one')).content
  // Writes through the host without the session and without a `base`, as another program would.
  // The open text learns of it only from a reload.
  const store = (contents: unknown) =>
    host.file.saveFileData(file.path, { fileName: 'content', contents }, 'one')
  return { library, host, session, dataStore, open, stored, store }
}

const titled = (title: string) => buildRichTextFileDocument(`# ${title}`)
/**
 * Only hands over the change and starts the save delay. Nothing is stored until that delay ends or
 * something calls `save`.
 */
const type = (text: OpenTextFile, title: string) => text.change({ toJSON: () => titled(title) })

test('closing stores the latest text, and a rename made meanwhile is kept', async () => {
  const { library, dataStore, open, stored } = await setUp()
  const text = await open()
  expect(getRichTextNodeText(text.document)).toBe('Title')
  type(text, 'Last words')
  // The open text still holds the record with the old name. After its save it fetches the latest
  // record and changes only `parseData`, otherwise the rename would be undone.
  await dataStore.updateFileData({ name: 'Renamed' }, 'a')
  await text.close()
  expect(await stored()).toEqual(titled('Last words'))
  expect(library.shelf('one').files).toMatchObject([
    { name: 'Renamed', parseData: { storageType: 'rich-text-file', exportFormat: 'md' } },
  ])
})

test('leaving the workspace stores pending changes', async () => {
  const { session, open, stored } = await setUp()
  // The text is not closed here, so leaving has to reach the pending change through what the text
  // registered with the session.
  type(await open(), 'Last words')
  await session.leave()
  expect(await stored()).toEqual(titled('Last words'))
})

// With neither a document nor bytes, there is no text to read. An object that is neither a `doc`
// nor a text cache counts as damaged, and falling back to the file's own text would hide the
// edits.
test.each([
  ['a missing file', null, { 'file.readFileUint8': () => null }],
  ['a damaged document', { type: 'other' }, {}],
])('%s is not shown as empty, and not written over', async (_, contents, answers) => {
  const { session, open, stored, store } = await setUp(answers)
  await store(contents)
  expect((await open()).state.status).toBe('failed')
  // If the failure were shown as an empty document, this flush could write it over the stored
  // content.
  await session.flush()
  expect(await stored()).toEqual(contents)
})

test('unsaved text is kept when the file is closed and opened again, and is saved later', async () => {
  const { host, session, open, stored } = await setUp()
  const text = await open()
  const save = vi.spyOn(host.file, 'saveFileData').mockRejectedValue(new Error('The disk is full'))
  type(text, 'Kept')
  // Not awaited, because `close` waits until the session has no failure for this text, which
  // happens only after the retry below.
  const closing = text.close()
  await vi.waitFor(() => expect(session.isInDanger).toBe(true))
  // The closed text is still in the map, so opening returns the same object with its unsaved
  // document. It is in use again, so the pending `close` ends without unregistering it.
  expect((await open()).document).toEqual(titled('Kept'))
  save.mockRestore()
  await session.flush()
  await closing
  expect([await stored(), session.isInDanger]).toEqual([titled('Kept'), false])
})

test('text that replaces what was stored elsewhere meanwhile names the version on which it was typed', async () => {
  const { host, session, open, store } = await setUp()
  const text = await open()
  // This save uses up the base that the first opening left behind, so the base seen below can come
  // only from the outside write.
  type(text, 'Old')
  await text.save()
  const save = vi.spyOn(host.file, 'saveFileData')
  await session.whileHostWrites(async () => {
    await store(titled('From elsewhere'))
    // Typed on top of "Old", while "From elsewhere" is already stored. The reload finds the newer
    // version and remembers "Old" as the base for the next save.
    type(text, 'Typed')
  })
  await session.flush()
  type(text, 'Typed later')
  await text.save()
  // The first recorded call is the one `store` made itself.
  const parts = save.mock.calls.slice(1).map(([, part]) => part)
  expect(parts).toEqual([
    { fileName: 'content', contents: titled('Typed'), base: titled('Old') },
    { fileName: 'content', contents: titled('Typed later'), base: undefined },
  ])
})

test('the first save names the text of the file, since somebody else may store the file first, too', async () => {
  const { host, open } = await setUp()
  const save = vi.spyOn(host.file, 'saveFileData')
  const text = await open()
  // Taken before typing, since the getter returns the changed text afterwards. Opening also
  // schedules a save of the imported document, but typing replaces that pending change, so a
  // single call is expected.
  const { document } = text
  type(text, 'Typed')
  await text.save()
  expect(save.mock.calls.map(([, part]) => part)).toEqual([
    { fileName: 'content', contents: titled('Typed'), base: document },
  ])
})

test('a text that a sync has changed is shown, and without a change the editor stays', async () => {
  const { session, open, store } = await setUp()
  const text = await open()
  // A reload compares the documents as JSON. Equal content keeps the revision, and with it the
  // editor and its cursor.
  await session.whileHostWrites(async () => {})
  expect(text.state).toMatchObject({ revision: 0 })
  await session.whileHostWrites(() => store(titled('From elsewhere')))
  expect([text.state, text.document]).toMatchObject([{ revision: 1 }, titled('From elsewhere')])
})

test('a file that was deleted elsewhere keeps its text, and neither fails nor blocks the workspace', async () => {
  let isDeleted = false
  const saveFileData = () => Promise.reject(new Error('ENOENT'))
  const { host, session, open, stored } = await setUp({ 'file.fileExist': () => !isDeleted })
  const text = await open()
  type(text, 'Stored')
  await text.save()
  isDeleted = true
  vi.spyOn(host.file, 'readFileUint8').mockImplementation(async () => (isDeleted ? null : new Uint8Array()))
  // Fails once, then the fake library's own answer applies again, so the save after the file's
  // return can succeed.
  vi.spyOn(host.file, 'saveFileData').mockImplementationOnce(saveFileData)
  type(text, 'Last words')
  // The failed write finds the file gone, so it puts the text back as a pending change instead of
  // throwing. That is why `session.failed` stays empty.
  await session.flush()
  await session.reload()
  expect([text.state, text.document, session.failed]).toEqual([
    { status: 'deleted', revision: 0 },
    titled('Last words'),
    [],
  ])
  isDeleted = false // A program that synchronises folders has put it back.
  // The reload sees that the file exists, sets the state back to `shown` and saves the text it had
  // kept.
  await session.reload()
  await session.flush()
  expect([text.state.status, await stored()]).toEqual(['shown', titled('Last words')])
})

test('of several saves that fail because the file was deleted, the newest text is kept', async () => {
  const { host, session, open } = await setUp({ 'file.fileExist': () => false })
  const text = await open()
  // Collects the rejections so that both saves are under way before either fails.
  const failures: (() => void)[] = []
  const saveFileData = () =>
    new Promise<never>((_, reject) => failures.push(() => reject(new Error('ENOENT'))))
  vi.spyOn(host.file, 'saveFileData').mockImplementation(saveFileData)
  for (const [index, words] of ['Words', 'Last words'].entries()) {
    type(text, words)
    // Awaiting this would block, because the save settles only when its entry in `failures` is
    // called.
    void text.save()
    await vi.waitFor(() => expect(failures).toHaveLength(index + 1))
  }
  // "Words" fails first, but `#write` restores the newest document rather than its own contents,
  // and `??=` keeps the second failure from replacing it.
  for (const fail of failures) fail()
  await vi.waitFor(() => expect(text.state.status).toBe('deleted'))
  await session.flush()
  expect(text.document).toEqual(titled('Last words'))

  await expect(session.leave(), 'the text would be lost').rejects.toMatchObject({ code: 'workspaceNotSaved' })
  // Closing gives up the text: a deleted file that is no longer in use does not refuse the leave.
  await text.close()
  await session.leave()
})
