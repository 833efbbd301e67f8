// @vitest-environment jsdom
import { notifications } from '@mantine/notifications'
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentPreset, AgentPresetCategory } from '../../../bridge/ai'
import { type Answers, fakeHost } from '../../dev/fake-host'
import '../../dev/test-dom'
import type { PathItem } from '../../kit'

/**
 * Tests assign entries after the fake host has received this object, so change its entries and
 * keep the object itself.
 */
const answers: Answers = {}
const fake = fakeHost(answers)
// Static imports run before the first statement of a module. The modules below are therefore
// imported dynamically, once both globals are in place.
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel
const { StoresProvider } = await import('../../common/inject')
const { KitProvider } = await import('../../kit')
const { stores } = await import('../../stores')
const { PluginStore } = await import('../plugin-store')
const { SettingAgent } = await import('./setting-agent')

/**
 * The defaults come from the id, and tests rely on them: `quote` is listed as "quote" and
 * described as "Do quote."
 */
const preset = (id: string, more: Partial<AgentPreset> = {}) =>
  ({
    id,
    name: id,
    category: 'own',
    description: `Do ${id}.`,
    capabilities: [],
    icon: '🎯',
    ...more,
  }) as AgentPreset

/**
 * Plays the library that the host has saved: loading returns it and saving replaces it.
 */
let stored: AgentPresetCategory[]
beforeEach(() => {
  // The stray spaces in "Books " and " all" matter to the tag test, which expects them trimmed and
  // "Books" of both presets merged into one option.
  stored = [
    { id: 'own', agents: [preset('quote', { capabilities: ['Books ', ' all'] })] },
    {
      id: 'curated',
      agents: [
        preset('review', {
          category: 'curated',
          author: 'SivuAI Curated',
          version: '1.0.0',
          capabilities: ['Books'],
          translations: { ja: { name: '査読', description: '査読する。', capabilities: ['本'] } },
        }),
      ],
    },
  ]
  // Reads `stored` at the time of the request, so a page opened later in the same test gets what
  // was saved before.
  answers['plugin.getAgentInfo'] = () => stored
  answers['plugin.setAgentConfig'] = (presets) => {
    stored = presets
    return presets
  }
})
// Mantine keeps notifications outside the rendered tree, so unmounting alone could leave a message
// for the next test to find.
afterEach(() => {
  notifications.clean()
  cleanup()
})

/**
 * Each call makes a new PluginStore, so the presets are loaded again, while the other stores are
 * shared by all tests. The store is returned for tests that call it directly.
 */
async function open(props: Parameters<typeof SettingAgent>[0] = {}) {
  const pluginStore = new PluginStore(fake.host, fake.hostChannel, stores.settingStore)
  render(
    <KitProvider env="test">
      <StoresProvider value={{ ...stores, pluginStore }}>
        <SettingAgent {...props} />
      </StoresProvider>
    </KitProvider>,
  )
  return pluginStore
}
/**
 * Waits for the button, so it works while the presets still load. A string must match the whole
 * name: "Delete" doesn't find "Delete quote".
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))
const type = (name: RegExp, value: string) =>
  fireEvent.change(screen.getByLabelText(name), { target: { value } })
/**
 * The first button in a card carries the preset's name as its label. An empty list gives []
 * instead of an error.
 */
const cards = () =>
  screen.queryAllByRole('article').map((card) => within(card).getAllByRole('button')[0]?.ariaLabel)

