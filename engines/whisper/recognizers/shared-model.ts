// The whisper.cpp process with the model that was used last. Loading a model takes seconds and gigabytes, so recordings
// that are transcribed at once share it piece by piece, and the next one finds it loaded.
import { setImmediate } from 'node:timers/promises'
import { promiseWithSignal } from '../../../base/timeout'
import { startChild } from '../../common/child/start-child'
import { CancelledError } from '../../common/errors'
import type { Job } from '../../common/jobs'
import type { TimedText } from '../../common/segment'
import type { Addon, operations } from '../whisper.child'
import { PIECE_END } from './piece-end'

/** Gives the user enough time to choose the next recording. */
const KEEP_LOADED_MS = 60_000

/** A less probable result is only a guess, for example for music, so the language is detected again in the next piece. */
const MIN_PROBABILITY = 0.5
const DETECTED_LANGUAGE = /auto-detected language: (\w+) \(p = ([\d.]+)\)/

interface RecognizedPiece {
  segments: TimedText[]
  /** Set only if the language had to be detected and is fairly certain. */
  language?: string
}

let current: SharedModel | undefined

/** Returns the model in its process, which keeps running until the job ends and for a while after that. */
export async function shareModel(job: Job, addon: Addon, path: string): Promise<SharedModel> {
  job.signal.throwIfAborted() // Otherwise the model would wait forever for the event that releases it.
  if (current?.path !== path || !current.isUsable) {
    current?.replace()
    current = new SharedModel(job, addon, path)
  }
  const model = current
  model.acquire(job)
  await model.loaded
  return model
}

class SharedModel {
  readonly loaded: Promise<void>
  readonly #end = new AbortController()
  readonly #child
  readonly #jobs = new Set<Job>()
  /** A context of whisper.cpp can process only one piece at a time. */
  #lastPiece: Promise<unknown> = Promise.resolve()
  #log = ''
  #isReplaced = false
  #timer?: NodeJS.Timeout

  constructor(
    { context }: Job,
    addon: Addon,
    readonly path: string,
  ) {
    this.#child = startChild<typeof operations>({ context, signal: this.#end.signal }, 'whisper', (text) => {
      this.#log += text
    })
    this.loaded = this.#child.call('load', addon, path)
    this.loaded.catch(() => this.#end.abort())
    this.#child.ended.then(() => this.#end.abort()) // The system may kill the process to free memory while no job uses it.
  }

  get isUsable() {
    return !this.#isReplaced && !this.#end.signal.aborted
  }

  acquire(job: Job) {
    clearTimeout(this.#timer)
    this.#jobs.add(job)
    job.signal.addEventListener('abort', () => this.#release(job), { once: true })
  }

  /** Ends the process as soon as no job uses it. New jobs get a new process. */
  replace() {
    this.#isReplaced = true
    if (!this.#jobs.size) this.#end.abort()
  }

  recognize({ signal }: Job, samples: Uint8Array, language: string): Promise<RecognizedPiece> {
    const piece = this.#lastPiece.then(() => {
      signal.throwIfAborted()
      return this.#recognize(samples, language)
    })
    this.#lastPiece = piece.catch(() => {})
    // A running piece can't be stopped while others use the process, so a cancelled job doesn't wait for it.
    return promiseWithSignal(piece, signal)
  }

  async #recognize(samples: Uint8Array, language: string): Promise<RecognizedPiece> {
    this.#log = ''
    try {
      const segments = await this.#child.call('recognize', samples, language)
      // The log comes through another pipe, and may arrive after the result.
      while (!this.#log.includes(PIECE_END) && !this.#end.signal.aborted) await setImmediate()
      const [, detected, probability] = DETECTED_LANGUAGE.exec(this.#log) ?? []
      return { segments, ...(Number(probability) >= MIN_PROBABILITY && { language: detected }) }
    } catch (error) {
      // New jobs get a new process. Other recordings finish in this one, since the failure may concern only this piece.
      this.replace()
      throw error
    }
  }

  #release(job: Job) {
    this.#jobs.delete(job)
    if (this.#jobs.size) return
    const isCancelled = job.signal.reason instanceof CancelledError
    if (isCancelled || this.#isReplaced) this.#end.abort()
    else this.#timer = setTimeout(() => this.#end.abort(), KEEP_LOADED_MS).unref()
  }
}
