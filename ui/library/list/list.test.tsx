// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import '../../dev/test-dom'
import type { Stores } from '../../common/inject'
import { StoresProvider } from '../../common/inject'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { KitProvider } from '../../kit'
import { noFilters } from '../documents'
import { WorkspaceSession } from '../session'
import { createLibraryStores } from '../stores'
import { TrashPage } from '../trash'
import { countFitting } from './fitting-tags'
import { HomeTable } from './home-table'

/**
 * Both are made anew in `beforeEach`, so the requests recorded in one test do not count in
 * another.
 */
let stores: ReturnType<typeof createLibraryStores>
let host: ReturnType<typeof fakeHost>

beforeEach(async () => {
  // jsdom has no layout.
  for (const name of ['offsetWidth', 'offsetHeight', 'clientHeight', 'scrollHeight'])
    Object.defineProperty(HTMLElement.prototype, name, { configurable: true, get: () => 1000 })
  // The three documents differ on purpose. Opticks has two tags and an existing folder, Letters
  // shares one of the tags and names a folder that is not on the shelf, and Walden has neither
  // tags nor a folder.
  const library = new FakeLibrary('one')
  library.shelf().tags = ['a', 'b', 'c'].map((text) => ({ uuid: text, text, cTime: 1 }))
  library.shelf().folders = [
    { folderId: 'optics', name: 'Optics', pid: '', level: 0, worspacePath: '', workspaceId: 'one', cTime: 1 },
  ]
  library.addFiles(
    'one',
    { fileId: 'Opticks', tags: ['a', 'b'], folderId: 'optics' },
    { fileId: 'Letters', tags: ['b'], classify: 'epub', folderId: 'gone' },
    { fileId: 'Walden' },
  )
  host = fakeHost(library.answers)
  stores = createLibraryStores(host.host, new WorkspaceSession())
  // The documents have to be in the store before a test renders the table or changes them.
  await stores.dataStore.initData()
})
afterEach(cleanup)

/**
 * Keeps the filters in its own state, because `HomeTable` takes them as props and reports each
 * change. It is not an observer by itself. The test that deletes rows wraps it in one.
 */
function Documents() {
  const [filters, setFilters] = useState(noFilters)
  return (
    <HomeTable
      files={stores.dataStore.originFileData}
      filters={filters}
      onFilters={setFilters}
      onShowCards={() => {}}
    />
  )
}
const show = (page: React.ReactNode) =>
  render(
    <KitProvider env="test">
      <StoresProvider value={stores as unknown as Stores}>{page}</StoresProvider>
    </KitProvider>,
  )

/**
 * Matches part of the row's accessible name, and throws if no row or more than one row matches.
 */
const row = (name: string) => screen.getByRole('row', { name: new RegExp(name) })
const tick = (...names: string[]) => {
  for (const name of names) fireEvent.click(within(row(name)).getByRole('checkbox'))
}
/**
 * A string has to match the whole name of the button. Pass `place` where several buttons share a
 * name, such as Delete in a row and in the toolbar.
 */
const press = (name: string, place: HTMLElement = document.body) =>
  fireEvent.click(within(place).getByRole('button', { name }))
/**
 * Leaves out the header row and the first cell of each other row. The four cells that remain are
 * the name, the tags, the kind and the folder.
 */
const rowTexts = () =>
  screen
    .getAllByRole('row')
    .slice(1)
    .map((row) =>
      within(row)
        .getAllByRole('cell')
        .slice(1, 5)
        .map(({ textContent }) => textContent),
    )
const tagsOf = (fileId: string) => stores.dataStore.getFileData(fileId)?.tags
const writes = () => host.requests.filter(([name]) => name === 'file.updateData').length

test('a tag for ticked documents is added after their own tags, with one write', async () => {
  show(<Documents />)
  tick('Opticks', 'Letters')
  const bar = screen.getByRole('toolbar')
  press('Tags', bar)
  // The picker starts with the tags that both documents have: a, b and b leave only b.
  expect(screen.getAllByRole('button', { name: /^Remove/ }).map(({ ariaLabel }) => ariaLabel)).toEqual([
    'Remove b',
  ])
  fireEvent.click(screen.getByRole('option', { name: 'c' }))
  expect([tagsOf('Opticks'), tagsOf('Letters'), tagsOf('Walden')]).toEqual([
    ['a', 'b', 'c'],
    ['b', 'c'],
    undefined,
  ])
  press('Remove b')
  expect([tagsOf('Opticks'), tagsOf('Letters')]).toEqual([['a', 'c'], ['c']])
  await waitFor(() => expect(writes()).toBeGreaterThan(0))
  // Two changes to two documents may take two writes. One write for each document would make four.
  expect(writes()).toBeLessThanOrEqual(2)
})

