import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import type { Sivu } from '../../../common/host'
import type { MediaJob } from '../../session/media-job'

/** The model begins each line with the numbers of its units. The last line may be incomplete. */
const UNIT_RANGE = /^\s*\[[\d\s-]*(?:\]\s*|$)/gm

/** A running re-segmentation, with the model's answer so far. */
export class SegmentationJob implements MediaJob {
  readonly kind = 'segmentation'
  /** Empty while the model reads the whole transcript and plans. */
  answer = ''

  readonly signalId: string
  readonly maxCharsPerLine: number
  readonly #agent: Pick<Sivu['agent'], 'cancelChat'>
  /** An estimate of the answer's length, for the progress. */
  readonly #expectedChars: number
  readonly #controller = new AbortController()

  constructor(
    agent: Pick<Sivu['agent'], 'cancelChat'>,
    fileId: string,
    maxCharsPerLine: number,
    expectedChars: number,
  ) {
    this.#agent = agent
    this.signalId = `transcript-segment-${fileId}-${Date.now()}`
    this.maxCharsPerLine = maxCharsPerLine
    this.#expectedChars = expectedChars
    makeObservable(this, { answer: observableRef, text: computed })
  }

  get text(): string {
    return this.answer.replace(UNIT_RANGE, '')
  }

  get signal(): AbortSignal {
    return this.#controller.signal
  }

  get progress(): number {
    return Math.min(99, Math.floor((100 * this.text.length) / this.#expectedChars))
  }

  show(answer: string) {
    runInAction(() => {
      this.answer = answer
    })
  }

  cancel = () => {
    this.#controller.abort()
    this.#agent
      .cancelChat({ signalId: this.signalId, mode: 'agent' })
      .catch((error) => console.warn('The re-segmentation could not be stopped:', error))
  }
}
