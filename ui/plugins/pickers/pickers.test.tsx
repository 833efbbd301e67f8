// @vitest-environment jsdom
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { observer } from 'mobx-react-lite'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { fakeHost } from '../../dev/fake-host'
import { FakePlugins, installed, listed } from '../../dev/fake-plugins'
import '../../dev/test-dom'

const plugins = new FakePlugins()
const fake = fakeHost(plugins.answers)
// Static imports run before any statement of a module, so the code that needs this global is
// imported dynamically below it.
globalThis.SIVU = fake.host
const { customEvents, eventBus } = await import('../../common/events')
const { KitProvider } = await import('../../kit')
const {
  collectPdfParsePluginOptions,
  isAsrPluginService,
  PdfParsePluginSelector,
  PluginStore,
  usePdfParsePluginSelection,
} = await import('..')

/**
 * Categories are split at commas, trimmed and lower-cased, so this record matches both the PDF
 * options and the speech check.
 */
const parser = { category: 'ASR, pdfParse' }
/** What `exec` returns, by plugin id and method. */
let methods: Record<string, Record<string, unknown>>

// The same `plugins` object is emptied, not replaced, because the fake host was built with its
// `answers`.
beforeEach(() => {
  Object.assign(plugins, { installed: [], list: [], config: {} })
  methods = {}
  // A test may enter a promise as the answer to hold a reply back. A method without an entry gives
  // a failed reply, which `checkAvailability` turns into the action 'configure'.
  plugins.answers['plugin.exec'] = async (id, method) => {
    const data = await methods[id]?.[method]
    return data ? { success: true, data } : { success: false, error: { message: 'Plugin method not found' } }
  }
})

/**
 * Tests fill `plugins` before they call this, since the store is loaded here once.
 */
async function loadStore() {
  const store = new PluginStore(fake.host, fake.hostChannel, { settings: {} })
  await store.initData()
  return store
}

async function openPicker() {
  const store = await loadStore()
  // The selection hook reads the store while rendering, so the component must be an observer to
  // follow its changes.
  const Panel = observer(() => {
    const selection = usePdfParsePluginSelection(store)
    return (
      <>
        <PdfParsePluginSelector selection={selection} />
        <output>{selection.availabilityLoading ? 'checking' : String(selection.isReady)}</output>
      </>
    )
  })
  render(
    <KitProvider env="test">
      <Panel />
    </KitProvider>,
  )
  // The rows exist only while the list is open, so the helpers below need this click first.
  fireEvent.click(trigger())
  return store
}

const trigger = () => screen.getByRole('combobox', { name: 'Select plugin' })
const option = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
/**
 * A row holds the option's button at index 0 and its shortcut at index 1.
 */
const shortcut = (name: string) =>
  within(option(name).parentElement as HTMLElement).getAllByRole('button')[1] as HTMLElement
const shortcutName = (name: string) => shortcut(name).getAttribute('aria-label')
/**
 * An `output` element has the role "status" by itself.
 */
const readiness = () => screen.getByRole('status').textContent

test('options are the matching plugins of this platform, installed ones first', async () => {
  // ListedForWindows has no platforms of its own, so it takes win32 from its list entry and drops
  // out. Mineru is excluded by id, Voice by category.
  plugins.installed = [
    installed('Zed', { ...parser, platforms: [] }),
    installed('Disabled', parser),
    installed('DisabledUnlisted', parser),
    installed('ListedForWindows', { ...parser, platforms: [] }),
    installed('Mineru', parser),
    installed('Voice', { category: 'tts' }),
  ]
  plugins.list = [
    listed('Disabled', parser),
    listed('Anywhere', parser),
    listed('Mac', { ...parser, platforms: ['darwin'] }),
    listed('ListedForWindows', { ...parser, platforms: ['win32'] }),
  ]
  // A disabled plugin remains an option only through its list entry, so Disabled stays as not
  // installed and DisabledUnlisted vanishes.
  plugins.config = { disablePlugins: { Disabled: true, DisabledUnlisted: true } }
  // Zed leads although its name sorts last, because names are compared only between options with
  // equal `installed`.
  expect(collectPdfParsePluginOptions(await loadStore())).toMatchObject([
    { id: 'Zed', installed: true, isOnline: false },
    { id: 'Anywhere', installed: false, isOnline: true },
    { id: 'Disabled', installed: false, isOnline: false },
  ])
})

