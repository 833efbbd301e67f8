// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { fakeHost } from '../dev/fake-host'
import { SpeechStore } from './speech-store'

test('of several speakers, the reason for not generating names the one that it concerns', () => {
  const voices = [{ value: 'ann', label: 'Ann' }]
  const mainConfig = new Map(
    [
      { pluginId: 'System', version: '1', category: 'tts', voices },
      { pluginId: 'Mute', version: '1', category: 'tts' },
    ].map((manifest) => [manifest.pluginId, manifest]),
  )
  const speakers = { speaker1: { pluginId: 'System' }, speaker2: { pluginId: 'Mute' } }
  const services = {
    pluginStore: { mainConfig, onlinePluginList: [], isDisabled: () => false },
    settingStore: { settings: { TTSCached: { speakers } } },
    workspaceStore: {},
  }
  const speech = new SpeechStore(
    fakeHost().host,
    services as unknown as ConstructorParameters<typeof SpeechStore>[1],
  )
  speech.switchMode(true)
  speech.dubbing.rebuild('One\nTwo')
  expect(speech.problem).toBe('Role 2: Choose a speech plugin and a voice first')
  speech.dubbing.rebuild('One')
  expect(speech.problem).toBe('')
})
