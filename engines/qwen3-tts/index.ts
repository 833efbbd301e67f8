/*
 * Turns a wanted voice into a request for a speech model on the user's server. The kind of voice
 * decides the task, the task decides which models fit, and the fields are built once a model is
 * known. Problems with the voice itself, such as an unknown name or an unreadable recording, are
 * raised before that.
 */
import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { mediaInput } from '../../base/media-input'
import { probeAudio } from '../common/audio/probe'
import { EngineError } from '../common/errors'
import type { Job } from '../common/jobs'
import { runProgram } from '../common/programs'
import type { ServiceModel } from '../common/service-models'
import { defineServiceSpeech, type VoiceRequest, type WantedVoice } from '../common/speech/service-speech'
import { voices } from './voices'

/** Each task needs its own model. The name of a model contains the task's. */
const CATEGORIES = { VoiceDesign: 'voice-design', CustomVoice: 'voice-clone', Base: 'voice-clone' }

type Task = keyof typeof CATEGORIES

/**
 * Ignores case and takes the first key that occurs in the model's name, so the order of the keys
 * matters if a name contains two. "Qwen/Qwen3-TTS-12Hz-1.7B-CustomVoice" gives `CustomVoice`, and
 * a name with none of them gives undefined.
 */
const taskOf = ({ modelId }: ServiceModel) =>
  (Object.keys(CATEGORIES) as Task[]).find((task) => modelId.toLowerCase().includes(task.toLowerCase()))

export const getInstance = defineServiceSpeech({
  requestVoice,
  categoryOf(model) {
    const task = taskOf(model)
    return task && CATEGORIES[task]
  },
})

async function requestVoice(voice: WantedVoice, job: Job): Promise<VoiceRequest> {
  switch (voice.kind) {
    case 'named': {
      // Without a name the first voice of the list is used. A name must match a `value` exactly.
      const known = voice.name ? voices.find(({ value }) => value === voice.name) : voices[0]
      if (!known) throw new EngineError(texts.unknownVoice(voice.name ?? ''))
      // A voice set on the model wins over the chosen one, though the chosen name has to pass the
      // check above all the same.
      return request('CustomVoice', (model) => ({ voice: model.voice ?? known.value }))
    }
    case 'cloned': {
      // The sample is read here, once, and the closure below reuses it for whichever model is
      // asked.
      const sample = await sampleAsDataUrl(job, voice.samplePath)
      return request('Base', () => ({ ref_audio: sample, ref_text: voice.sampleText }))
    }
    case 'designed':
      if (!voice.description) throw new EngineError(texts.noDescription)
      return request('VoiceDesign', () => ({ instructions: voice.description }))
  }
}

/**
 * Ties the three parts of a request to one task, so the model that fits, the message when there is
 * none and the `task_type` sent can't disagree.
 */
const request = (task: Task, fields: VoiceRequest['fields']): VoiceRequest => ({
  fits: (model) => taskOf(model) === task,
  missingModel: texts.missingModel(task),
  fields: (model) => ({ task_type: task, ...fields(model) }),
})

/** Only audio is ever sent, and always as WAV, the one format that every server reads. */
async function sampleAsDataUrl(job: Job, path: string): Promise<string> {
  const facts = await probeAudio(job, path)
  if (!facts) throw new EngineError(texts.unreadableSample)
  // A WAV file is read where it lies. Other formats are first converted to one channel in the
  // job's folder, so the user's recording is not changed.
  const wav = facts.container === 'wav' ? path : join(job.folder, 'sample.wav')
  if (wav !== path)
    await runProgram(job, job.context.ffmpegPath, [
      '-v',
      'error',
      ...mediaInput(resolve(path)),
      '-ac',
      '1',
      wav,
    ])
  // The recording travels inside the request, so the server needs no access to this computer's
  // files.
  return `data:audio/wav;base64,${await readFile(wav, 'base64')}`
}

const texts = {
  missingModel: (task: Task) => ({
    en: `This voice needs a Qwen3-TTS model with "${task}" in its name; add one in the plugin's settings.`,
    zh: `这个声音需要名称中含有“${task}”的 Qwen3-TTS 模型，请在插件设置中添加。`,
    zh_tw: `這個聲音需要名稱中含有「${task}」的 Qwen3-TTS 模型，請在外掛設定中新增。`,
    ja: `この音声には、名前に「${task}」を含む Qwen3-TTS モデルが必要です。プラグインの設定で追加してください。`,
  }),
  unknownVoice: (voice: string) => ({
    en: `Qwen3-TTS has no voice "${voice}"; choose one from the list.`,
    zh: `Qwen3-TTS 没有“${voice}”这个声音，请从列表中选择。`,
    zh_tw: `Qwen3-TTS 沒有「${voice}」這個聲音，請從清單中選擇。`,
    ja: `Qwen3-TTS に「${voice}」という音声はありません。一覧から選んでください。`,
  }),
  noDescription: {
    en: 'Describe the voice that you want to design.',
    zh: '请描述你想设计的声音。',
    zh_tw: '請描述你想設計的聲音。',
    ja: 'デザインしたい声の説明を入力してください。',
  },
  unreadableSample: {
    en: "The recording of this custom voice can't be read; choose another one.",
    zh: '无法读取这个自定义声音的录音，请另选一段录音。',
    zh_tw: '無法讀取這個自訂聲音的錄音，請另選一段錄音。',
    ja: 'このカスタム音声の録音を読み込めません。別の録音を選んでください。',
  },
}