test('categories decide whether a plugin recognises speech; without any, its features do', () => {
  const records = [
    parser,
    { category: 'tts', features: ['speech'] },
    { category: '', features: ['Transcript'] },
    {},
  ]
  // The second record has a category, so its feature "speech" is not looked at. The third has an
  // empty one, so "Transcript" counts. The last has no words at all.
  expect(records.map(isAsrPluginService)).toEqual([true, false, true, false])
})

test('each shortcut says what its plugin lacks, and follows downloads and settings', async () => {
  plugins.installed = [installed('A', parser), installed('B', parser)]
  plugins.list = [listed('C', parser)]
  // A is selected as the first installed option and refuses, B has a model that is not installed,
  // and C is only listed.
  methods = { A: { checkAvailability: { available: false } }, B: { getModels: [{ id: 'layout' }] } }
  const store = await openPicker()
  const names = () => ['A', 'B', 'C'].map(shortcutName)
  await expect.poll(names).toEqual(['Configure', 'Install', 'Install'])
  expect([readiness(), option('C').disabled]).toEqual(['false', true])

  // An empty answer counts as available, since only `available: false` refuses.
  methods = { A: { checkAvailability: {} }, B: { getModels: [{ id: 'layout', installed: true }] } }
  // New answers are seen only when the plugins are asked again: this event reloads the models, and
  // the settings change repeats A's check.
  act(() => eventBus.emit(customEvents.modelDownloadCompleted, { modelValue: 'layout', filePath: '' }))
  await act(() => store.updatePluginConfig('A', { key: 'k' }))
  await expect.poll(names).toEqual(['Plugin settings', 'Plugin settings', 'Install'])
  await expect.poll(readiness).toBe('true')

  const shown = vi.fn()
  onTestFinished(eventBus.on(customEvents.showSetting, shown))
  fireEvent.click(shortcut('C'))
  expect(shown).toHaveBeenCalledWith({ tab: 'aiPlugin', aiPluginId: 'C' })
  // The shortcut of C opens its settings without choosing it.
  expect(trigger().textContent).toBe('A')
})

test('another plugin is chosen by keyboard, and the late answer of the first is dropped', async () => {
  plugins.installed = [installed('A', parser), installed('B', parser)]
  let answerForA = (_: unknown) => {}
  methods = {
    A: {
      checkAvailability: new Promise((resolve) => {
        // The promise runs this at once, so `answerForA` is the real resolver before the picker
        // opens.
        answerForA = resolve
      }),
    },
    B: { checkAvailability: {} },
  }
  await openPicker()
  expect(readiness()).toBe('checking')

  // Focus starts outside the list at index -1, so three steps lead to 0 (A), 1 (its shortcut) and
  // 2 (B).
  for (const _ of ['A', 'its shortcut', 'B']) fireEvent.keyDown(trigger(), { key: 'ArrowDown' })
  fireEvent.click(document.activeElement as HTMLElement)
  expect([trigger().textContent, document.activeElement]).toEqual(['B', trigger()])
  await expect.poll(readiness).toBe('true')
  // Choosing B ran the effect's cleanup for A, so this answer must not change the state.
  await act(async () => answerForA({ available: false }))
  expect(readiness()).toBe('true')
})

test('without any plugin the list leads to the plugin page', async () => {
  await openPicker()
  const shown = vi.fn()
  onTestFinished(eventBus.on(customEvents.showSetting, shown))
  fireEvent.click(option('Open Plugin Management'))
  expect(shown).toHaveBeenCalledWith({ tab: 'aiPlugin' })
})
