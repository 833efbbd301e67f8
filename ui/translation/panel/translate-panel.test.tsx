// @vitest-environment jsdom
import '../../dev/test-dom'
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { host, hostChannel } from '../../common/host'
import { type Stores, StoresProvider } from '../../common/inject'
import { SettingStore } from '../../common/setting-store'
import { KitProvider } from '../../kit'
import { TranslatePanel, type TranslatePanelProps } from './translate-panel'

// One service id is the beginning of the other, so a careless prefix match on stored keys would
// mix up their translations. Vitest moves this call above the imports, which is why the factory
// loads its helpers itself.
vi.mock('../../common/host', async () => {
  const { fakeHost } = await import('../../dev/fake-host')
  const { fakeService } = await import('../../dev/fake-chats')
  const data = ['my-service', 'my'].map((id) => ({ ...fakeService, id, name: `Service ${id}` }))
  return fakeHost({
    'agent.getServices': () => ({ success: true, data }),
    'setting.changeSetting': () => ({}),
    'file.getTranslatePanelState': () => ({ glossaryDraft: '', enabled: false, updatedAt: 0 }),
    'file.saveTranslatePanelState': () => undefined,
  })
})

/**
 * Only the first belongs in the menu: the second also declares AImodel, and the third is left out
 * although its category would admit it.
 */
const manifests = [
  { pluginId: 'GoogleAI', title: 'Plain translator', category: 'Translation' },
  { pluginId: 'Chat', title: 'Chat plugin', features: ['translate', 'AImodel'] },
  { pluginId: 'PDF2ZH', title: 'PDF plugin', category: 'translation' },
]

/**
 * Renders the panel with the given props over the defaults, and returns a function that clicks the
 * start button and resolves to the parameters passed to `startTranslate`.
 */
function showPanel(props: Partial<TranslatePanelProps<unknown>>, settings = {}) {
  const pluginStore = {
    mainConfig: new Map(manifests.map((one) => [one.pluginId, one])),
    isDisabled: () => false,
  }
  const settingStore = new SettingStore(host, hostChannel)
  Object.assign(settingStore.settings, settings)
  // Just the two stores that this panel reads are supplied, which the cast hides from the type
  // checker.
  const stores = { pluginStore, settingStore } as unknown as Stores
  const startTranslate = vi.fn()
  render(
    <KitProvider env="test">
      <StoresProvider value={stores}>
        <TranslatePanel curFile={{ fileId: 'f' }} startTranslate={startTranslate} {...props} />
      </StoresProvider>
    </KitProvider>,
  )
  return async (label = 'Translate') => {
    fireEvent.click(screen.getByRole('button', { name: label }))
    // The panel loads the glossary before it starts, so the call comes later than the click. An
    // empty call list pops undefined, which keeps the wait going.
    return (await vi.waitUntil(() => startTranslate.mock.calls.pop()))[0]
  }
}

/**
 * Waits for the element, since menus and dialogs appear some time after the click that opens them.
 */
const click = async (role: string, name: string | RegExp) =>
  fireEvent.click(await screen.findByRole(role, { name }))
/**
 * A key is the target language, the service id and the unit: two units are stored for "my-service"
 * and one for "my".
 */
const translateContents = new Map(
  ['zh_cn-my-service-1', 'zh_cn-my-service-2', 'zh_cn-my-1'].map((key) => [key, []]),
)

test.each([
  [8, '25%', 'Translate', false],
  [2, '100%', 'Retranslate', true],
])(
  'two of %i units stand at %s, and only a whole translation is made anew',
  async (count, percent, label, forceRetranslate) => {
    // Units "1" and "2" are stored, so 8 units give 25% and 2 units give 100%.
    const unitIds = Array.from({ length: count }, (_, index) => String(index + 1))
    const start = showPanel({ translateContents, unitIds })
    await screen.findByText(percent)
    // The spaces around the term are expected to be gone from the parameters.
    fireEvent.change(screen.getByRole('textbox', { name: 'Terminology' }), { target: { value: ' a => b ' } })
    expect(await start(label)).toMatchObject({
      translateId: 'zh_cn-my-service',
      glossary: 'a => b',
      forceRetranslate,
    })
  },
)

test('only translation plugins are offered, and one without terminology gets no glossary', async () => {
  // The glossary given here must not reach a plugin that cannot use it.
  const start = showPanel({ translateParams: { glossary: 'a => b' } })
  // The button is enabled once the services have arrived and a source is resolved.
  await vi.waitUntil(() => !screen.getByRole<HTMLButtonElement>('button', { name: 'Translate' }).disabled)
  await click('button', 'Translation Source')
  await click('menuitem', /Plain translator/)
  expect(screen.queryByText(/Chat plugin|PDF plugin/)).toBeNull()
  expect(await start()).toMatchObject({
    pluginId: 'GoogleAI',
    isPlugin: true,
    useGlossary: false,
    glossary: '',
  })
})

test('without the service of the last translation, another one can be chosen', async () => {
  // The remembered id matches neither service, so no source is resolved and the button stays
  // disabled until the user picks one.
  const start = showPanel({}, { agentTranslateCached: { serviceId: 'deleted', modelId: 'm' } })
  await click('button', 'Translation Source')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Translate' }).disabled).toBe(true)
  await click('menuitem', 'Service my')
  expect(await start()).toMatchObject({ serviceId: 'my' })
})

test('deleting a translation spares that of a service whose id begins alike', async () => {
  const [deleteTranslateContents, switchView] = [vi.fn(), vi.fn()]
  showPanel({
    translateContents,
    translateParams: { translateId: 'zh_cn-my' },
    deleteTranslateContents,
    switchView,
  })
  await click('button', /Translation History/)
  // The second row is the translation for "my"; its button only opens the question that the next
  // click answers.
  fireEvent.click(screen.getAllByRole('button', { name: 'Delete' })[1] as HTMLElement)
  fireEvent.click(await screen.findByText('Delete'))
  await vi.waitUntil(() => deleteTranslateContents.mock.lastCall)
  expect(deleteTranslateContents.mock.lastCall?.[0]).toMatchObject({
    translateId: 'zh_cn-my',
    deletedKeys: ['zh_cn-my-1'],
  })
  // The deleted translation is the one on show, so the reader must be sent back to the original.
  expect(switchView).toHaveBeenCalledWith('original', expect.anything())
})

test('the form comes once it is known whether terms belong to it, so that its button never moves', async () => {
  showPanel({ curFile: { fileId: 'f', path: '/epub/Book.epub' } })
  // The button exists only after the glossary has loaded, so the field's absence is already
  // settled when it is checked on the next line.
  await screen.findByRole('button', { name: 'Translate' })
  expect(screen.queryByRole('textbox', { name: 'Terminology' })).toBeNull()
})
