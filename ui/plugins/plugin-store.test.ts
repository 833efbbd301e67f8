// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest'
import type { OnlinePluginList } from '../../bridge/plugins'
import { customEvents, eventBus } from '../common/events'
import { fakeHost } from '../dev/fake-host'
import { FakePlugins, installed, listed } from '../dev/fake-plugins'
import { PluginStore } from './plugin-store'

/**
 * Fields given in `state` replace those of the fake before the store is built. The tests also swap
 * single entries of `answers` afterwards, to make one host call fail or hang.
 */
function setUp(state: Partial<Pick<FakePlugins, 'installed' | 'list' | 'config'>> = {}) {
  const plugins = Object.assign(new FakePlugins(), state)
  const fake = fakeHost(plugins.answers)
  const store = new PluginStore(fake.host, fake.hostChannel, { settings: {} })
  return { ...fake, plugins, answers: plugins.answers, store }
}

test('saves that overlap, or come before anything has loaded, lose no settings', async () => {
  const { store, plugins, messages } = setUp({
    config: { A: { a: 0, b: 2 }, B: { old: true }, C: { key: 'kept' } },
  })
  const changed = vi.fn()
  // The event bus outlives the test, so the listener has to be removed when the test ends.
  onTestFinished(eventBus.on(customEvents.updatePluginConfig, changed))

  // Both calls start before anything is loaded, when the store's own copy is still `{}`. Each job
  // reads the stored record, changes it and writes it before the next begins. If they overlapped,
  // both would read the same record and the second write would drop the first change.
  await Promise.all([store.mergePluginConfig('A', { a: 1 }), store.updatePluginConfig('B', { key: 'new' })])

  // The merge keeps `b: 2` beside the new `a: 1`, the update drops `old` from B, and C is carried
  // over untouched.
  const expected = { A: { a: 1, b: 2 }, B: { key: 'new' }, C: { key: 'kept' } }
  expect([plugins.config, store.pluginConfig]).toEqual([expected, expected])
  expect(changed.mock.calls).toEqual([['A'], ['B']])
  // The message for B carries the settings of all plugins, so it includes the change that was made
  // to A just before.
  expect(messages.at(-1)?.[1]).toEqual({
    type: 'update-plugin-config',
    data: { pluginId: 'B', data: expected },
  })
})

test('a failed save changes nothing and does not block the next', async () => {
  const { store, answers } = setUp()
  // Only the first call rejects. Later calls fall back to the function that returns the config it
  // was given.
  answers['plugin.setPluginsConfig'] = vi.fn((config) => config).mockRejectedValueOnce(new Error('Disk full'))
  await expect(store.updatePluginConfig('A', { key: 1 })).rejects.toThrow('Disk full')
  // The store takes over settings only after the host has answered, so the rejected change never
  // shows up here.
  expect(store.pluginConfig).toEqual({})
  await store.updatePluginConfig('B', { key: 2 })
  expect(store.pluginConfig).toEqual({ B: { key: 2 } })
})

test('the presets do not wait for the installed plugins', async () => {
  const { store, answers } = setUp()
  // This promise never settles, so `initData` can't finish either. That is why the call below is
  // not awaited and the flag is polled.
  answers['plugin.getPluginsConfig'] = () => new Promise(() => {})
  void store.initData()
  await expect.poll(() => store.arePresetsLoaded).toBe(true)
})

const model = (value: string, type = 'chat') => ({ label: value, value, type })
const provider = (value: string) => ({ provider: { value, label: value.toUpperCase() } })

