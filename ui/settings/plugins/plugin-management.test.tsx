// @vitest-environment jsdom
import { notifications } from '@mantine/notifications'
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PluginInstallReply } from '../../../bridge/plugins'
import { fakeHost } from '../../dev/fake-host'
import { FakePlugins, installed, listed } from '../../dev/fake-plugins'
import '../../dev/test-dom'

/**
 * One fake serves the whole file. Tests change its fields and answers in place, so beforeEach has
 * to put them back.
 */
const plugins = new FakePlugins()
const { answers } = plugins
const fake = fakeHost(answers)
// Both globals are set before the modules below are loaded. Static imports would be evaluated
// ahead of these assignments, which is why the imports are dynamic.
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel
const { StoresProvider } = await import('../../common/inject')
const { KitProvider } = await import('../../kit')
const { getPluginDescription, getPluginTitle } = await import('../../plugins')
const { stores } = await import('../../stores')
const { session } = await import('../../library')
const { TaskStore } = await import('../../tasks')
const { PluginManagement } = await import('./plugin-management')

/**
 * A shallow copy taken before any test replaces an answer; beforeEach writes these entries back
 * over the replaced ones.
 */
const originalAnswers = { ...answers }
/**
 * The path is what lets the page open a screen for a plugin. Without it, a selected plugin stays a
 * card in the list.
 */
const withScreen = { componentPath: '/components.js' }

beforeEach(() => {
  // A new queue, which is idle, starts its first task at once.
  stores.pluginStore.connectTasks(new TaskStore({ ...stores, host: fake.host }, session))
  Object.assign(plugins, { installed: [], list: [], config: {} })
  Object.assign(answers, originalAnswers)
  // Stands in for the compiler. It stores a module body under a global name and replies with that
  // name. When called, the body exports a component that renders only a text with the plugin's id,
  // which tests can look for.
  answers['compile-plugin-screen'] = (pluginId) => {
    const body = (_require: unknown, exports: object) =>
      Object.assign(exports, { default: () => `Screen of ${pluginId}` })
    Object.assign(globalThis, { slot: body })
    return 'slot'
  }
})
// Notifications live outside the rendered tree, so a toast from one test could otherwise be found
// by the next.
afterEach(() => notifications.clean())

/**
 * Loads the store before rendering, so that the data set by the test is there on the first render.
 * The page loads it once more on mount, and the async act lets that settle.
 */
async function open(aiPluginId?: string) {
  await stores.pluginStore.initData()
  const onPathChange = vi.fn()
  const page = (resetSignal: number) => (
    <KitProvider env="test">
      <StoresProvider value={stores}>
        <PluginManagement aiPluginId={aiPluginId} onPathChange={onPathChange} resetSignal={resetSignal} />
      </StoresProvider>
    </KitProvider>
  )
  const { rerender } = await act(async () => render(page(0)))
  // The signal goes from 0 to 1, so only the first reset after each open is a change that the page
  // notices.
  return { onPathChange, reset: () => rerender(page(1)) }
}

/**
 * Returns the titles in page order, and an empty array instead of an error when no card is left.
 */
const cards = () => screen.queryAllByRole('article').map((card) => card.getAttribute('aria-label'))
const card = (name: string) => within(screen.getByRole('article', { name }))
/**
 * The button's name goes on with the version and the description, so only its start is compared.
 * The name becomes part of a pattern and must not contain special characters.
 */
const opener = (name: string) => card(name).getByRole('button', { name: new RegExp(`^${name}`) })
/**
 * Leaves out the first button, which is the one that opens the card. Icon buttons are known by
 * their label, the others by their text.
 */
const actions = (name: string) =>
  card(name)
    .getAllByRole('button')
    .slice(1)
    .map((button) => button.getAttribute('aria-label') ?? button.textContent)

test('listed plugins come first, then imported ones, each with the actions of its state', async () => {
  // 1.0.11 is newer than 1.0.3 only if the parts are compared as numbers; compared as text, it
  // would be older and no update would show.
  plugins.list = [listed('Old', { version: '1.0.11' }), listed('Mineru'), listed('Absent'), listed('Ahead')]
  plugins.installed = [
    installed('Imported'),
    installed('Ahead', { version: '2.0.0' }),
    installed('Old', { version: '1.0.3' }),
  ]
  // Asks for a plugin that is listed but hidden, so the page has to drop the selection and show
  // the list.
  await open('Mineru')
  expect(cards()).toEqual(['Old', 'Absent', 'Ahead', 'Imported'])
  expect(['Old', 'Absent', 'Ahead', 'Imported'].map(actions)).toEqual([
    ['Generate Skill', 'Uninstall', 'Update'],
    ['Install'],
    ['Generate Skill', 'Uninstall'],
    ['Generate Skill', 'Uninstall'],
  ])
  card('Old').getByText('v1.0.3 → v1.0.11')
})

