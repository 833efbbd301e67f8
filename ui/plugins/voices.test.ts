/*
 * Checks how loosely written voice records and manifests become labels, locales and a yes or no
 * for cloning. The tables mainly fix which source wins when several are present or the first is
 * missing.
 */
import { expect, test } from 'vitest'
import { mapVoiceOptions, pluginSupportsCloneVoice, resolveTTSLanguage } from './voices'

test('a voice is labelled in the language of the interface, with gender and language behind it', () => {
  const anna = { value: 'en-US-Anna', gender: '♀', labelLangs: { zh: '安娜', en: 'Anna' } }
  const labelled = (language: string) => mapVoiceOptions([anna], language)[0]?.displayLabel
  // There is no Japanese or French label, and Chinese is tried before English, so both get the
  // Chinese one. zh-TW falls back to zh in the same way.
  expect(['en', 'zh-TW', 'ja', 'fr'].map(labelled)).toEqual(['Anna · ♀', '安娜 · ♀', '安娜 · ♀', '安娜 · ♀'])
  const others = [
    null,
    { label: 'without value' },
    { id: 'yue-1', name: 'Wing', language: 'yue', prompt: 'Calm' },
  ]
  expect(mapVoiceOptions(others, 'en')).toMatchObject([
    { value: 'yue-1', displayLabel: 'Wing · YUE', locale: 'yue', voicePrompt: 'Calm' },
  ])
})

// From the top: an explicit locale beats the beginning of the value, then that beginning, a mapped
// language in any case, an unmapped code as it is, and the default.
test.each([
  [{ locale: 'en-GB', value: 'en-US-Anna' }, 'en-GB'],
  [{ value: 'ja-JP-Nanami' }, 'ja-JP'],
  [{ language: 'YUE' }, 'zh-HK'],
  [{ language: 'de' }, 'de'],
  [{}, 'zh-CN'],
])('the voice %j speaks %s', (voice, locale) => expect(resolveTTSLanguage(voice)).toBe(locale))

test.each([
  [{ cloneVoice: true }, true],
  [{ config: { cloneVoice: 'Yes' } }, true],
  [{ settings: { cloneVoice: 0 }, provider: { value: '', label: '', cloneVoice: true } }, false],
  [{ configuration: [{ key: 'cloneVoice', defaultValue: '1' }] }, true],
  [{ cloneVoice: false }, false],
])('of the manifest %j, whether it clones voices is %s', (manifest, clones) =>
  expect(pluginSupportsCloneVoice(manifest)).toBe(clones),
)
