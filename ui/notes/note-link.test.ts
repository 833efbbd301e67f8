// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeHost } from '../dev/fake-host'
import { FakeLibrary } from '../dev/fake-library'
import { createLibraryStores } from '../library'
import { WorkspaceSession } from '../library/session'
import { buildMarkdownRichTextDocument, getRichTextNodeText, type RichTextDocument } from '../rich-text'
import { followNoteLink, isNoteRoute } from './note-link'

/**
 * Vitest moves `vi.mock` above the imports, so the functions its factories use must be created by
 * `vi.hoisted`.
 */
const { navigate, confirm } = vi.hoisted(() => ({ navigate: vi.fn(), confirm: vi.fn() }))
vi.mock('../common/navigate', () => ({ navigate }))
vi.mock('../kit/dialogs/confirm', () => ({ confirm }))

const readText = vi.fn()
let library: FakeLibrary

beforeEach(() => {
  // The reset also removes return values, so the user's consent has to be set again after it.
  vi.resetAllMocks()
  vi.spyOn(console, 'warn').mockReturnValue()
  confirm.mockResolvedValue(true)
  Object.assign(navigator, { clipboard: { readText } })
  library = new FakeLibrary('Home', 'Study')
  const content = buildMarkdownRichTextDocument('old', { title: 'Diary' })
  library.shelf().notes = [{ noteId: 'diary', title: 'Diary', content, createTime: 1, updateTime: 1 }]
})

/**
 * A parameter without a value, such as `clipboard`, becomes an empty string, which still counts as
 * present.
 */
async function follow(route: string, query: string) {
  const stores = createLibraryStores(fakeHost(library.answers).host, new WorkspaceSession())
  await stores.dataStore.initData()
  await followNoteLink({ route, params: Object.fromEntries(new URLSearchParams(query)) }, stores)
}

/** Each note as the texts of its blocks. */
const stored = (workspaceId = 'Home') =>
  library
    .shelf(workspaceId)
    .notes.map(({ content }) => (content as RichTextDocument).content.map(getRichTextNodeText).join('|'))

// A mode counts only when its value is exactly `true`, so `append=yes` creates a note. `/daily`
// appends by default, and `overwrite` wins over `prepend`. A note that already exists keeps its
// title, so "Idea" is dropped in `/daily`. With `file=/a/b.md/`, the last non-empty part of the
// path is the title.
test.each([
  ['/new', 'title= Idea &content=**new**', ['Idea|new', 'Diary|old']],
  ['/new', 'file=/a/b.md/&content=new', ['b.md|new', 'Diary|old']],
  ['/new', 'content=new&append=yes', ['Untitled|new', 'Diary|old']],
  ['/new', 'title=Idea', ['Idea|', 'Diary|old']],
  ['/notes', '', ['Diary|old']],
  ['/daily', 'title=Idea&content=new', ['Diary|old|new']],
  ['/new', 'content=new&append=true', ['Diary|old|new']],
  ['/daily', 'content=new&prepend=true', ['Diary|new|old']],
  ['/new', 'content=new&prepend=true&overwrite=true', ['Diary|new']],
  ['/new', 'content=new&project=Nowhere', ['Untitled|new', 'Diary|old']],
])('%s?%s leaves the notes %j and shows them', async (route, query, notes) => {
  await follow(route, query)
  expect(stored()).toEqual(notes)
  expect(confirm).toHaveBeenCalledTimes(query.includes('overwrite') ? 1 : 0)
  expect(navigate).toHaveBeenCalledExactlyOnceWith('/sivu/notes', { state: { target: 'notes' } })
})

test('a note is not overwritten when the user declines', async () => {
  confirm.mockResolvedValue(false)
  await follow('/new', 'content=new&overwrite=true')
  expect(stored()).toEqual(['Diary|old'])
})

test('the workspace is switched first, and a note is created when there is none to add to', async () => {
  // The project name is trimmed before the lookup. "Study" has no notes, so appending has no
  // target and a new note is made, untitled because the link names no title.
  await follow('/daily', 'project= Study &content=new')
  expect([stored('Home'), stored('Study')]).toEqual([['Diary|old'], ['Untitled|new']])
})

// Blank clipboard text and a refused read both fall back to the content of the link.
test.each([
  ['copied', async () => 'copied'],
  ['given', async () => ' \n'],
  ['given', () => Promise.reject(new Error('No focus'))],
])('the clipboard takes the place of the content when it has text: %s', async (text, read) => {
  readText.mockImplementation(read)
  await follow('/daily', 'clipboard&content=given')
  expect(stored()).toEqual([`Diary|old|${text}`])
})

test('only the routes of notes count, with or without slashes at their end', () => {
  // Slashes are removed only at the end and the rest must match exactly: `/` becomes an empty
  // string, and `/news` is not taken for `/new`.
  const routes = ['/new/', 'daily', '/sivu/notes//', '/', '/news']
  expect(routes.map(isNoteRoute)).toEqual([true, true, true, false, false])
})
