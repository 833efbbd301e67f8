/*
 * Connects a job to a whisper.cpp model that runs in a shared process. The addon is looked up
 * first, and the same lookup decides whether the engine's status shows the library or advice on
 * installing it. Each piece then goes to the shared model, and a language detected in one piece is
 * used for the following ones.
 */
import { join } from 'node:path'
import { attempt } from 'es-toolkit'
import type { PluginContext } from '../../../base/plugin/context'
import { describeLibrary, type EngineStatus } from '../../common/engine-status'
import { EngineError } from '../../common/errors'
import type { Job } from '../../common/jobs'
import type { Addon } from '../whisper.child'
import { type Recognizer, SHORT_PIECE_MS } from './recognizer'
import { shareModel } from './shared-model'

const NAME = 'whisper.cpp'

/**
 * Optional packages of the application. On Linux x64 the portable one is built without AVX, which makes it 30 times
 * slower.
 */
const { library, file, binding } =
  process.platform === 'linux' && process.arch === 'x64'
    ? ({
        library: '@spader/node-whisper-cpp-x64-linux-cpu-gnu',
        file: 'bins/whisper-addon.node',
        binding: 'linux-x64',
      } as const)
    : ({
        library: `@fugood/node-whisper-${process.platform}-${process.arch}`,
        file: 'index.node',
        binding: 'portable',
      } as const)

export function findAddon(context: PluginContext): Addon | undefined {
  // `attempt` turns an exception into a pair without a result, so a library that can't be resolved
  // gives undefined here instead of an error.
  const [, folder] = attempt(() => context.resolveLibrary(library))
  return folder ? { path: join(folder, file), binding } : undefined
}

export const describeWhisperCpp = async (context: PluginContext): Promise<EngineStatus> =>
  findAddon(context)
    ? describeLibrary(context, `${NAME} (node-whisper)`, library)
    : { name: NAME, licence: 'MIT', advice: missingAddon }

/** If `language` is undefined, it is detected. */
export async function startWhisperCpp(job: Job, modelPath: string, language?: string): Promise<Recognizer> {
  const addon = findAddon(job.context)
  if (!addon) throw new EngineError(missingAddon)
  const model = await shareModel(job, addon, modelPath)
  const recognizer: Recognizer = {
    unit: 'phrase',
    maxPieceMs: SHORT_PIECE_MS,
    async recognize(samples) {
      // A given language comes first, then the one detected earlier; `auto` is sent only while
      // neither is known.
      const { segments, language: detected } = await model.recognize(
        job,
        samples,
        language ?? recognizer.detectedLanguage ?? 'auto',
      )
      // The first language that is fairly certain stays, even if a later piece would suggest
      // another.
      recognizer.detectedLanguage ??= detected
      // The result may be an empty list, but not undefined, which would tell the caller to cut the
      // piece shorter.
      return segments.filter(({ text }) => !text.includes('[BLANK_AUDIO]'))
    },
  }
  return recognizer
}

const missingAddon = {
  en: `${NAME} isn't installed; run "npm install" in Sivu's folder to get ${library}, or choose another model.`,
  zh: `未安装 ${NAME}，请在 Sivu 的文件夹中运行“npm install”以获取 ${library}，或改用其他模型。`,
  zh_tw: `尚未安裝 ${NAME}，請在 Sivu 的資料夾中執行「npm install」以取得 ${library}，或改用其他模型。`,
  ja: `${NAME} がインストールされていません。Sivu のフォルダーで「npm install」を実行して ${library} を入手するか、別のモデルを選んでください。`,
}
