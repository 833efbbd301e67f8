// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CodedError } from '../../base/errors/coded-error'
import { customEvents, eventBus } from '../common/events'
import { type Answers, fakeHost } from '../dev/fake-host'
import { FakeLibrary } from '../dev/fake-library'
import '../dev/test-dom'
import { findRouteByAbsolutePath } from './routes/lookup'
import { restoreStuckBodyPointerEvents } from './start/stuck-pointer-lock'
import { translateTabTitle } from './tabs/titles'

/**
 * Built anew before each test, so the recorded requests and messages of one test never count in
 * the next.
 */
let fake: ReturnType<typeof fakeHost>
/**
 * Tests change this object after the host has been built from it, as the retry test does, so the
 * host has to look up an answer at each request. A changed answer stays for later tests, which is
 * why each test that opens the window sets the settings first.
 */
const answers: Answers = {
  ...new FakeLibrary().answers,
  'app.actionTrack': () => undefined,
  'app.startServer': () => '',
  'setting.changeLanguage': () => undefined,
}

beforeEach(() => {
  // Without the reset, the imports in open() would return cached modules and with them the stores
  // of the previous test. Modules imported at the top of the file are not affected.
  vi.resetModules()
  vi.spyOn(console, 'error').mockReturnValue()
  fake = fakeHost(answers)
  globalThis.SIVU = fake.host
  globalThis.hostChannel = fake.hostChannel
  document.body.innerHTML = '<div class="app-startup-loading"></div>'
  // The tests share one jsdom window, so the address left by the previous test has to be cleared.
  location.hash = ''
})
afterEach(cleanup)

/**
 * A missing mark also counts as shown, because undefined differs from 'none'. The mark therefore
 * has to be in the document before a test relies on this.
 */
const markIsShown = () =>
  document.querySelector<HTMLElement>('.app-startup-loading')?.style.display !== 'none'

/** Imports the modules anew, since the window's stores live as long as their page. */
async function open() {
  const [{ KitProvider }, { App }, { listen }, { stores }] = await Promise.all([
    import('../kit'),
    import('./start/app'),
    import('./start/start-up'),
    import('../stores'),
  ])
  listen(stores)
  render(
    <KitProvider env="test">
      <App />
    </KitProvider>,
  )
}

test('the start mark stays until the stores have loaded; then the home page is shown and the host is told once', async () => {
  // Keeps the settings pending until the test calls answer(). The empty function only fills the
  // variable until the request puts the promise's resolve in its place.
  let answer = (_: object) => {}
  answers['setting.getSetting'] = () => new Promise((resolve) => (answer = resolve))
  await open()
  // Waiting for this request proves that loading is under way, so the checks below do not pass
  // merely because nothing has started yet.
  await vi.waitFor(() => expect(fake.requests).toContainEqual(['file.getLibraryIndex']))
  expect(markIsShown()).toBe(true)
  expect(fake.messages).toEqual([])

  answer({ language: 'zh', themeSource: 'dark' })
  await screen.findByText('暂无文档')
  expect(markIsShown()).toBe(false)
  expect(location.hash).toBe('#/sivu/home')
  expect(document.documentElement.className).toBe('dark')
  expect(fake.messages).toEqual([['window-ready']])
  expect(fake.requests).toContainEqual(['app.actionTrack', 'App Opened'])

  fake.push('renderer-message', { type: 'setting:change', data: { language: 'ja', themeSource: 'light' } })
  await screen.findByText('文書がありません')
  expect(document.documentElement.className).toBe('light')
  // Still the one message from the start: rendering again for a new language or theme must not
  // announce the window a second time.
  expect(fake.messages).toHaveLength(1)
})

test('a failed start says so and can be tried again', async () => {
  answers['setting.getSetting'] = () => Promise.reject(new Error('The host is gone'))
  await open()
  await screen.findByText('The host is gone')
  expect(markIsShown()).toBe(false)
  // Replaced while the error is on screen, so the retry has to ask the host again instead of
  // reusing the failed promise.
  answers['setting.getSetting'] = () => ({ language: 'en' })
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await screen.findByText('No documents')
})

