// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LibraryFileRecord, WorkspaceRecord } from '../common/types'
import { fakeHost } from '../dev/fake-host'
import { FakeLibrary } from '../dev/fake-library'
import { WorkspaceSession } from '../library/session'
import { createLibraryStores } from '../library/stores'
import { buildMarkdownRichTextDocument, getRichTextNodeText, type RichTextDocument } from '../rich-text'
import { OpenNote } from './open-note'

let library: FakeLibrary
let stores: ReturnType<typeof createLibraryStores>
let session: WorkspaceSession
let open: OpenNote
let host: ReturnType<typeof fakeHost>['host']
/**
 * Read by the fake host at each request for the notes. While it is false, a reload fails and the
 * list stays closed, so that saves are rejected with "not loaded".
 */
let notesCanBeRead: boolean

/**
 * Collects what `connect` returns, so that editors made inside a test end with it too.
 */
const ends: (() => void)[] = []

function newEditor(name: string) {
  const editor = new OpenNote(stores, session, name)
  ends.push(editor.connect())
  return editor
}
/**
 * Stands in for the editor component. The text becomes the heading, from which `save` takes the
 * title, so `titles` can tell one version from the next.
 */
const type = (editor: OpenNote, text: string) => {
  const document = buildMarkdownRichTextDocument('body', { title: text })
  editor.change({ toJSON: () => document })
}
const titles = (workspaceId = 'A') => library.shelf(workspaceId).notes.map(({ title }) => title)
/**
 * Reads `note`, not `content`, so text that is still pending does not appear here.
 */
