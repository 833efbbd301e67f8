// Speech from the path "/audio/speech" of a service. The two packages that use it differ only in how they request a voice.
import { writeFile } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { PluginContext } from '../../../base/plugin/context'
import { probeAudio } from '../audio/probe'
import { defineEngine } from '../engine'
import { EngineError } from '../errors'
import type { Job } from '../jobs'
import { isFile } from '../output-files'
import { payOnce } from '../paid-replies'
import {
  listServiceModels,
  listServices,
  postToService,
  type ServiceModel,
  serviceFailure,
} from '../service-models'
import type { Text } from '../text'
import { type ChooseSpeaker, type SpeechRequest, speechOperations } from './operations'
import { cutIntoPieces } from './text-pieces'

/**
 * The limit for one request. Each piece is requested and kept separately, so a failure late in a
 * long text doesn't cost the earlier pieces.
 */
const MAX_INPUT_CHARS = 1000
const CUSTOM_VOICE_PREFIX = 'sivu_'
/**
 * Keeps a large reply, such as unusable audio, from being decoded as a whole just to be quoted in
 * an error.
 */
const MAX_QUOTED_BYTES = 4000

/**
 * `named` without a name means that the caller chose no voice; the dialect then decides what to
 * request.
 */
export type WantedVoice =
  | { kind: 'named'; name?: string }
  | { kind: 'cloned'; samplePath: string; sampleText?: string }
  | { kind: 'designed'; description?: string }

/**
 * `fits` is handed to `filter` as a bare function, so it must not rely on `this`.
 */
export interface VoiceRequest {
  fits(model: ServiceModel): boolean
  /** Says which model to add if none fits. */
  missingModel: Text
  /** The fields that are added to the request's body. */
  fields(model: ServiceModel): Record<string, unknown>
}

interface ServiceDialect {
  /** Throws if the service doesn't have the voice. */
  requestVoice(voice: WantedVoice, job: Job): VoiceRequest | Promise<VoiceRequest>
  categoryOf?(model: ServiceModel): string | undefined
}

/**
 * Builds a complete engine from the one part that differs, the dialect. Its functions are taken
 * out of their object here, so they can't use `this` either.
 */
export function defineServiceSpeech({ requestVoice, categoryOf }: ServiceDialect) {
  const chooseSpeaker: ChooseSpeaker = async (job, request) => {
    const voice = await requestVoice(await wantedVoice(job, request), job)
    const fitting = (await listServiceModels(job.context)).filter(voice.fits)
    // The requested model counts only if it fits the voice; it may be given by its full id or its
    // bare name. Next comes the first fitting model whose service is set up. The last resort is
    // one whose service is missing: `postToService` then names that service, which helps more than
    // saying that no model exists.
    const model =
      fitting.find(({ id, modelId }) => request.modelId === id || request.modelId === modelId) ??
      fitting.find(({ status }) => status === 'downloaded') ??
      fitting[0]
    if (!model) throw new EngineError(voice.missingModel)
    const fields = voice.fields(model)
    // `fields` holds all that the voice adds to the request, so a changed voice leads to a new
    // preview.
    return {
      identity: [model.id, fields],
      plan: (text) =>
        cutIntoPieces(text, MAX_INPUT_CHARS).map((input) => ({
          text: input,
          speak: (path) => fetchSpeech(job, model, { input, ...fields }, path),
        })),
    }
  }

  async function modelLists(context: PluginContext) {
    const models = await listServiceModels(context)
    return {
      models: models.map((model) => ({
        id: model.id,
        name: model.name,
        status: model.status,
        category: categoryOf?.(model),
      })),
    }
  }

  return defineEngine({
    ...speechOperations(chooseSpeaker),
    modelLists,
    checkModelExists: modelLists,
    listServices,
  })
}

/** Callers also put the name of a listed voice into `refAudio`. */
async function wantedVoice({ context }: Job, request: SpeechRequest): Promise<WantedVoice> {
  const { voice, modeType, refAudio = '', refText } = request
  // Comes first, so a voice or recording that is passed along has no effect in this mode.
  if (modeType === 'voice-design') return { kind: 'designed', description: request.voiceDesignInstruct }
  const isCustom = voice?.startsWith(CUSTOM_VOICE_PREFIX)
  const stored = voice && isCustom ? await context.getVoiceInfoByValue(voice) : undefined
  // The stored recording wins over `refAudio`, which steps in when the lookup gives no address.
  const sample = stored?.audioUrl ?? refAudio
  const samplePath = sample.startsWith('file:') ? fileURLToPath(sample) : sample
  // Only an absolute path counts as a recording. With `nova` as both `voice` and `refAudio`, the
  // voice stays a listed one.
  if (!isCustom && !isAbsolute(samplePath)) return { kind: 'named', name: voice }
  // A custom voice without its recording ends here rather than being spoken by some other voice.
  if (!isAbsolute(samplePath) || !(await isFile(samplePath))) throw new EngineError(missingSample)
  // `||` lets an empty stored text give way to the one in the request.
  return { kind: 'cloned', samplePath, sampleText: stored?.refText || refText }
}

async function fetchSpeech(job: Job, model: ServiceModel, fields: object, path: string) {
  // The fields come last and could therefore replace the model or the format. The finished string
  // is also part of the key for `payOnce`, so the same text in another voice counts as a new
  // request.
  const body = JSON.stringify({ model: model.modelId, response_format: 'wav', ...fields })
  const speech = await payOnce(job, [model.id, body], async () => {
    const headers = { 'Content-Type': 'application/json' }
    const response = await postToService(job, model, '/audio/speech', { headers, body })
    const content = Buffer.from(await response.arrayBuffer())
    // The reply must be on disk before the check, because the probe reads a file.
    await writeFile(path, content)
    // Some servers report an error with status 200.
    const isSpeech = response.ok && ((await probeAudio(job, path))?.seconds ?? 0) > 0
    // Throwing inside the callback means that a bad reply isn't returned to `payOnce` as paid
    // speech.
    if (!isSpeech) throw serviceFailure(model, response.status, content.toString('utf8', 0, MAX_QUOTED_BYTES))
    return content
  })
  // When `payOnce` already has the reply, the callback doesn't run and nothing has been written to
  // this path yet.
  await writeFile(path, speech)
}

const missingSample = {
  en: 'The recording of this custom voice is missing; add the voice again.',
  zh: '找不到这个自定义声音的录音，请重新添加该声音。',
  zh_tw: '找不到這個自訂聲音的錄音，請重新新增該聲音。',
  ja: 'このカスタム音声の録音が見つかりません。音声を追加し直してください。',
}
