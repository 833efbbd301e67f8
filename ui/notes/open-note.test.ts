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
let notesCanBeRead: boolean

const ends: (() => void)[] = []

function newEditor(name: string) {
  const editor = new OpenNote(stores, session, name)
  ends.push(editor.connect())
  return editor
}
const type = (editor: OpenNote, text: string) => {
  const document = buildMarkdownRichTextDocument('body', { title: text })
  editor.change({ toJSON: () => document })
}
const titles = (workspaceId = 'A') => library.shelf(workspaceId).notes.map(({ title }) => title)
const shown = ({ note }: OpenNote) => getRichTextNodeText((note.content as RichTextDocument).content[0])
const file = (fileId: string) => ({ fileId, name: `${fileId}.pdf` }) as LibraryFileRecord

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  library = new FakeLibrary('A', 'B')
  notesCanBeRead = true
  const { host } = fakeHost({
    ...library.answers,
    'file.getNoteData': () => {
      if (!notesCanBeRead) throw new Error('unreadable')
      return library.shelf().notes
    },
  })
  session = new WorkspaceSession()
  stores = createLibraryStores(host, session)
  await stores.dataStore.initData()
  open = newEditor('one')
})
afterEach(() => {
  for (const end of ends.splice(0)) end()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('what is typed is stored after a pause, without one after a few seconds, and at once when the window closes', async () => {
  vi.useFakeTimers()
  type(open, 'Pl')
  type(open, 'Plan')
  await vi.advanceTimersByTimeAsync(900)
  expect(titles()).toEqual([])
  await vi.advanceTimersByTimeAsync(1000)
  expect(titles()).toEqual(['Plan'])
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

test('another document begins with a blank note, after the last one is stored; looking elsewhere does not', async () => {
  open.setFile(file('a'))
  type(open, 'About a')
  open.setFile(undefined)
  open.setFile({ ...file('a'), name: 'renamed' })
  expect(open.showing.id).toBe(0)
  open.setFile(file('b'))
  expect(shown(open)).toBe('')
  await session.flush()
  expect(titles()).toEqual(['About a'])
})

test('a note belongs to a document for as long as one wants, and so does the one begun after it', async () => {
  open.setFile(file('a'))
  type(open, 'Linked')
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
  expect([shown(open), other.showing.id]).toEqual(['Second', 1])

  type(open, 'Being typed')
  type(other, 'Third')
  await other.save()
  expect(open.showing.id).toBe(1) // nothing is taken from under the fingers
  await open.save()
  expect([titles(), shown(other)]).toEqual([['Being typed'], 'Being typed'])

  type(open, 'Too late')
  await open.remove(open.note)
  await session.flush()
  expect([titles(), shown(open), shown(other)]).toEqual([[], '', ''])
})

test('a note stays in its workspace', async () => {
  type(open, 'Of A')
  await stores.workspaceStore.selectCurrentWorkspace(stores.workspaceStore.spaceList[1] as WorkspaceRecord)
  expect([titles('A'), titles('B'), shown(open)]).toEqual([['Of A'], [], ''])
  type(open, 'Of B')
  await session.flush()
  expect([titles('A'), titles('B')]).toEqual([['Of A'], ['Of B']])
})

test('what is typed while another workspace is being opened is there when that fails', async () => {
  type(open, 'Before')
  await session.leave()
  type(open, 'Meanwhile')
  await expect(open.save()).rejects.toThrow('not loaded')
  await session.enter()
  await session.flush()
  expect(titles()).toEqual(['Meanwhile'])
})

test('while the notes cannot be read none is written, and what was typed waits for them', async () => {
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