test('an unhandled rejection is reported once, with the text for its code', async () => {
  answers['setting.getSetting'] = () => ({ language: 'en' })
  await open()
  await screen.findByText('No documents')
  // The event is fired by hand because a real unhandled rejection would make Vitest fail the run.
  const reject = (reason: Error) =>
    fireEvent(window, Object.assign(new Event('unhandledrejection'), { reason }))
  reject(new Error('No dialog program'))
  // A second Error object with the same message: the single match below shows that equal reports
  // are merged by their content, not by identity.
  reject(new Error('No dialog program'))
  expect(await screen.findAllByText('No dialog program')).toHaveLength(1)
  reject(new CodedError('diskFull', {}))
  await screen.findByText("This computer's disk is full.")
})

// An unknown page below /sivu, an unknown root, an address one segment too deep for
// home/:folderId, and the parent route, whose own redirect keeps the query.
test.each(['#/sivu/nowhere', '#/elsewhere', '#/sivu/home/a/b', '#/sivu?x=1'])(
  '%s leads home',
  async (hash) => {
    answers['setting.getSetting'] = () => ({ language: 'en' })
    location.hash = hash
    await open()
    await screen.findByText('No documents')
    expect(location.hash).toBe(hash.includes('?') ? '#/sivu/home?x=1' : '#/sivu/home')
  },
)

test('routes are found by address, then by the kind of tab; the state lies over them', () => {
  expect(findRouteByAbsolutePath('/sivu/home', { title: 'Mine' })).toMatchObject({
    target: 'home',
    title: 'Mine',
  })
  // No route has this address, so the target given in the state decides.
  expect(findRouteByAbsolutePath('/sivu/other', { target: 'home' })?.absolutePath).toBe('/sivu/home')
  expect(findRouteByAbsolutePath('/sivu')?.children).toBeDefined()
  expect(findRouteByAbsolutePath('/sivu/unknown')).toBeUndefined()
})

// Keys are translated for menu pages only, so 'home' becomes 'Home' in one case and stays as it is
// in the other. A key without a text is shown unchanged, and a blank title falls back to
// 'Untitled'.
test.each([
  ['home', true, 'Home'],
  ['sivu190', true, 'Trash'],
  ['Wiki', true, 'Wiki'],
  ['sivu99999', true, 'sivu99999'],
  ['', true, 'Untitled'],
  ['home', false, 'home'],
  ['  ', false, 'Untitled'],
])('tab title %j, menu %s', async (title, isMenu, expected) => {
  const { storeMessage } = await import('../common/texts')
  expect(translateTabTitle(storeMessage, title, isMenu)).toBe(expected)
})

test('a pointer lock goes only when no open layer needs it', () => {
  const { body } = document
  body.style.pointerEvents = 'none'
  body.innerHTML = '<div role="dialog" data-state="open"></div>'
  restoreStuckBodyPointerEvents()
  expect(body.style.pointerEvents).toBe('none')
  // A closed layer may still be in the document, so its state matters and not its presence.
  body.innerHTML = '<div role="dialog" data-state="closed"></div>'
  restoreStuckBodyPointerEvents()
  expect(body.style.pointerEvents).toBe('')
})

test('a listener that throws does not stop the next one', () => {
  vi.stubGlobal('reportError', vi.fn())
  const listener = vi.fn()
  const broken = () => {
    throw new Error('broken')
  }
  // Registered first, so that it throws before the other listener has had its turn.
  eventBus.on(customEvents.HideSideBar, broken)
  eventBus.on(customEvents.HideSideBar, listener)
  eventBus.emit(customEvents.HideSideBar, { hide: true })
  eventBus.off(customEvents.HideSideBar, broken)
  eventBus.off(customEvents.HideSideBar, listener)
  // Both listeners are gone by now, so this emit must add nothing to the counts checked below.
  eventBus.emit(customEvents.HideSideBar, { hide: true })
  expect(listener).toHaveBeenCalledExactlyOnceWith({ hide: true })
  expect(reportError).toHaveBeenCalledOnce()
})
