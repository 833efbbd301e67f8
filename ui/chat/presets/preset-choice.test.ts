/*
 * Checks when a stored preset choice is kept and when it is cleared. Real setting and plugin
 * stores run on a fake host, and the choice is connected before the presets are loaded, as a
 * starting window might find them. The tests then load, fail to load or replace the presets and
 * read the setting back.
 */
import { expect, test, vi } from 'vitest'
import type { AgentPreset } from '../../../bridge/ai'
import { SettingStore } from '../../common/setting-store'
import { type Answers, fakeHost } from '../../dev/fake-host'
import { PluginStore } from '../../plugins/plugin-store'
import { DEFAULT_CHAT_AGENT_ID, PresetChoice } from './preset-choice'

// Vitest runs this before the imports, so the modules under test get a toast that does nothing.
vi.mock('../../kit', () => ({ toast: vi.fn() }))

const presets = ['haiku', DEFAULT_CHAT_AGENT_ID].map(
  (id) => ({ id, name: id, description: id }) as AgentPreset,
)

/**
 * Connects but does not load, so that tests can look at the state before the presets arrive. The
 * caller must call `disconnect` to end the reaction.
 */
async function open(chatAgentID?: string) {
  const answers: Answers = {
    'plugin.getAgentInfo': () => [{ id: 'own', agents: presets }],
    'plugin.setAgentConfig': (library) => library,
    'setting.changeSetting': () => ({}),
  }
  const { host, hostChannel } = fakeHost(answers)
  const settings = new SettingStore(host, hostChannel)
  if (chatAgentID) settings.updateSetting('chatAgentID', chatAgentID)
  const store = new PluginStore(host, hostChannel, settings)
  const choice = new PresetChoice(settings, store)
  const disconnect = choice.connect()
  return { answers, choice, disconnect, settings, store }
}

// The columns are the stored id, the preset that normal mode then gets, and the setting that is
// left after loading.
test.each([
  ['haiku', 'haiku', 'haiku'],
  ['gone', undefined, null],
  [DEFAULT_CHAT_AGENT_ID, undefined, null], // only for agent mode
])('after a start with the choice %s', async (stored, expected, kept) => {
  const { choice, disconnect, settings } = await open(stored)
  expect(settings.settings.chatAgentID).toBe(stored) // kept until the presets have been loaded
  await choice.load()
  expect(choice.presetFor('service')?.id).toBe(expected)
  expect(choice.presetFor('agent')?.id).toBe(DEFAULT_CHAT_AGENT_ID)
  expect(settings.settings.chatAgentID).toBe(kept)
  disconnect()
})

test('the choice survives presets that can not be read, and follows the chosen one until it is deleted', async () => {
  const { answers, choice, disconnect, settings, store } = await open('haiku')
  const answer = answers['plugin.getAgentInfo']
  // A failed load leaves the presets marked as not loaded, so the missing preset does not count as
  // deleted.
  answers['plugin.getAgentInfo'] = () => Promise.reject(new Error('unreadable'))
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  await choice.load()
  expect(settings.settings.chatAgentID).toBe('haiku')
  answers['plugin.getAgentInfo'] = answer
  await choice.load()

  store.setAiAgentConfig([{ id: 'own', agents: presets.map((one) => ({ ...one, description: 'new' })) }])
  expect(choice.presetFor('service')?.description).toBe('new')
  // The presets stay loaded but 'haiku' is no longer among them, so the reaction clears the
  // setting at once.
  store.setAiAgentConfig([{ id: 'own', agents: [] }])
  expect(settings.settings.chatAgentID).toBe(null)
  disconnect()
})
