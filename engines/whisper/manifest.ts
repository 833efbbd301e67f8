/*
 * Declares the speech recognition plugin as plain data in the `asr` category, with its title and
 * description in four interface languages.
 */
import { defineManifest } from '../common/manifest'

export default defineManifest({
  pluginId: 'Whisper',
  title: { en: 'Speech recognition', zh: '语音识别', zh_tw: '語音辨識', ja: '音声認識' },
  description: {
    en: 'Transcribes offline, or sends the sound to your AI service if you choose.',
    zh: '在本机把录音转成文字；只有选用 AI 服务的模型时才会发送音频。',
    zh_tw: '在這台電腦上把錄音轉成文字；只有選用 AI 服務的模型時才會傳送音訊。',
    ja: '録音をこのコンピューターで文字にします。音声を送信するのは AI サービスのモデルだけです。',
  },
  category: 'asr',
  needModel: true,
  features: ['Transcript'],
})
