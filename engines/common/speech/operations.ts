// The operations `synthesize` and `getPreviewAudio`, which are the same for all speech engines.
import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { dirname, extname, join, resolve } from 'node:path'
import { clamp, sumBy } from 'es-toolkit'
import { z } from 'zod'
import { hasSpeech } from '../../../base/has-speech'
import type { PluginContext } from '../../../base/plugin/context'
import { type AudioFormat, AudioJoiner, isAudioFormat } from '../audio/audio-joiner'
import { EngineError } from '../errors'
import { type Job, runJob } from '../jobs'
import { optional, optionalCallback, optionalLanguage, optionalNumber, optionalText } from '../options'
import { defaultOutputPath, isFile, placeOutput, prepareOutputFolder, removeOlderThan } from '../output-files'

/**
 * A speed beyond these limits is moved to the nearest one instead of being refused: 3 becomes 2
 * and 0.2 becomes 0.5. A missing speed or 0 counts as 1.
 */
const MIN_SPEED = 0.5
const MAX_SPEED = 2
const PREVIEW_TEXT = 'This is how this voice sounds.'
/**
 * Thirty days. Old previews are cleared only when a new one has to be made.
 */
const PREVIEW_LIFETIME_MS = 30 * 24 * 60 * 60 * 1000

const requestSchema = z.object({
  text: optionalText,
  voice: optionalText,
  language: optionalLanguage,
  speed: optionalNumber.transform((speed) => clamp(speed || 1, MIN_SPEED, MAX_SPEED)),
  sampleRate: optional(z.coerce.number().int().min(8000).max(192_000)),
  fileFormat: optionalText,
  outputPath: optionalText,
  modelId: optionalText,
  modeType: optionalText,
  refAudio: optionalText,
  refText: optionalText,
  voiceDesignInstruct: optionalText,
  onProgress: optionalCallback<{ stage: 'processing'; message: number }>(),
})

export type SpeechRequest = z.infer<typeof requestSchema>

/**
 * A speaker is chosen once per call, and `plan` returns all utterances before the first is spoken.
 * A text that can't be spoken therefore fails before any part of it has been synthesized.
 */
export interface Speaker {
  /** Everything that affects the sound. Cached previews are found by it. */
  identity: unknown
  /** Throws before anything is spoken if the voice can't speak a part of the text. */
  plan(text: string): Utterance[]
}

/**
 * The length of `text` also serves as the utterance's weight in the progress.
 */
interface Utterance {
  text: string
  /** Writes the audio to this path, in any format that ffmpeg reads. */
  speak(path: string): Promise<void>
}

export type ChooseSpeaker = (job: Job, request: SpeechRequest) => Promise<Speaker>

export const speechOperations = (chooseSpeaker: ChooseSpeaker) => ({
  synthesize: (context: PluginContext, options: unknown) =>
    runJob(context, options, async (job) => {
      const request = requestSchema.parse(options)
      // Settled before the speaker is chosen, so that an unknown format fails before any speech is
      // made.
      const format = formatOf(request)
      const target = resolve(request.outputPath ?? (await defaultOutputPath(job, `.${format}`)))
      await prepareOutputFolder(dirname(target))
      const audio = await speak(job, await chooseSpeaker(job, request), request, format)
      return placeOutput(job, audio, target)
    }),

  getPreviewAudio: (context: PluginContext, options: unknown) =>
    runJob(context, options, async (job) => {
      // `sampleRate` is taken out because the key below doesn't cover it. If it were passed on,
      // the cached file would depend on whichever caller came first.
      const { text = PREVIEW_TEXT, sampleRate, ...request } = requestSchema.parse(options)
      const speaker = await chooseSpeaker(job, request)
      // Whatever changes the sound must be part of this key, or a preview of other settings would
      // be returned. The speed has its own place because `speak` applies it, not the speaker.
      const key = createHash('sha256').update(JSON.stringify([speaker.identity, request.speed, text]))
      const folder = join(context.pluginDataDir, 'previews')
      const path = join(folder, `${key.digest('hex')}.wav`)
      if (await isFile(path)) return path
      await removeOlderThan(folder, PREVIEW_LIFETIME_MS)
      // The file reaches the cached path only after `speak` has succeeded, so a failed synthesis
      // isn't found there as a preview next time.
      return placeOutput(job, await speak(job, speaker, { ...request, text }, 'wav'), path)
    }),
})

/**
 * The extension of the path comes first, then `fileFormat`, and wav if neither is given.
 * `talk.MP3` with `wav` gives mp3. An unknown extension is passed over if `fileFormat` is known;
 * otherwise the error quotes the first name given.
 */
function formatOf({ outputPath = '', fileFormat }: SpeechRequest): AudioFormat {
  const named = [extname(outputPath), fileFormat ?? '']
    .map((name) => name.replace(/^\./, '').toLowerCase())
    .filter(Boolean)
  const format = named.find(isAudioFormat)
  if (!format && named[0]) throw new EngineError(texts.unknownFormat(named[0]))
  return format ?? 'wav'
}

/**
 * Speaks the utterances one after another and joins them. They share one file path, so each must
 * be added and removed before the next is spoken.
 */
async function speak(job: Job, speaker: Speaker, request: SpeechRequest, format: AudioFormat) {
  const { text = '', sampleRate, speed, onProgress } = request
  // A text without speech never reaches `plan`. The check below also covers a plan that comes back
  // empty.
  const utterances = hasSpeech(text) ? speaker.plan(text) : []
  if (utterances.length === 0) throw new EngineError(texts.nothingToSpeak)
  const totalChars = sumBy(utterances, (utterance) => utterance.text.length)
  const report = (percent: number) => onProgress?.({ stage: 'processing', message: percent })
  const joiner = new AudioJoiner(job, sampleRate)
  const piece = join(job.folder, 'piece.wav')
  let spokenChars = 0
  report(0)
  for (const utterance of utterances) {
    await utterance.speak(piece)
    await joiner.add(piece)
    await rm(piece) // Otherwise this piece would be used again if the program fails silently.
    spokenChars += utterance.text.length
    // Progress follows the characters spoken: utterances of 900 and 100 characters report 89 and
    // then 99. The last percent is kept for joining and converting.
    report(Math.floor((spokenChars / totalChars) * 99))
  }
  // The speed is applied here to the joined audio, so speakers deliver their pieces at normal
  // speed.
  const path = await joiner.finish(format, speed)
  report(100)
  return path
}

const texts = {
  nothingToSpeak: {
    en: 'The text has nothing to speak; enter some words.',
    zh: '文本中没有可朗读的内容，请输入一些文字。',
    zh_tw: '文字中沒有可朗讀的內容，請輸入一些文字。',
    ja: '読み上げる内容がありません。文章を入力してください。',
  },
  unknownFormat: (format: string) => ({
    en: `Speech can't be saved as "${format}"; choose wav, mp3 or webm.`,
    zh: `语音无法保存为“${format}”格式，请选择 wav、mp3 或 webm。`,
    zh_tw: `語音無法儲存為「${format}」格式，請選擇 wav、mp3 或 webm。`,
    ja: `音声は「${format}」形式で保存できません。wav、mp3、webm のいずれかを選んでください。`,
  }),
}
