// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { useState } from 'react'
import { useLocation, useParams } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import '../../dev/test-dom'
import { KeptPages } from './kept-pages'

/**
 * Both are replaced before each test, so helpers read them when they are called and `open` must
 * run inside a test.
 */
let library: FakeLibrary
let fake: ReturnType<typeof fakeHost>
/** The ids of the documents whose pages were mounted, once for each time. */
const mounted: string[] = []

beforeEach(() => {
  // The stores are created once per module. With the registry emptied, the dynamic imports in
  // `open` give each test its own `tabsStore` and `eventBus`.
  vi.resetModules()
  // The tests share one jsdom window, so storage and address would otherwise carry over into the
  // next test.
  sessionStorage.clear()
  location.hash = ''
  mounted.length = 0
  library = new FakeLibrary('one', 'two')
  // Requests are answered by name, and later entries override those of the library. The language
  // `en` yields the accessible names that the queries use, such as "Open tabs" and "Close tab".
  fake = fakeHost({
    ...library.answers,
    'setting.getSetting': () => ({ language: 'en' }),
    'setting.changeLanguage': () => undefined,
    'app.actionTrack': () => undefined,
    'app.startServer': () => '',
    openFolderDialog: () => true,
  })
  // Set before `open` imports the app, whose modules may use these globals while they load.
  globalThis.SIVU = fake.host
  globalThis.hostChannel = fake.hostChannel
})
// A tab list left in the document would make `getByRole` find two and throw.
afterEach(cleanup)

/**
 * Shows its own address, so a test can wait for a page and find it by that text, even behind
 * another tab.
 */
function Reader() {
  const { fileId = '' } = useParams()
  const { pathname } = useLocation()
  // The initializer runs at mounting and not on later renders, so an id that appears twice means
  // that its page was mounted again.
  useState(() => mounted.push(fileId))
  if (fileId === 'broken') throw new Error('This document is damaged')
  return <p>{pathname}</p>
}

/** The window with a reader of our own for PDF files. */
async function open() {
  const [{ mainRoutes }, { PageCode }] = await Promise.all([
    import('../routes/table'),
    import('../../kit/pages/page'),
  ])
  // Goes in front of the table's own routes, and before the second group of imports, so that the
  // app finds it even if it reads the table while loading.
  mainRoutes.unshift({ path: 'pdf-reader/:fileId', component: new PageCode(async () => Reader) })
  const [{ KitProvider }, { App }, navigation, tabPages, { stores }, { eventBus }] = await Promise.all([
    import('../../kit'),
    import('../start/app'),
    import('../../navigation'),
    import('./tab-pages'),
    import('../../stores'),
    import('../../common/events'),
  ])
  render(
    <KitProvider env="test">
      <App />
    </KitProvider>,
  )
  await screen.findByRole('tab', { name: 'Home' })
  // Returns the record that the library holds rather than the argument, so it includes whatever
  // `addFiles` filled in. Fields in `more` override the defaults.
  const file = (fileId: string, more = {}) => {
    library.addFiles('one', { fileId, name: fileId, ...more })
    return library.shelf('one').files.find((one) => one.fileId === fileId) as never
  }
  // Opens the documents one by one and waits for each page, so the new tabs stand in the order of
  // the arguments.
  const show = async (...fileIds: string[]) => {
    for (const fileId of fileIds) {
      expect(await navigation.navigateToReader(file(fileId))).toBe(true)
      await screen.findByText(`/sivu/pdf-reader/${fileId}`)
    }
  }
  // Tests must take stores and functions from here: a static import would belong to another copy
  // of the modules.
  return { ...navigation, ...tabPages, ...stores, eventBus, file, show }
}

const strip = () => within(screen.getByRole('tablist', { name: 'Open tabs' }))
const tabs = () =>
  strip()
    .getAllByRole('tab')
    .map((tab) => tab.textContent)
const tab = (name: string) => strip().getByRole('tab', { name })
/**
 * `getByRole` throws unless exactly one tab matches, so this also checks that a single tab is
 * selected.
 */
const activeTab = () => strip().getByRole('tab', { selected: true }).textContent

