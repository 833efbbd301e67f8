// Runs whisper.cpp through one of its two native bindings.
import { createRequire } from 'node:module'
import { availableParallelism, cpus } from 'node:os'
import { basename } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { clamp, sum, sumBy } from 'es-toolkit'
import { serve } from '../common/child/serve'
import { EngineError } from '../common/errors'
import type { TimedText } from '../common/segment'
import { PIECE_END } from './recognizers/piece-end'

export interface Addon {
  path: string
  binding: keyof typeof bindings
}

type Recognize = (samples: Int16Array<ArrayBuffer>, language: string, threads: number) => Promise<TimedText[]>
type NativeSegment = { t0: number; t1: number; text: string }

interface NativeModule {
  WhisperContext: new (
    options: object,
  ) => {
    transcribe(options: object): Promise<NativeSegment[]>
    transcribeData(samples: ArrayBuffer, options: object): { promise: Promise<{ segments: NativeSegment[] }> }
  }
}

const MAX_THREADS = 4 // More threads hardly help.
const IDLE_SAMPLE_MS = 100

/**
 * The threads of whisper.cpp wait for each other after every layer. On a busy machine one of them is always delayed, and four
 * threads take several times as long as one. So only idle processors get a thread.
 */
async function countThreads(): Promise<number> {
  const before = processorTimes()
  await setTimeout(IDLE_SAMPLE_MS)
  const after = processorTimes()
  const elapsed = after.total - before.total
  const idleShare = elapsed && (after.idle - before.idle) / elapsed // Some sandboxes don't report the times.
  return clamp(Math.floor(idleShare * availableParallelism()), 1, MAX_THREADS)
}

function processorTimes() {
  const times = cpus().map((processor) => processor.times)
  return { idle: sumBy(times, ({ idle }) => idle), total: sumBy(times, (one) => sum(Object.values(one))) }
}

const bindings = {
  /** This binding takes floats, and its times are in units of 10 ms. */
  'linux-x64'({ WhisperContext }: NativeModule, model: string): Recognize {
    const whisper = new WhisperContext({ model, use_gpu: false })
    return async (samples, code, threads) => {
      const pcm = new Float32Array(samples).map((sample) => sample / 32768)
      // The binding drops the value "auto", and whisper.cpp then assumes English. It reads the text only up to the zero byte.
      const language = code === 'auto' ? 'auto\0' : code
      const segments = await whisper.transcribe({ pcm, language, threads })
      return segments.map(({ t0, t1, text }) => ({ from: t0 * 10, to: t1 * 10, text }))
    }
  },
  /** This binding takes 16-bit samples, and its times are in milliseconds. */
  portable({ WhisperContext }: NativeModule, filePath: string): Recognize {
    const whisper = new WhisperContext({ filePath, useGpu: process.platform === 'darwin' })
    return async (samples, language, maxThreads) => {
      const { segments } = await whisper.transcribeData(samples.buffer, { language, maxThreads }).promise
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
  async recognize(bytes: Uint8Array, language: string): Promise<TimedText[]> {
    const samples = new Int16Array(new Uint8Array(bytes).buffer)
    try {
      return await recognize(samples, language, await countThreads())
    } finally {
      process.stderr.write(`${PIECE_END}\n`)
    }
  },
}

const damagedModel = (name: string) => ({
  en: `The model ${name} is damaged; delete it and download it again.`,
  zh: `模型 ${name} 已损坏，请删除后重新下载。`,
  zh_tw: `模型 ${name} 已損毀，請刪除後重新下載。`,
  ja: `モデル ${name} が壊れています。削除してからダウンロードし直してください。`,
})

serve(operations)
