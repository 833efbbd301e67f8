// Runs whisper.cpp through one of its two native bindings.
import { createRequire } from 'node:module'
import { availableParallelism } from 'node:os'
import { basename } from 'node:path'
import { serve } from '../common/child/serve'
import { EngineError } from '../common/errors'
import type { TimedText } from '../common/segment'

export interface Addon {
  path: string
  binding: keyof typeof bindings
}

type Recognize = (samples: Int16Array<ArrayBuffer>, language: string) => Promise<TimedText[]>
type NativeSegment = { t0: number; t1: number; text: string }

interface NativeModule {
  WhisperContext: new (
    options: object,
  ) => {
    transcribe(options: object): Promise<NativeSegment[]>
    transcribeData(samples: ArrayBuffer, options: object): { promise: Promise<{ segments: NativeSegment[] }> }
  }
}

/** More bring little, and two jobs may run at once. */
const threads = Math.min(4, availableParallelism())

const bindings = {
  /** Takes floats and counts in 10 ms. */
  'linux-x64'({ WhisperContext }: NativeModule, model: string): Recognize {
    const whisper = new WhisperContext({ model, use_gpu: false })
    return async (samples, language) => {
      const pcm = new Float32Array(samples).map((sample) => sample / 32768)
      const segments = await whisper.transcribe({ pcm, language, threads })
      return segments.map(({ t0, t1, text }) => ({ from: t0 * 10, to: t1 * 10, text }))
    }
  },
  /** Takes 16-bit samples and counts in milliseconds. */
  portable({ WhisperContext }: NativeModule, filePath: string): Recognize {
    const whisper = new WhisperContext({ filePath, useGpu: process.platform === 'darwin' })
    return async (samples, language) => {
      const { segments } = await whisper.transcribeData(samples.buffer, { language, maxThreads: threads })
        .promise
      return segments.map(({ t0, t1, text }) => ({ from: t0, to: t1, text }))
    }
  },
}

let recognize: Recognize

export const operations = {
  load({ path, binding }: Addon, modelPath: string) {
    const native = createRequire(path)(path)
    try {
      recognize = bindings[binding](native, modelPath)
    } catch (error) {
      throw new EngineError(damagedModel(basename(modelPath)), { cause: error })
    }
  },
  /** The bytes are copied, since they arrive at any offset of a larger buffer. */
  recognize: (bytes: Uint8Array, language: string) =>
    recognize(new Int16Array(new Uint8Array(bytes).buffer), language),
}

const damagedModel = (name: string) => ({
  en: `The model ${name} is damaged; delete it and download it again.`,
  zh: `模型 ${name} 已损坏，请删除后重新下载。`,
  zh_tw: `模型 ${name} 已損毀，請刪除後重新下載。`,
  ja: `モデル ${name} が壊れています。削除してからダウンロードし直してください。`,
})

serve(operations)
