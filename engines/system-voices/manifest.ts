/*
 * Builds the plugin's manifest from the voices of the system it runs on. Importing the module
 * already queries them: the list is awaited at the top level, and on macOS and Windows that starts
 * a program and blocks until it ends. Each voice then gets a label in every interface language.
 */
import { execFileSync } from 'node:child_process'
import { eachInterfaceLanguage } from '../../base/interface-languages'
import { defineManifest } from '../common/manifest'
import { languageName } from '../common/text'
import { languageOf, listVoices, type Voice } from './voices'

const ENGINE_NAMES = { flite: 'Flite', espeak: 'eSpeak NG', say: 'macOS', sapi: 'Windows' }

function manifestVoice(voice: Voice) {
  const { value, engine, name, locale, gender } = voice
  const language = languageOf(voice)
  // For eSpeak the voice name is left out, since it is a code such as "cmn-latn-pinyin"; Flite
  // gives "Flite slt".
  const source = engine === 'espeak' ? ENGINE_NAMES.espeak : `${ENGINE_NAMES[engine]} ${name}`
  const labelLangs = eachInterfaceLanguage((key) => `${languageName(language)[key]} · ${source}`)
  return { value, label: labelLangs.en, labelLangs, locale, language, gender }
}

const voices = await listVoices(async (program, args) => execFileSync(program, args, { encoding: 'utf8' }))

export default defineManifest({
  pluginId: 'SystemVoices',
  title: {
    en: 'Voices of this computer',
    zh: '本机声音',
    zh_tw: '這台電腦的聲音',
    ja: 'このコンピューターの音声',
  },
  description: {
    en: 'Reads aloud with the system’s voices. Nothing leaves this computer.',
    zh: '用系统已有的声音朗读，任何内容都不会离开本机。',
    zh_tw: '用系統既有的聲音朗讀，任何內容都不會離開這台電腦。',
    ja: 'システムにある音声で読み上げます。データは外部に送信されません。',
  },
  category: 'tts',
  needModel: false,
  voices: voices.map(manifestVoice),
})
