// Runs one translation at a time for a document, with its cancellation, its progress and the notice when it fails.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { session } from '../../library'
import type { TranslateStartParams } from '../params'
import { TranslationCancelledError } from '../service/failures'
import { type ItemListener, type TranslatingService, translateTexts } from './translate-texts'

export type TranslationOutcome = 'done' | 'failed' | 'cancelled'

export interface TranslationJob {
  /** Aborted by Cancel, by a newer start and by `dispose`. */
  readonly signal: AbortSignal
  /** Returns exactly one translation for each text, or throws; after a stop it always throws. One call at a time. */
  translate(texts: string[], onItem?: ItemListener): Promise<string[]>
  setProgress(done: number, total: number): void
}

export class TranslationRun {
  /** The parameters of the running translation. */
  params: TranslateStartParams | undefined = undefined
  /** From 0 to 100. */
  progress = 0

  readonly #service: TranslatingService
  #controller: AbortController | undefined

  constructor(service: TranslatingService) {
    this.#service = service
    makeObservable(this, { params: observableRef, progress: observableRef })
  }

  get isRunning(): boolean {
    return this.params !== undefined
  }

  /**
   * Stops the previous translation and runs `work`, which translates the document's units and stores them. An error
   * from `work` is shown in one notice, unless the run was stopped. Never rejects. While it runs, the user is asked
   * before another workspace is opened or the window closes. It ends when its document or workspace is deleted.
   */
  async start(
    params: TranslateStartParams,
    work: (job: TranslationJob) => Promise<void>,
  ): Promise<TranslationOutcome> {
    this.cancel()
    const controller = new AbortController()
    const { signal } = controller
    this.#controller = controller
    this.#show(params, 0)
    const leaveSession = session.register({
      hasJobs: () => true,
      cancelJobs: this.cancel,
      leave: (isDiscarded) => {
        if (isDiscarded) this.cancel() // In a workspace that stays, the result can still be stored.
      },
      endWorkFor: (fileIds) => {
        if (params.fileId && fileIds.includes(params.fileId)) this.cancel()
      },
    })
    try {
      await work({
        signal,
        translate: (texts, onItem) => translateTexts(this.#service, params, texts, { signal, onItem }),
        setProgress: (done, total) => {
          if (!signal.aborted) this.#show(params, total ? Math.min(100, Math.floor((done * 100) / total)) : 0)
        },
      })
      return signal.aborted ? 'cancelled' : 'done'
    } catch (error) {
      if (error instanceof TranslationCancelledError || signal.aborted) return 'cancelled'
      console.error('Translation failed:', error)
      toast.error(storeMessage('sivu596', '翻译失败'), error)
      return 'failed'
    } finally {
      leaveSession()
      if (this.#controller === controller) this.cancel()
    }
  }

  cancel = () => {
    this.#controller?.abort()
    this.#controller = undefined
    this.#show(undefined, 0)
  }

  dispose() {
    this.cancel()
  }

  #show(params: TranslateStartParams | undefined, progress: number) {
    runInAction(() => {
      this.params = params
      this.progress = progress
    })
  }
}