// Each row holds a feature, a model type and the expected models by provider. C has no features,
// so it appears only when no feature is asked for, and the disabled plugin never appears. Provider
// `a` has no image model: it gets `default` when a feature is given, but an empty list otherwise.
test.each([
  ['translate', 'chat', { a: ['added', 'large'], b: ['default'] }],
  ['translate', 'image', { a: ['default'], b: ['default'] }],
  [undefined, undefined, { a: ['large', 'vector'], b: ['default'], c: ['default'] }],
  [undefined, 'image', { a: [], b: ['default'], c: ['default'] }],
])('the providers for the feature %s and the model type %s', async (feature, modelType, expected) => {
  const features = ['translate']
  const { store } = setUp({
    installed: [
      installed('A', { ...provider('a'), features, models: [model('large'), model('vector', 'embedding')] }),
      installed('B', { ...provider('b'), features }),
      installed('C', provider('c')),
      installed('Off', { ...provider('off'), features }),
    ],
    config: { disablePlugins: { Off: true }, newModels: { a: [model('added')] } },
  })
  // The providers are read from the store's copies, which are empty until this has finished.
  await store.initPluginsConfig()
  const groups = store.getPluginProviders(feature, modelType)
  const values = groups.map(({ provider, models }) => [provider.value, models.map(({ value }) => value)])
  // Turning the pairs into a record leaves the order of the providers unchecked, while the order
  // of the models still counts.
  expect(Object.fromEntries(values)).toEqual(expected)
})

test("a model's field falls back to that of its plugin", async () => {
  const { store } = setUp({
    installed: [installed('A', { maxTokens: 1, models: [{ value: 'm', maxTokens: 2 }] })],
  })
  await store.initPluginsConfig()
  const maxTokens = (id: string, name: string) => store.getPluginField(id, ['models', name, 'maxTokens'])
  // Model `m` has its own value 2, `other` is unknown and gets the plugin's 1, and B is not
  // installed.
  expect([maxTokens('A', 'm'), maxTokens('A', 'other'), maxTokens('B', 'm')]).toEqual([2, 1, null])
})

test('a late answer to an older request, or a failed one, leaves the plugin list alone', async () => {
  const { store, answers, plugins } = setUp({ list: [listed('Local')] })
  // Holds the resolvers in the order of the requests, so index 0 belongs to the older one.
  const pending: ((list: OnlinePluginList) => void)[] = []
  answers['plugin.getOnlinePluginList'] = () => new Promise((resolve) => pending.push(resolve))
  await store.getOnlinePluginList()
  expect(store.onlinePluginList).toEqual(plugins.list)
  // Raises the request version from 1 to 2, which makes the first online answer outdated.
  await store.getOnlinePluginList()

  // The newer request is answered first. Without the version check, the older answer would then
  // overwrite it with `Old`.
  pending[1]?.({ success: true, source: 'online', data: [listed('New')] })
  pending[0]?.({ success: true, source: 'online', data: [listed('Old')] })
  await expect.poll(() => store.onlinePluginList).toEqual([listed('New')])

  // The online request still hangs, so the failed local answer is the only one that could change
  // the list.
  answers['plugin.getLocalPluginList'] = () => ({ success: false, data: [] })
  await store.getOnlinePluginList()
  expect(store.onlinePluginList).toEqual([listed('New')])
})

test('an install tells the quick-translate window and the usage log', async () => {
  const { store, requests, messages } = setUp({ list: [listed('A')] })
  await store.initData()
  await store.installPlugin(listed('A'))

  expect([...store.mainConfig.keys()]).toEqual(['A'])
  expect(requests).toContainEqual(['app.actionTrack', 'A-pluginUpdate', { fileClassify: 'other' }])
  // The whole list is compared, which also proves that `initData` sends nothing to the window.
  expect(messages).toEqual([
    ['send-to-translate-window', { type: 'update-main-config', data: store.mainConfig }],
  ])
})

// The first three answers resolve with `success: false`, while the last one rejects. All must end
// as an error with a readable message.
test.each([
  ['a text', async () => ({ success: false as const, error: 'Wrong digest' }), 'Wrong digest'],
  ['a record', async () => ({ success: false as const, error: { message: 'No route' } }), 'No route'],
  ['nothing', async () => ({ success: false as const, error: '' }), '插件更新失败'],
  ['a rejection', () => Promise.reject(new Error('Host gone')), 'Host gone'],
])('an update that fails with %s is announced', async (_, answer, error) => {
  const { store, answers } = setUp({ list: [listed('A')] })
  answers['plugin.updateAIPlugin'] = answer
  const failed = vi.fn()
  onTestFinished(eventBus.on(customEvents.pluginUpdateFailed, failed))
  await store.initData()
  await expect(store.installPlugin(listed('A'))).rejects.toThrow(error)
  // Exactly one event is expected, with the same message as the thrown error.
  expect(failed.mock.calls).toMatchObject([[{ pluginId: 'A', error: { message: error } }]])
})