test('a new prompt is saved once it has a description, an edited one keeps its position', async () => {
  await open()
  await press('New Prompt')
  type(/^Prompt Name/, ' Haiku ')
  // Spaces alone count as no description, so the save is refused and the focus moves to the field.
  type(/^Description/, '  ')
  await press('Create Prompt')
  expect((await screen.findAllByText('Please enter prompt description')).length).toBeGreaterThan(0)
  expect(document.activeElement).toBe(screen.getByLabelText(/^Description/))

  type(/^Description/, 'Answer in a haiku.')
  // The full-width comma separates tags like the plain one, and blank and repeated tags are
  // dropped: four pieces become "Books" and "Fun".
  type(/^Tags/, 'Books，Fun, ,Fun')
  await press(/^Prompt Icon/)
  await press('🦊')
  await press('Create Prompt')
  // The new prompt joins the end of the "own" category, ahead of the curated one.
  expect(cards()).toEqual(['quote', 'Haiku', 'review'])
  const expected = {
    name: 'Haiku',
    description: 'Answer in a haiku.',
    capabilities: ['Books', 'Fun'],
    icon: '🦊',
  }
  await vi.waitFor(() => expect(stored[0]?.agents[1]).toMatchObject({ ...expected, author: 'SivuAI' }))

  // An edited curated prompt stays in its category but gets the author "SivuAI". Its translations
  // go, since they still hold the old name.
  await press('Edit review')
  type(/^Prompt Name/, 'Review')
  await press('Save Changes')
  expect(cards()).toEqual(['quote', 'Haiku', 'Review'])
  await vi.waitFor(() => expect(stored[1]?.agents).toMatchObject([{ id: 'review', author: 'SivuAI' }]))
  expect(stored[1]?.agents[0]).not.toHaveProperty('translations')
})

const typed = () => screen.getByLabelText<HTMLTextAreaElement>(/^Description/).value

test('unsaved input is kept when the dialog closes', async () => {
  await open()
  await press('New Prompt')
  type(/^Description/, 'Answer in a haiku.')
  // Unmounts the page without pressing Back. The next `open` has a new component and a new
  // PluginStore, so the draft must be kept elsewhere.
  cleanup()
  await open()
  await press('New Prompt')
  expect(typed()).toBe('Answer in a haiku.')
})

test.each(['Back', 'the breadcrumb'])('%s drops unsaved input', async (way) => {
  let path: PathItem[] = []
  // Keeps the path that was passed last, whose first entry leads back to the list.
  const onPathChange = (changed: PathItem[]) => {
    path = changed
  }
  await open({ onPathChange })
  await press('Edit quote')
  type(/^Description/, 'Answer in a haiku.')
  if (way === 'Back') await press('Back')
  else act(() => path[0]?.onClick?.())
  await press('Edit quote')
  expect(typed()).toBe('Do quote.')
})

test('a tag filters the list, even if no preset has it any more', async () => {
  await open()
  fireEvent.click(await screen.findByRole('combobox', { name: 'Filter by Tag' }))
  const options = await screen.findAllByRole('option', { hidden: true })
  // "all" comes before "Books", so case doesn't count in the order; by character codes the capital
  // would come first.
  expect(options.map(({ textContent }) => textContent)).toEqual(['All Tags', 'all', 'Books'])
  fireEvent.click(options[1] as HTMLElement)
  expect(cards()).toEqual(['quote'])
  // "quote" is the only preset with the tag "all". The filter stays on after the deletion, so the
  // list is empty although "review" still exists.
  await press('Delete quote')
  await press('Delete')
  await screen.findByText('No prompts')
  expect(stored[0]?.agents).toEqual([])
})

test('a press on a card chooses the preset if presets can be chosen, and opens the editor otherwise', async () => {
  const onSelectAgent = vi.fn()
  await open({ initialAgent: 'quote', onSelectAgent })
  await press('review')
  expect(onSelectAgent).toHaveBeenCalledWith(expect.objectContaining({ id: 'review' }))
  // The mark follows `initialAgent`, which the caller hasn't changed here, so "quote" stays the
  // current one.
  expect(screen.getByRole('button', { current: true }).ariaLabel).toBe('quote')
  // Without this, both pages would be in the document and queries for a single element would find
  // two.
  cleanup()

  await open()
  await press('review')
  expect(screen.getByLabelText<HTMLTextAreaElement>(/^Description/).value).toBe('Do review.')
})

test('curated prompts are in the language of the window, and a failed save is reported', async () => {
  // `beforeEach` resets neither this answer nor the shared settingStore, so a test added below
  // would have to set its own language.
  answers['setting.getSetting'] = () => ({ language: 'ja' })
  await stores.settingStore.initSetting()
  const pluginStore = await open()
  await screen.findByText('査読する。')
  expect(pluginStore.getAgent('review')).toMatchObject({ name: '査読', capabilities: ['本'] })

  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  answers['plugin.setAgentConfig'] = () => Promise.reject(new Error('the disk is full'))
  // The result isn't awaited. The test waits for the error's message to appear on the page
  // instead.
  pluginStore.setAiAgentConfig([])
  await screen.findByText('the disk is full')
})