test('documents are sorted by the time that their column shows', async () => {
  // With the same `cTime` everywhere, a sort by that field could not produce the expected order.
  // Walden gets no `readTime` and comes before 2 and 3.
  await stores.dataStore.updateFileData({ cTime: 1 }, ['Opticks', 'Letters', 'Walden'])
  await stores.dataStore.updateFileData({ readTime: 2 }, 'Letters')
  await stores.dataStore.updateFileData({ readTime: 3 }, 'Opticks')
  show(<Documents />)
  press('Last Read')
  expect(rowTexts().map(([name]) => name)).toEqual(['Walden', 'Letters', 'Opticks'])
})

test('a name is changed in its row, unless it stays the same', async () => {
  show(<Documents />)
  // `from` finds both the row and the button inside it, since the button shows the name. The text
  // field exists only after that click.
  const rename = (from: string, to: string, key = 'Enter') => {
    press(from, row(from))
    const field = screen.getByRole('textbox', { name: 'Rename' })
    fireEvent.change(field, { target: { value: to } })
    fireEvent.keyDown(field, { key })
  }
  // Spaces at the ends do not count as a change, and Escape discards the text. Neither may write,
  // so the count at the end is 1 for all three calls.
  rename('Walden', ' Walden ')
  rename('Walden', 'Other', 'Escape')
  expect(stores.dataStore.getFileData('Walden')?.name).toBe('Walden')
  rename('Walden', ' Life in the Woods ')
  expect(stores.dataStore.getFileData('Walden')?.name).toBe('Life in the Woods')
  await waitFor(() => expect(writes()).toBe(1))
})

test('neither a double click on the delete button nor a held key deletes the row that moves up', () => {
  const Observed = observer(Documents)
  show(<Observed />)
  for (const [index, name] of ['Opticks', 'Letters'].entries()) {
    // `act` lets React finish what the focus sets off before the delete button is looked up.
    act(() => row(name).focus())
    // `detail` is the number of the click in a series. The second click has 2, like the second
    // half of a double click that lands on the row now in the same place.
    fireEvent.click(within(row(name)).getByRole('button', { name: 'Delete' }), { detail: index + 1 })
  }
  fireEvent.keyDown(row('Letters'), { key: 'Delete', repeat: true })
  expect(stores.dataStore.trashData.map(({ id }) => id)).toEqual(['Opticks'])
})

test('a search that finds nothing can be cleared', async () => {
  show(<Documents />)
  press('Search')
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'OPTICKS' } })
  // The search ignores case. The text "ab" is the two tags a and b side by side.
  expect(rowTexts()).toEqual([['Opticks', 'ab', 'PDF', 'Optics']])
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'nothing' } })
  expect(screen.queryByRole('grid')).toBeNull()
  // The button is looked up only around the message, from two levels above its text.
  press(
    'Clear Filters',
    screen.getByText('No matching files found').parentElement?.parentElement as HTMLElement,
  )
  expect(rowTexts().map(([name]) => name)).toEqual(['Opticks', 'Letters', 'Walden'])
})

test('the trash lists its entries, and deletes them for good only after a confirmation', async () => {
  const [folder] = stores.workspaceStore.allFolderList
  if (folder) await stores.workspaceStore.softDeleteFolder(folder)
  const { trashData } = stores.dataStore
  show(<TrashPage />)
  // The folder is one entry. Opticks, which lies in it, does not appear as another.
  expect(trashData).toHaveLength(1)
  expect(rowTexts()).toEqual([['Optics', '--', 'Folder', 'Workspace']])

  const erase = async (answer: string) => {
    tick('Optics')
    press('Delete', screen.getByRole('toolbar'))
    // The ticks are cleared as soon as Delete is pressed, before the question is answered. That is
    // why each call has to tick the row again.
    expect(screen.queryByRole('toolbar')).toBeNull()
    press(answer, await screen.findByRole('dialog'))
    await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  }
  await erase('Cancel')
  expect(rowTexts()).toHaveLength(1)
  await erase('Delete')
  await waitFor(() => expect(screen.getByText('No content')).toBeTruthy())
})

test.each([
  [[40, 50], 94, 2],
  [[40, 50], 93, 1],
  [[40, 50, 20], 94, 1], // the count of the others needs room
  [[160], 80, 1],
])('of tags with the widths %j, %i pixels show %i whole', (widths, room, expected) => {
  // Widths of 40 and 50 make 90, and the gap between them takes 4 more, so 94 pixels hold both and
  // 93 only the first. A single tag of 160 counts as shown even in 80 pixels.
  expect(countFitting(widths, room)).toBe(expected)
})
