// Lists the models of all three engines, and starts the chosen one.
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import type { PluginContext } from '../../base/plugin/context'
import { textOf } from '../../base/values'
import { EngineError } from '../common/errors'
import { type Job, runJob } from '../common/jobs'
import { optionalText } from '../common/options'
import { findProgram } from '../common/programs'
import { listServiceModels } from '../common/service-models'
import { inLanguage, languageName } from '../common/text'
import { downloadLinkOf, type ListedModel, type ModelList } from './model-list'
import { POCKETSPHINX, startPocketSphinx } from './recognizers/pocketsphinx'
import type { Recognizer } from './recognizers/recognizer'
import { serviceRecognizer } from './recognizers/service'
import { findAddon, startWhisperCpp } from './recognizers/whisper-cpp'

const MIB = 1024 * 1024

/** The models that are offered for download, from the smallest to the best. */
const DOWNLOAD_SIZES = new Map([
  ['ggml-base.bin', 142 * MIB],
  ['ggml-small.bin', 466 * MIB],
  ['ggml-large-v3-turbo-q5_0.bin', 547 * MIB],
])
/**
 * Used when a download request is an object that names no model. It must stay a key of
 * `DOWNLOAD_SIZES`, or there might be no link for it.
 */
const DEFAULT_DOWNLOAD = 'ggml-base.bin'
/**
 * The captured part becomes the shown name: "ggml-base.bin" is listed as "Whisper base". Without
 * the g flag, `test` keeps no position between two names.
 */
const WHISPER_FILE = /^ggml-(.+)\.bin$/
const POCKETSPHINX_ID = 'pocketsphinx-en'

/**
 * Looks everything up anew on each call, so a finished download shows at once. PocketSphinx is
 * listed even if it isn't installed, but then as not downloaded and without a link.
 */
export async function listModels(context: PluginContext): Promise<ModelList> {
  const language = context.getLanguage()
  const pocketSphinx: ListedModel = {
    id: POCKETSPHINX_ID,
    name: inLanguage(texts.pocketSphinx, language),
    engine: 'pocketsphinx',
    isBuiltin: true,
    status: (await findProgram(POCKETSPHINX)) ? 'downloaded' : 'not-downloaded',
    size: 0,
    supportLangs: inLanguage(languageName('en'), language),
    downloadLink: '',
  }
  const serviceModels = (await listServiceModels(context)).map(
    ({ id, name, status }): ListedModel => ({
      id,
      name,
      engine: 'service',
      status,
      size: 0,
      supportLangs: inLanguage(texts.multilingual, language),
      downloadLink: '',
    }),
  )
  return {
    models: [...(await listWhisperModels(context)), pocketSphinx, ...serviceModels],
    folder: context.getWhisperModelPath(),
  }
}

/** If `language` is undefined, it is detected. Without `modelId`, the best available model is used. */
export async function startRecognizer(job: Job, modelId?: string, language?: string): Promise<Recognizer> {
  const { context } = job
  // Only a missing id leads to the default. An empty string is looked up like any other id and
  // ends as an unknown model.
  const id = modelId ?? (await defaultModelId(context, language))
  if (id === POCKETSPHINX_ID) return startPocketSphinx(job, language)
  const whisper = (await listWhisperModels(context)).find((model) => model.id === id)
  if (whisper?.status === 'not-downloaded') throw new EngineError(texts.notDownloaded(whisper.name))
  // The id doubles as the file name. It was found in the model folder just before, since only
  // files there have the status "downloaded".
  if (whisper) return startWhisperCpp(job, join(context.getWhisperModelPath(), whisper.id), language)
  const service = (await listServiceModels(context)).find((model) => model.id === id)
  if (!service) throw new EngineError(texts.unknownModel(id))
  return serviceRecognizer(job, service, language)
}

/** The agent sends a listed model or only its id. */
const downloadSchema = z.union([
  z.string(),
  z
    .object({ modelId: optionalText, modelValue: optionalText, id: optionalText })
    .transform(({ modelId, modelValue, id }) => modelId ?? modelValue ?? id ?? DEFAULT_DOWNLOAD),
])

/**
 * Runs as a job, whose signal is passed on so that cancelling also ends the download.
 */
export const downloadModel = (context: PluginContext, options: unknown) =>
  runJob(context, options, async ({ signal }) => {
    const id = downloadSchema.parse(options)
    const model = (await listModels(context)).models.find((listed) => listed.id === id)
    // A model that is already there counts as success without a download, also a service's model
    // or PocketSphinx. An unknown id has no status, so it gets past this check and fails on the
    // missing link.
    if (model?.status !== 'downloaded') {
      if (!model?.downloadLink) throw new EngineError(texts.noDownload(id))
      await context.downloadModel({ value: id, downloadLink: model.downloadLink }, signal)
    }
    return { id, status: 'downloaded' }
  })

