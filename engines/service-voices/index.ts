/*
 * Speaks with any model the user has set up, but only in named voices. Cloned and designed voices
 * are refused before a model is considered.
 */
import { EngineError } from '../common/errors'
import { defineServiceSpeech } from '../common/speech/service-speech'

const DEFAULT_VOICE = 'alloy'

export const getInstance = defineServiceSpeech({
  requestVoice(voice) {
    if (voice.kind !== 'named') throw new EngineError(texts.noCustomVoices)
    return {
      fits: () => true,
      missingModel: texts.noModel,
      // The model's own voice comes first, for servers with names of their own, then the chosen
      // voice, then the default. The name is not checked against a list here.
      fields: (model) => ({ voice: model.voice ?? voice.name ?? DEFAULT_VOICE }),
    }
  },
})

const texts = {
  noModel: {
    en: 'No speech model is set up; add one in the settings of the plugin "Voices of your AI service".',
    zh: '尚未配置语音模型，请在插件“AI 服务的声音”的设置中添加。',
    zh_tw: '尚未設定語音模型，請在外掛「AI 服務的聲音」的設定中新增。',
    ja: '音声モデルが未設定です。プラグイン「AI サービスの音声」の設定で追加してください。',
  },
  noCustomVoices: {
    en: "This plugin can't speak in a custom voice; choose one from its list, or use Qwen3-TTS.",
    zh: '此插件不支持自定义声音，请从它的列表中选择，或改用 Qwen3-TTS。',
    zh_tw: '此外掛不支援自訂聲音，請從它的清單中選擇，或改用 Qwen3-TTS。',
    ja: 'このプラグインはカスタム音声に対応していません。一覧から選ぶか、Qwen3-TTS をお使いください。',
  },
}
