/*
 * Declares the plugin and builds its voice list from a small table of names and genders.
 */
import { capitalize } from 'es-toolkit'
import { defineManifest } from '../common/manifest'
import { untranslated } from '../common/text'

/**
 * The keys are the voice names sent to the service, so they must keep their spelling. Labels are
 * derived from them, as "Alloy" from `alloy`, and the list keeps this order.
 */
const GENDERS = {
  alloy: '♀',
  ash: '♂',
  coral: '♀',
  echo: '♂',
  fable: '♂',
  nova: '♀',
  onyx: '♂',
  sage: '♀',
  shimmer: '♀',
}

export default defineManifest({
  pluginId: 'ServiceVoices',
  title: {
    en: 'Voices of your AI service',
    zh: 'AI 服务的声音',
    zh_tw: 'AI 服務的聲音',
    ja: 'AI サービスの音声',
  },
  description: {
    en: 'Natural voices from a service you have set up. The text is sent there.',
    zh: '用你配置的 AI 服务生成自然的语音，文本会发送给该服务。',
    zh_tw: '用你設定的 AI 服務產生自然的語音，文字會傳送給該服務。',
    ja: '設定済みの AI サービスで自然な音声を作ります。テキストはそこへ送信されます。',
  },
  category: 'tts',
  needModel: true,
  voices: Object.entries(GENDERS).map(([value, gender]) => ({
    value,
    label: capitalize(value),
    labelLangs: untranslated(capitalize(value)),
    language: 'en',
    gender,
  })),
})
