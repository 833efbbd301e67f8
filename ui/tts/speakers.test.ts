/*
 * Checks how missing, outdated or stored choices become usable speaker settings. `resolve` runs
 * `resolveSpeakerConfig` on three made-up plugins and one recorded voice, and the last test reads
 * stored settings through `readCachedSpeech`.
 */
import { expect, test } from 'vitest'
import type { PluginManifest } from '../../bridge/plugins'
import type { PluginServiceOption } from '../plugins'
import { readCachedSpeech } from './cached-speech'
import { resolveSpeakerConfig, type SpeakerChoice, validateSpeakerConfig } from './speakers'
import type { VoiceCloneAsset } from './voices/voice-assets'

const plugin = (
  id: string,
  manifest: Partial<PluginManifest> = {},
  installed = true,
): PluginServiceOption => ({
  id,
  label: id,
  installed,
  isOnline: !installed,
  manifest: { pluginId: id, version: '1', voices: voices('ann', 'bob'), ...manifest },
})
/**
 * `plugin` uses this as a default when it is called, so no plugin may be built above this line.
 */
const voices = (...names: string[]) => names.map((value) => ({ value, label: value }))
const mine: VoiceCloneAsset = {
  id: 'm',
  name: 'Mine',
  fileName: 'm.wav',
  filePath: '/m.wav',
  refText: 'Hello',
  sourceType: 'recorded',
  createdAt: '',
  updatedAt: '',
}
/**
 * The order matters: Cloning comes first but needs a model, so a default has to pass over it to
 * reach System. Listed is not installed and must not be chosen.
 */
const plugins = [
  plugin('Cloning', { needModel: true, cloneVoice: true }),
  plugin('System'),
  plugin('Listed', {}, false),
]
const resolve = (choice: SpeakerChoice, position = 0, among = plugins) =>
  resolveSpeakerConfig({ plugins: among, customVoices: [mine], language: 'en' }, choice, position)

test('at the first start every speaker gets a voice of a plugin that works at once', () => {
  const speakers = [0, 1, 2].map((position) => resolve({}, position))
  // System is the only ready plugin, so every position modulo 1 leads to it. Position 2 has no
  // voice in a list of two and falls back to the first, ann.
  expect(speakers.map(({ pluginId, voice }) => `${pluginId} ${voice}`)).toEqual([
    'System ann',
    'System bob',
    'System ann',
  ])
  expect(validateSpeakerConfig(resolve({}), plugins)).toBe('')
  // With no ready plugin, the installed one is taken all the same, and its missing model is
  // reported.
  const [onlyCloning] = plugins
  expect(validateSpeakerConfig(resolve({}, 0, onlyCloning && [onlyCloning]), plugins)).toMatch(/model/)
})

test('a recording belongs to its custom voice, as it is now', () => {
  expect(resolve({ pluginId: 'Cloning', voice: 'sivu_m' })).toMatchObject({
    voiceLabel: 'Mine',
    refAudioPath: '/m.wav',
    refText: 'Hello',
  })
  expect(resolve({ pluginId: 'Cloning', voice: 'bob' })).toMatchObject({ refAudioPath: '', refText: '' })
  // A chosen voice that no longer exists gives way to the first of the list, where the custom
  // voice stands here.
  expect(resolve({ pluginId: 'Cloning', voice: 'sivu_deleted' }).voice).toBe('sivu_m')
})

test.each([
  [undefined, ['speaker1', 'speaker2'], undefined],
  [{ pluginId: 'System', voice: 'bob', fileFormat: 'mp3' }, ['speaker1', 'speaker2'], 'bob'],
  [
    { speakers: { speaker1: { voice: 'ann' }, speaker2: {}, speaker4: {}, speaker9: {} } },
    ['speaker1', 'speaker2', 'speaker4'],
    'ann',
  ],
])('of the stored choice %j the same speakers come back', (stored, keys, voice) => {
  // Fields without `speakers` go to `speaker1`. The unknown `speaker9` is dropped, and the gap at
  // `speaker3` stays.
  const { speakerKeys, choices } = readCachedSpeech(stored)
  expect(speakerKeys).toEqual(keys)
  expect(choices.speaker1?.voice || undefined).toBe(voice)
})
