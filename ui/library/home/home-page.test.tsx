// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { Link, MemoryRouter, Route, Routes } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '../../dev/test-dom'
import type { Stores } from '../../common/inject'
import { StoresProvider } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { KitProvider } from '../../kit'
import { WorkspaceSession } from '../session'
import { createLibraryStores, toTrashEntry } from '../stores'
import { HomePage } from './home-page'

let library: FakeLibrary
let stores: ReturnType<typeof createLibraryStores>

// Each test gets its own library and stores, so files, tags and moves of one test can't show up in
// the next.
beforeEach(() => {
  library = new FakeLibrary('one')
  stores = createLibraryStores(fakeHost(library.answers).host, new WorkspaceSession())
  // The page has no layout here: an area that is higher than all of its cards.
  const area = { offsetWidth: 1200, offsetHeight: 10_000, clientHeight: 10_000, scrollHeight: 20_000 }
  // The getters sit on the prototype and so give every element the same sizes. They must be
  // `configurable`, because the next test defines them again, which would otherwise throw.
  // `scrollTop` is left out, so that a test can set it.
  for (const [name, value] of Object.entries(area))
    Object.defineProperty(HTMLElement.prototype, name, { configurable: true, get: () => value })
})
afterEach(() => {
  cleanup()
  // Restored here rather than at the end of the test that fakes the timers, so that it also
  // happens when that test fails.
  vi.useRealTimers()
})

/**
 * The files have to be in the library before `initData`, which loads the store, and the page is
 * rendered only then. Both routes show the same page; the address "/home/folder" makes "folder"
 * its `folderId`.
 */
async function open(files: (Partial<LibraryFileRecord> & { fileId: string })[], address = '/home') {
  library.addFiles('one', ...files)
  await stores.dataStore.initData()
  render(
    <KitProvider env="test">
      <StoresProvider value={stores as unknown as Stores}>
        <MemoryRouter initialEntries={[address]}>
          <Link to="/home">Home</Link>
          <Routes>
            <Route path="/home" element={<HomePage />} />
            <Route path="/home/:folderId" element={<HomePage />} />
          </Routes>
        </MemoryRouter>
      </StoresProvider>
    </KitProvider>,
  )
}
const cards = () => screen.queryAllByRole('article')
const names = () => cards().map((card) => within(card).getAllByRole('button')[0]?.textContent)
/**
 * The label and the count are joined without a space: "Documents3" is the tab "Documents" with 3
 * files.
 */
const tabs = () => screen.getAllByRole('tab').map(({ textContent }) => textContent)

const HOUR_MS = 3_600_000
const at = (hours: number) => new Date(hours * HOUR_MS)

// The address is "/home" before and after the click. What changes is the key of the location, and
// the table stays only for the key under which it was chosen.
test('"Home" leads back from the table to the cards', async () => {
  await open([{ fileId: 'paper' }])
  fireEvent.click(screen.getByRole('button', { name: /View All|查看全部/ }))
  expect(cards()).toEqual([])
  fireEvent.click(screen.getByRole('link', { name: 'Home' }))
  expect(cards()).toHaveLength(1)
})

// "old" was created first, but read at hour 4, which puts it before "new" (hour 3) and "page"
// (hour 2). The creation times are a `Date`, an ISO string and a number, which must all sort
// alike. The photo belongs to neither tab and isn't counted.
test('documents and media stand apart, the last read ones first', async () => {
  await open([
    { fileId: 'new', cTime: at(3) },
    { fileId: 'old', cTime: at(1).toISOString(), readTime: 4 * HOUR_MS },
    { fileId: 'page', cTime: at(2).getTime(), classify: 'link' },
    { fileId: 'film', classify: 'media' },
    { fileId: 'photo', classify: 'image' },
  ])
  expect(names()).toEqual(['old', 'new', 'page'])
  expect(tabs()).toEqual(['Documents3', 'Media1'])
  fireEvent.click(screen.getByRole('tab', { name: /Media/ }))
  expect(names()).toEqual(['film'])
})