const shown = ({ note }: OpenNote) => getRichTextNodeText((note.content as RichTextDocument).content[0])
const file = (fileId: string) => ({ fileId, name: `${fileId}.pdf` }) as LibraryFileRecord

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  library = new FakeLibrary('A', 'B')
  notesCanBeRead = true
  ;({ host } = fakeHost({
    ...library.answers,
    'file.getNoteData': () => {
      if (!notesCanBeRead) throw new Error('unreadable')
      return library.shelf().notes
    },
  }))
  session = new WorkspaceSession()
  stores = createLibraryStores(host, session)
  // The list is loaded before the first editor exists, since a list that is not loaded accepts no
  // text.
  await stores.dataStore.initData()
  open = newEditor('one')
})
afterEach(() => {
  // `splice(0)` empties the array while handing out its entries, so the next test does not end
  // these editors again.
  for (const end of ends.splice(0)) end()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('typed text is stored after a pause, or after a few seconds without one, and at once when the window closes', async () => {
  vi.useFakeTimers()
  type(open, 'Pl')
  type(open, 'Plan')
  // Nothing is stored 900 ms after the last change, but it is by 1900 ms, so the pause that
  // triggers a save lies between the two.
  await vi.advanceTimersByTimeAsync(900)
  expect(titles()).toEqual([])
  await vi.advanceTimersByTimeAsync(1000)
  expect(titles()).toEqual(['Plan'])
  // Changes come every 500 ms, too close together for the pause. The save therefore comes from the
  // upper limit, counted from "Plan 0": it falls after "Plan 4.5" and before "Plan 5" is typed.
  for (let seconds = 0; seconds < 6; seconds += 0.5) {
    type(open, `Plan ${seconds}`)
    await vi.advanceTimersByTimeAsync(500)
  }
  expect(titles(), 'typed without a pause').toEqual(['Plan 4.5'])
  vi.useRealTimers()
  type(open, 'Plans')
  await session.flush()
  expect(titles()).toEqual(['Plans'])
})

test('another document gets a blank note after the last one is stored, and without a document the note stays', async () => {
  open.setFile(file('a'))
  type(open, 'About a')
  // Neither call may replace the note: the first keeps document a in place, and the second has the
  // same `fileId` under another name.
  open.setFile(undefined)
  open.setFile({ ...file('a'), name: 'renamed' })
  expect(open.showing.id).toBe(0)
  open.setFile(file('b'))
  expect(shown(open)).toBe('')
  await session.flush()
  expect(titles()).toEqual(['About a'])
})

test('a note can be linked to a document and unlinked, and a new note keeps the link', async () => {
  open.setFile(file('a'))
  type(open, 'Linked')
  // The text is still pending, so the link and the title are stored by one `save`. Further down
  // nothing is pending, and `setLinked` stores the note directly.
  await open.setLinked(true)
  expect(library.shelf('A').notes).toMatchObject([
    { title: 'Linked', linkedFileId: 'a', linkedFileName: 'a.pdf' },
  ])
  open.startNew()
  expect(open.isLinked).toBe(true)
  open.open(stores.dataStore.noteData[0] ?? open.note)
  await open.setLinked(false)
  expect(library.shelf('A').notes[0]?.linkedFileId).toBeUndefined()
})

test('of two editors with one note, each shows what the other has stored', async () => {
  type(open, 'First')
  await open.save()
  const other = newEditor('two')
  other.open(open.note)
  type(other, 'Second')
  await other.save()
  // No listener is registered for outside changes, so the first editor shows the stored note anew.
  // The second made the change itself and keeps the `showing.id` that it got from `open`.
  expect([shown(open), other.showing.id]).toEqual(['Second', 1])

  type(open, 'Being typed')
  type(other, 'Third')
  await other.save()
  expect(open.showing.id).toBe(1) // the text that is being typed is kept
  await open.save()
  expect([titles(), shown(other)]).toEqual([['Being typed'], 'Being typed'])

  // `remove` must drop this pending text. Otherwise the flush would write the deleted note back.
  type(open, 'Too late')
  await open.remove(open.note)
  await session.flush()
  expect([titles(), shown(open), shown(other)]).toEqual([[], '', ''])
})

test('a note stays in its workspace', async () => {
  type(open, 'Of A')
  // The text is still pending when the switch begins. It has to reach A before the editor turns to
  // a blank note for B.
  await stores.workspaceStore.selectCurrentWorkspace(stores.workspaceStore.spaceList[1] as WorkspaceRecord)
  expect([titles('A'), titles('B'), shown(open)]).toEqual([['Of A'], [], ''])
  type(open, 'Of B')
  await session.flush()
  expect([titles('A'), titles('B')]).toEqual([['Of A'], ['Of B']])
})

test('text typed during a switch of the workspace is kept when the switch fails', async () => {
  type(open, 'Before')
  await session.leave()
  type(open, 'Meanwhile')
  // The rejected save puts the text back as pending, which is why the flush after `enter` can
  // still store it.
  await expect(open.save()).rejects.toThrow('not loaded')
  await session.enter()
  await session.flush()
  expect(titles()).toEqual(['Meanwhile'])
})

test('while the notes cannot be loaded none is written, and typed text is stored afterwards', async () => {
  type(open, 'Old')
  await open.save()
  notesCanBeRead = false
  await session.reload()
  type(open, 'New')
  await expect(open.save()).rejects.toThrow('not loaded')
  expect(titles()).toEqual(['Old'])
  notesCanBeRead = true
  await session.reload()
  await session.flush()
  expect(titles()).toEqual(['New'])
})

test('text that the list of notes does not accept stays open until it does', async () => {
  open.setFile(file('a'))
  type(open, 'Old')
  await open.save()
  notesCanBeRead = false
  await session.reload()
  type(open, 'New')
  // Both calls would normally show a blank note and so discard the pending text. While the list
  // refuses it, `setFile` only changes the document and `startNew` does nothing.
  open.setFile(file('b'))
  open.startNew()
  notesCanBeRead = true
  await session.reload()
  await session.flush()
  expect(titles()).toEqual(['New'])
})

test.each([
  ['meanwhile', true],
  ['while the notes could not be loaded', false],
])(
  'text that replaces what was stored elsewhere %s names the version on which it was typed, and is newer',
  async (_, canBeRead) => {
    type(open, 'Old')
    await open.save()
    notesCanBeRead = canBeRead
    await session.reload()
    const save = vi.spyOn(host.file, 'updateNoteData')
    type(open, 'Typed')
    if (!canBeRead) await expect(open.save()).rejects.toThrow('not loaded')
    // Holds in both cases: after a rejected save `note` has the old text again, but `content`
    // prefers the pending one.
    expect(getRichTextNodeText(open.content.content[0])).toBe('Typed')
    const updateTime = Date.now() + 60_000 // The other computer's clock is ahead.
    // Only the title and the time differ. The new time is what makes the editor notice the change.
    library.shelf().notes = library
      .shelf()
      .notes.map((note) => ({ ...note, title: 'From elsewhere', updateTime }))
    notesCanBeRead = true
    await session.reload()
    await session.flush()
    // Exactly one write is expected. Its time is one above the stored time although the local
    // clock is a minute behind, and its last argument is the version "Old", not "From elsewhere".
    expect(save.mock.calls).toEqual([
      [
        [expect.objectContaining({ title: 'Typed', updateTime: updateTime + 1 })],
        undefined,
        [expect.objectContaining({ title: 'Old' })],
      ],
    ])
  },
)