test('a page stays mounted behind its tab, sees its own address, and is there again at once', async () => {
  const { show } = await open()
  await show('a', 'b')
  // Taken while `b` covers it. The same element must later be the active one, which a newly
  // mounted page could not be.
  const page = screen.getByText('/sivu/pdf-reader/a')
  expect(tabs()).toEqual(['Home', 'a', 'b'])

  fireEvent.click(tab('a'))
  expect(activeTab()).toBe('a')
  expect(page.closest('[data-active]')).not.toBeNull()
  expect(screen.getByText('/sivu/pdf-reader/b').closest('[data-active]')).toBeNull()
  await show('b')
  expect(tabs()).toEqual(['Home', 'a', 'b'])
  expect(mounted).toEqual(['a', 'b'])
})

test('of nineteen pages the one shown longest ago goes', () => {
  const pages = new KeptPages()
  const show = (address: number, cache = true) => pages.show({ address: `${address}`, cache, element: null })
  // Addresses 0 to 17 fill the 18 places. Showing 0 again makes 1 the oldest, so 18 pushes out 1
  // and not 0.
  for (let address = 0; address < 18; address++) show(address)
  show(0)
  show(18)
  expect(pages.pages).toHaveLength(18)
  expect([pages.get('0'), pages.get('1')]).toEqual([expect.anything(), undefined])
  // By age alone, 20 would push out an older page and 19 would stay. It goes because it was shown
  // with `cache` off.
  show(19, false)
  show(20)
  expect(pages.get('19')).toBeUndefined()
})

test('closing the active tab shows the last one, closing another changes nothing else', async () => {
  const { show } = await open()
  await show('a', 'b', 'c')
  fireEvent.click(tab('a'))
  // Button 1 is the middle one. `a` is active, so closing `b` must not navigate.
  fireEvent(tab('b'), new MouseEvent('auxclick', { bubbles: true, button: 1 }))
  expect([tabs(), activeTab()]).toEqual([['Home', 'a', 'c'], 'a'])
  // This closes the active `a`. No active tab remains, so `closeTabPages` shows the last one, `c`.
  fireEvent.keyDown(window, { key: 'w', ctrlKey: true })
  expect([tabs(), activeTab()]).toEqual([['Home', 'c'], 'c'])
  fireEvent.click(screen.getByRole('button', { name: 'Close tab' }))
  expect([tabs(), activeTab(), location.hash]).toEqual([['Home'], 'Home', '#/sivu/home'])
  // `fireEvent` returns false when a handler called `preventDefault`, which must happen even
  // though a menu tab can't be closed.
  expect(fireEvent.keyDown(window, { key: 'w', ctrlKey: true })).toBe(false) // Otherwise the window would close.
  expect(tabs()).toEqual(['Home'])
  expect(screen.queryByText(/pdf-reader/)).toBeNull()
})

// The target's index is taken before the dragged tab is removed. For `a` onto `c` that is 3:
// without `a` the list is Home, b, c, and inserting at 3 puts `a` behind `c`. For `c` onto `a` it
// is 1, so `c` lands before `a`.
test.each([
  ['a', 'c', ['Home', 'b', 'c', 'a']],
  ['c', 'a', ['Home', 'c', 'a', 'b']],
  ['b', 'b', ['Home', 'a', 'b', 'c']],
])('%s dragged onto %s', async (dragged, target, expected) => {
  const { show } = await open()
  await show('a', 'b', 'c')
  // `onDragStart` sets `effectAllowed` on this object, so the event has to carry one.
  const dataTransfer = {}
  fireEvent.dragStart(tab(dragged), { dataTransfer })
  fireEvent.dragOver(tab(target), { dataTransfer })
  fireEvent.drop(tab(target), { dataTransfer })
  expect(tabs()).toEqual(expected)
})

test('keys go through the tabs and move them', async () => {
  const { show } = await open()
  await show('a', 'b')
  // Both ends wrap around. From `b` at index 2 of three tabs, (2 + 1) % 3 is 0, Home. Back from
  // there, (0 - 1) % 3 is -1, which `at` reads as the last tab.
  fireEvent.keyDown(window, { key: 'Tab', ctrlKey: true })
  expect(activeTab()).toBe('Home')
  fireEvent.keyDown(window, { key: 'Tab', ctrlKey: true, shiftKey: true })
  expect(activeTab()).toBe('b')
  fireEvent.keyDown(tab('b'), { key: 'ArrowLeft', ctrlKey: true, shiftKey: true })
  expect(tabs()).toEqual(['Home', 'b', 'a'])
  tab('b').focus()
  // Without Ctrl+Shift the arrow moves only the focus; `b` stays the active tab.
  fireEvent.keyDown(tab('b'), { key: 'ArrowLeft' })
  expect(document.activeElement).toBe(tab('Home'))
  fireEvent.keyDown(tab('a'), { key: 'Delete' })
  expect(tabs()).toEqual(['Home', 'b'])
})