test('the search finds names and tags, and leaves the counts as they are', async () => {
  library.shelf().tags = [{ uuid: 'id', text: 'Optics', color: '', cTime: 1 }]
  await open([
    { fileId: 'Lenses' },
    { fileId: 'Whales', tags: ['id'] },
    { fileId: 'film', classify: 'media' },
  ])
  // `fireEvent` runs within `act`, so the deferred search text has reached the cards when the next
  // line looks at them.
  const search = (value: string) => fireEvent.change(screen.getByRole('searchbox'), { target: { value } })
  search('LENS')
  expect(names()).toEqual(['Lenses'])
  // "Documents" keeps its full count of 2 although one card is left. "Media" loses its number,
  // because none of its files match.
  expect(tabs()).toEqual(['Documents2', 'Media'])
  search('opt')
  expect(names()).toEqual(['Whales'])
  search('nothing')
  expect(screen.getByText('No matching files found')).toBeTruthy()
})

test('more cards come when the end of the list is near', async () => {
  // Only these two are faked. Promises and the other clocks go on as usual, so `open` can still be
  // awaited.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await open(Array.from({ length: 100 }, (_, index) => ({ fileId: `file ${index}` })))
  const area = screen.getByRole('status').parentElement as HTMLElement
  expect(cards()).toHaveLength(30)

  // 20,000 - 9,950 - 10,000 leaves 50 pixels below the visible part, which is under the limit of
  // 100, so the next step begins.
  area.scrollTop = 9_950
  fireEvent.scroll(area)
  expect(screen.getByRole('status').textContent).toContain('Loading')
  // Scrolling back doesn't cancel the step that has begun. As the sizes are fixed, the old
  // position would still count as near the end after the new cards have come.
  area.scrollTop = 0
  fireEvent.scroll(area)
  act(() => vi.advanceTimersByTime(500))
  expect(cards()).toHaveLength(60)
  expect(screen.getByRole('status').textContent).toBe('')
})

test('a dropped document moves into the shown folder, unless it was dragged from the same page', async () => {
  await open([{ fileId: 'a' }, { fileId: 'b' }], '/home/folder')
  const page = screen.getByRole('searchbox').closest('[class*=page]') as HTMLElement
  // With `files` empty the drop counts as a move, not as an import.
  const dataTransfer = {
    types: ['application/x-sivu-workspace-file'],
    files: [],
    getData: () => JSON.stringify({ fileId: 'a' }),
  }
  // This drag begins within the page, so the drop is refused and "a" stays where it is.
  fireEvent.dragStart(page)
  fireEvent.drop(page, { dataTransfer })
  expect(stores.dataStore.getFileData('a')?.folderId).toBeUndefined()
  // The body lies outside the page, so this start clears the mark of the first drag, and the same
  // drop now moves the document.
  fireEvent.dragStart(document.body)
  fireEvent.drop(page, { dataTransfer })
  expect(stores.dataStore.getFileData('a')?.folderId).toBe('folder')
  expect(names()).toEqual(['a'])
})

// With a cover picture the icon stands in the line of facts, without one in the cover. Two icons
// would mean that both places show it.
test('a card without a cover shows the icon of its kind once', async () => {
  await open([{ fileId: 'bare' }])
  expect(cards().map((card) => card.querySelectorAll('img[src="./pdf.png"]').length)).toEqual([1])
})

test('when the card with the focus is deleted, the next one gets the focus', async () => {
  // The falling creation times (9, 8, 7) fix the order of the cards as a, b, c.
  await open(['a', 'b', 'c'].map((fileId, index) => ({ fileId, cTime: at(9 - index) })))
  const focusedName = () => document.activeElement?.closest('article')?.textContent
  const remove = (fileId: string) => {
    const file = stores.dataStore.getFileData(fileId) as LibraryFileRecord
    return act(async () => void (await stores.dataStore.deleteFile([toTrashEntry(file)])))
  }
  await act(async () => cards()[1]?.querySelector('button')?.focus())
  await remove('b')
  expect(focusedName()).toContain('c')
  // "c" is now the last card and has no next one, so the focus goes back to the one before it.
  await remove('c')
  expect(focusedName()).toContain('a')
})
