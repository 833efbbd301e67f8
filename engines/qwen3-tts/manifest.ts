/*
 * Declares the plugin's texts and abilities, and takes its voices from the same list that the
 * engine checks names against, so the two can't drift apart.
 */
import { defineManifest } from '../common/manifest'
import { voices } from './voices'

export default defineManifest({
  pluginId: 'Qwen3TTS',
  title: {
    en: 'Qwen3-TTS on your server',
    zh: '你服务器上的 Qwen3-TTS',
    zh_tw: '你伺服器上的 Qwen3-TTS',
    ja: '自分のサーバーの Qwen3-TTS',
  },
  description: {
    en: 'Speaks, clones and designs voices. Texts and samples go to your server.',
    zh: '朗读、克隆和设计声音，文本和录音样本会发送到你的服务器。',
    zh_tw: '朗讀、複製和設計聲音，文字和錄音樣本會傳送到你的伺服器。',
    ja: '読み上げ、声のクローンとデザイン。テキストと録音は自分のサーバーへ送信されます。',
  },
  category: 'tts',
  needModel: true,
  cloneVoice: true,
  voices,
})
