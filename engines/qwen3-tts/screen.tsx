/*
 * Shows the list of service models with a hint about their names. The example contains
 * "CustomVoice" because the engine finds a model's task by such a part of its name.
 */
import { defineScreen, ServiceModelList } from '../common/screen'

export default defineScreen(() => (
  <ServiceModelList hint={hint} example="Qwen/Qwen3-TTS-12Hz-1.7B-CustomVoice" hasVoice />
))

/**
 * The task names in quotes must stay untranslated, since they have to match what stands in a
 * model's name.
 */
const hint = {
  en: 'Qwen3-TTS (Apache-2.0) runs on a server of yours, such as vLLM-Omni, which you add as an AI service. A model’s name tells what it does: “CustomVoice” speaks the nine voices, “Base” clones a recording, “VoiceDesign” follows a description.',
  zh: 'Qwen3-TTS（Apache-2.0）运行在你自己的服务器上（例如 vLLM-Omni），请先把它添加为 AI 服务。模型名称决定用途：“CustomVoice”提供九种内置声音，“Base”根据录音克隆声音，“VoiceDesign”根据描述设计声音。',
  zh_tw:
    'Qwen3-TTS（Apache-2.0）在你自己的伺服器上執行（例如 vLLM-Omni），請先把它新增為 AI 服務。模型名稱決定用途：「CustomVoice」提供九種內建聲音，「Base」依錄音複製聲音，「VoiceDesign」依描述設計聲音。',
  ja: 'Qwen3-TTS（Apache-2.0）は vLLM-Omni などの自分のサーバーで動かし、AI サービスとして追加します。用途はモデル名で決まります。「CustomVoice」は 9 種類の音声、「Base」は録音からのクローン、「VoiceDesign」は説明からのデザインです。',
}