test('each open document has its place in the layout, before its page mounts and through visits to the menu pages', async () => {
  const { show } = await open()
  await show('a')
  const place = document.getElementById('primary-view-a')
  expect(place?.closest('#reader-containers')).not.toBeNull()
  fireEvent.click(tab('Home'))
  // On a menu page no element has this id, yet the document's place must stay connected. The check
  // with `toBe(place)` below requires the same node, not an equal one.
  expect(document.getElementById('reader-containers')).toBeNull()
  expect(place?.isConnected).toBe(true)
  fireEvent.click(tab('a'))
  expect(document.getElementById('primary-view-a')).toBe(place)
  expect(document.getElementById('reader-containers')).not.toBeNull()
})

test('tabs follow their documents: renamed, deleted, left behind in another workspace', async () => {
  const { show, dataStore, workspaceStore, eventBus } = await open()
  await show('a', 'b', 'c')
  await dataStore.initData()
  await dataStore.updateFileData({ name: 'Renamed' }, 'a')
  await screen.findByRole('tab', { name: 'Renamed' })
  fireEvent.click(tab('Home'))
  // One address with a tab is enough for `closeTabPages` to go on; the unknown one is ignored.
  // Home is active and stays so.
  eventBus.emit('need:change:tab', ['/sivu/pdf-reader/nowhere', '/sivu/pdf-reader/c'])
  await vi.waitFor(() => expect([tabs(), activeTab()]).toEqual([['Home', 'Renamed', 'b'], 'Home']))
  fireEvent.click(tab('Renamed'))
  eventBus.emit('need:change:tab', ['/sivu/pdf-reader/a'])
  await vi.waitFor(() => expect([tabs(), activeTab()]).toEqual([['Home', 'b'], 'b']))

  const other = workspaceStore.getWorkspaceFromId('two')
  // Should `two` not be found, `b` would keep its tab and the last check would fail, so the
  // condition can't hide a problem.
  if (other) await workspaceStore.selectCurrentWorkspace(other)
  expect(tabs()).toEqual(['Home'])
})

test('a folder shares the tab of the menu pages and keeps its own name there', async () => {
  const { tabsStore } = await open()
  const { navigate } = await import('../../common/navigate')
  // The name equals a key of `MENU_I18N`. `tabLabel` leaves it untranslated because the tab has a
  // `folderId`.
  navigate('/sivu/home/f', { state: { title: 'trash', folderId: 'f' } })
  await vi.waitFor(() => expect(tabs()).toEqual(['trash']))
  fireEvent.click(screen.getByRole('link', { name: 'Home' }))
  await vi.waitFor(() => expect(tabs()).toEqual(['Home']))
  // A `folderId` left behind would make `tabLabel` treat the titles of menu pages as names.
  expect(tabsStore.activeTab?.folderId).toBeUndefined()
})

test('a page that fails leaves the others alone', async () => {
  // React logs errors thrown while rendering, which would clutter the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  const { navigateToReader, file } = await open()
  // `show` can't be used here, since it waits for an address that this page never renders.
  await navigateToReader(file('broken'))
  await screen.findByText('This document is damaged')
  expect(tabs()).toEqual(['Home', 'broken'])
})

test('a document that is gone is not opened; one without a reader opens outside the window', async () => {
  const { navigateToReader, file } = await open()
  library.disk.clear()
  // The path replaces the one in the record and names a file that the library doesn't have.
  expect(await navigateToReader({ ...(file('x') as object), path: '/pdf/gone/gone.pdf' } as never)).toBe(
    false,
  )
  expect(
    await navigateToReader(file('old', { classify: 'document', ext: '.doc', path: '/document/old/o.doc' })),
  ).toBe(true)
  expect(await navigateToReader(file('tool', { classify: 'unknown', path: '/unknown/tool/t.exe' }))).toBe(
    true,
  )
  const opened = fake.requests.filter(([name]) => name === 'openFolderDialog').map(([, path]) => path)
  const [{ path: folder = '' } = {}] = library.workspaces
  // Joined to the path of `t.exe`, the `..` leads to its folder, `/unknown/tool`, so the file
  // itself is not opened.
  expect(opened).toEqual([
    [folder, '/document/old/o.doc'],
    [folder, '/unknown/tool/t.exe', '..'],
  ])
  expect(tabs()).toEqual(['Home'])
})
