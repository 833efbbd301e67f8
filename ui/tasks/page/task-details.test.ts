/*
 * Checks which names `detailsOf` puts on a card when the task was stored with other ones. The
 * first test switches the shared interface language to Japanese and the second relies on English,
 * so the switch must be undone in between.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { FileTaskState } from '../../common/task-types'
import { instance, storeMessage } from '../../common/texts'
import { detailsOf } from './task-details'

/**
 * The ids "gone" and "Removed" are left out so that their cases reach the fallbacks: the raw id
 * for a provider, the stored name for a plugin.
 */
const names = new Map([
  ['service-7', 'Own Server'],
  ['SystemVoices', 'このコンピューターの音声'],
  ['AIVoices', 'AIサービスの音声'],
])
const speaker = (pluginId: string, voiceName: string) => ({ ttsSettings: { pluginId, voiceName } })

test.each([
  [{ targetLang: 'zh_cn', provider: 'service-7' }, ['簡体字中国語', 'Own Server']],
  [{ targetLang: 'pt-BR', provider: 'gone' }, ['ポルトガル語', 'gone']],
  [
    { pluginId: 'SystemVoices', pluginName: 'Voices of this computer', voiceName: 'Anna' },
    ['このコンピューターの音声', 'Anna'],
  ],
  [{ pluginId: 'Removed', pluginName: 'Old Voices' }, ['Old Voices']],
  [
    {
      pluginId: 'SystemVoices',
      pluginName: 'Several plugins',
      voiceName: 'Several voices',
      paragraphs: [speaker('SystemVoices', 'Anna'), speaker('AIVoices', 'Ben')],
    },
    ['複数話者の吹き替え', '複数の音声'],
  ],
])('a card names what %j holds in the language of its reader', async (config, expected) => {
  await instance.changeLanguage('ja')
  // Registered as a hook, so the language is reset even when the expectation fails.
  onTestFinished(() => void instance.changeLanguage('en'))
  const task = { fileData: {}, createdAt: 0, config } as unknown as FileTaskState
  // With no file size, the creation time comes first; its text isn't under test.
  const [_created, ...details] = detailsOf(task, names, storeMessage)
  // Cuts each label up to its first ": ", leaving only the value.
  expect(details.map((detail) => detail.replace(/^.*?: /, ''))).toEqual(expected)
})

test.each([
  ['de', 'German'],
  ['auto', 'auto'], // A plugin may report this instead of a language.
])('a transcription that reports the language "%s" shows %s', (language, name) => {
  const result = { language }
  const task = { fileData: {}, createdAt: 0, config: {}, result } as unknown as FileTaskState
  expect(detailsOf(task, names, storeMessage)).toContain(`Language: ${name}`)
})