test('the category and the search narrow the list', async () => {
  // Each plugin can be found by a different field: the first by an id that its title does not
  // reveal, the second by its description. The blank category has to count as none.
  plugins.list = [
    listed('hidden-id', { title: 'Parser', category: 'pdfParse' }),
    listed('Voice', { category: 'tts', descriptionLangs: { en: 'Reads aloud' } }),
    listed('Loose', { category: ' ' }),
  ]
  await open()
  const search = (value: string) => {
    fireEvent.change(screen.getByRole('searchbox'), { target: { value } })
    return cards()
  }
  // The searches run in turn in the same field. The first also covers trimming and letter case,
  // and the last clears the field for the category steps below.
  expect([' HIDDEN', 'aloud', ''].map(search)).toEqual([['Parser'], ['Voice'], ['Parser', 'Voice', 'Loose']])

  fireEvent.click(screen.getByRole('combobox', { name: 'Category' }))
  const labels = screen.getAllByRole('option', { hidden: true }).map((option) => option.textContent)
  expect(labels).toEqual(['All Categories', 'Uncategorized (1)', 'Pdf Parse (1)', 'Tts (1)'])
  fireEvent.click(screen.getByText('Pdf Parse (1)'))
  // The elements are evaluated from left to right, so the cards are read before the search is
  // typed. The second result is empty because 'aloud' matches only a plugin outside the chosen
  // category.
  expect([cards(), search('aloud')]).toEqual([['Parser'], []])
  screen.getByText('No plugins found')
})

test.each([
  [{ zh_tw: '繁', zh: '简', en: 'English' }, '繁'],
  [{ zh_tw: ' ', zh: '简', en: 'English' }, '简'],
  [{ ja: '日', en: 'English' }, 'English'],
  [{ ja: '日' }, 'plain'],
])('Traditional Chinese reads the texts %j as %s', (texts, expected) => {
  // Title and description get the same texts, so one expectation covers both. The order is
  // Traditional Chinese, Simplified Chinese, English, then the plain field. A blank text is passed
  // over, and Japanese is not used even if it is the only one.
  const record = { title: 'plain', titleLangs: texts, description: 'plain', descriptionLangs: texts }
  expect([getPluginTitle(record, 'zh_tw'), getPluginDescription(record, 'zh_tw')]).toEqual([
    expected,
    expected,
  ])
})

test('without any plugin the page offers the import, and tells why one failed', async () => {
  // The host answers normally but reports a failure, so this covers the reply branch and not the
  // catch.
  answers['plugin.importAIPlugin'] = () => ({ success: false, error: 'Manifest not found' })
  await open()
  await screen.findByText('No plugins yet')
  fireEvent.click(screen.getByRole('button', { name: 'Import Plugin' }))
  await screen.findByText('Manifest not found')
})

test('a running update shows its progress, and a failed one its reason', async () => {
  plugins.list = [listed('A')]
  // Holds the resolver of the pending update, so that the test decides when the installation ends.
  // The empty function only fills the variable until the request is made.
  let finish = (_: PluginInstallReply) => {}
  answers['plugin.updateAIPlugin'] = () =>
    new Promise((resolve) => {
      finish = resolve
    })
  await open()
  fireEvent.click(card('A').getByRole('button', { name: 'Install' }))
  // Lets pending promises run, so that the update has been requested before any progress is
  // pushed.
  await act(async () => {})
  // Pushes one progress message as the host would, with the percentage as text and the plugin's id
  // as the signal, and returns what the bar then shows.
  const shownFor = (percentage: string) => {
    act(() =>
      fake.push('renderer-message', { type: 'plugin-update:progress', data: { signalId: 'A', percentage } }),
    )
    return card('A').getByRole('progressbar').textContent
  }
  // 63.50 is rounded to 64, while a negative value means an unknown size and shows no number.
  expect(['63.50', '-1.00'].map(shownFor)).toEqual(['64%', ''])

  finish({ success: false, error: 'Wrong digest' })
  await screen.findByText('Wrong digest')
  // The install button is back once the task is no longer active, so the user can try again.
  await card('A').findByRole('button', { name: 'Install' })
})

test('a plugin that is asked for has the focus until it is installed; then its screen opens', async () => {
  plugins.list = [listed('A'), listed('B', withScreen)]
  const { onPathChange, reset } = await open('B')
  // B is wanted but not installed, so it cannot open yet and its card takes the focus in the list.
  expect(document.activeElement).toBe(opener('B'))

  fireEvent.click(card('B').getByRole('button', { name: 'Install' }))
  // Nothing is clicked after the installation. The selection still names B, so its screen opens as
  // soon as the entry counts as installed.
  await screen.findByText('Screen of B')
  expect(onPathChange).toHaveBeenLastCalledWith([{ label: 'B', onClick: expect.any(Function) }])
  // Comparing the whole filtered list also proves that the visit was reported only once.
  expect(fake.requests.filter(([name]) => name === 'app.pageTrack')).toEqual([['app.pageTrack', 'B-setting']])

  // The wanted plugin stays the same and only the signal changes, which must lead to the list and
  // not back to B. Leaving the screen also clears the path.
  reset()
  expect(cards()).toEqual(['A', 'B'])
  expect(onPathChange).toHaveBeenLastCalledWith([])
})

test('a failed uninstall keeps the card and tells why', async () => {
  plugins.installed = [installed('A')]
  answers['plugin.uninstallAIPlugin'] = () => Promise.reject(new Error('Folder in use'))
  await open()
  fireEvent.click(card('A').getByRole('button', { name: 'Uninstall' }))
  // The card and the dialog both have a button with this name, so the search is limited to the
  // dialog.
  fireEvent.click(within(await screen.findByRole('dialog')).getByRole('button', { name: 'Uninstall' }))
  await screen.findByText('Folder in use')
  card('A').getByText('Installed')
})