async function listWhisperModels(context: PluginContext): Promise<ListedModel[]> {
  const fileSizes = await readModelFolder(context.getWhisperModelPath())
  // Later entries of the Map replace the size but keep the position. So the offered models come
  // first in their order, with the real file size instead of the nominal one once they are
  // downloaded, and other files from the folder follow by name.
  return [...new Map([...DOWNLOAD_SIZES, ...fileSizes])].map(([id, size]) => ({
    id,
    name: id.replace(WHISPER_FILE, 'Whisper $1'),
    engine: 'whisper.cpp',
    status: fileSizes.has(id) ? 'downloaded' : 'not-downloaded',
    size,
    supportLangs: inLanguage(
      isEnglishOnly(id) ? languageName('en') : texts.multilingual,
      context.getLanguage(),
    ),
    downloadLink: downloadLinkOf(id, textOf(context.modelBaseUrl)),
  }))
}

/**
 * Matches "ggml-base.en.bin" and also "ggml-small.en-tdrz.bin", because the code only has to end
 * at a word boundary.
 */
const isEnglishOnly = (id: string) => /\.en\b/.test(id)

/**
 * Maps the name of each model file to its size in bytes. A missing folder gives an empty Map;
 * other errors, such as a lack of permission, are passed on.
 */
async function readModelFolder(folder: string): Promise<Map<string, number>> {
  const names = await readdir(folder).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return [] // The first download creates it.
    throw error
  })
  const sizes = new Map<string, number>()
  for (const name of names.filter((name) => WHISPER_FILE.test(name)).sort()) {
    const facts = await stat(join(folder, name)).catch(() => undefined) // The target of a link may be missing.
    // `stat` follows links, so a linked model counts with the size of its target. A folder with a
    // fitting name is left out.
    if (facts?.isFile()) sizes.set(name, facts.size)
  }
  return sizes
}

/** Returns the largest Whisper model, or else a service's. PocketSphinx is used only if there is no other model. */
async function defaultModelId(context: PluginContext, language = 'en'): Promise<string> {
  const ready = (await listModels(context)).models.filter(({ status }) => status === 'downloaded')
  // With "ggml-base.bin" and "ggml-small.bin" downloaded, the second wins by its size. For "de", a
  // larger "ggml-medium.en.bin" would be dropped before sorting; without a language, "en" applies
  // and it stays.
  const [whisper] = ready
    .filter(({ engine, id }) => engine === 'whisper.cpp' && (language === 'en' || !isEnglishOnly(id)))
    .sort((a, b) => b.size - a.size)
  // Whisper files are of use only with the add-on. Without it, a service's model is taken even if
  // files are there.
  const best = (findAddon(context) && whisper) || ready.find(({ engine }) => engine === 'service')
  // PocketSphinx is returned without a check that it is installed or fits the language;
  // `startPocketSphinx` does both.
  return best?.id ?? POCKETSPHINX_ID
}

const texts = {
  pocketSphinx: {
    en: 'PocketSphinx (English only, rough)',
    zh: 'PocketSphinx（仅英语，较粗略）',
    zh_tw: 'PocketSphinx（僅英語，較粗略）',
    ja: 'PocketSphinx（英語のみ、精度は低め）',
  },
  multilingual: { en: 'Multilingual', zh: '多语言', zh_tw: '多語言', ja: '多言語' },
  // Takes the shown name, such as "Whisper small", while the two messages below take the id.
  notDownloaded: (name: string) => ({
    en: `${name} isn't downloaded yet; get it in the settings of the plugin "Speech recognition".`,
    zh: `${name} 尚未下载，请在插件“语音识别”的设置中下载。`,
    zh_tw: `${name} 尚未下載，請在外掛「語音辨識」的設定中下載。`,
    ja: `${name} はまだダウンロードされていません。プラグイン「音声認識」の設定でダウンロードしてください。`,
  }),
  unknownModel: (id: string) => ({
    en: `There is no recognition model "${id}"; choose one from the list.`,
    zh: `没有“${id}”这个识别模型，请从列表中选择。`,
    zh_tw: `沒有「${id}」這個辨識模型，請從清單中選擇。`,
    ja: `「${id}」という認識モデルはありません。一覧から選んでください。`,
  }),
  // Also the answer for PocketSphinx when it isn't installed, since its link is empty.
  noDownload: (id: string) => ({
    en: `"${id}" can't be downloaded; choose one of the listed Whisper models.`,
    zh: `“${id}”无法下载，请选择列表中的 Whisper 模型。`,
    zh_tw: `「${id}」無法下載，請選擇清單中的 Whisper 模型。`,
    ja: `「${id}」はダウンロードできません。一覧にある Whisper モデルを選んでください。`,
  }),
}
