import { makeObservable, observable, runInAction } from 'mobx'
import { promiseWithSignal } from '../../../base/timeout'
import type { ChatMode } from '../../../bridge/ai'
import type { Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import type { WikiRecord } from '../record'
import type { WikiList } from './wiki-list'

/** The error message of a job that the learner has stopped. */
export const STOPPED = '已停止。'

export type WikiJobKind = 'index' | 'diagnosis' | 'practice' | 'review'

/** A long-running operation on one wiki. A stopped job neither waits for anything nor changes the wiki any more. */
export class WikiJob {
  /** A description of the current step for the learner. */
  step = ''
  /** From 0 to 1, in a step that consists of several parts. */
  progress: number | undefined
  readonly #controller = new AbortController()

  constructor(
    readonly wikiId: string,
    readonly kind: WikiJobKind,
    private readonly wikis: WikiList,
  ) {
    makeObservable(this, { step: observable, progress: observable })
  }

  get signal(): AbortSignal {
    return this.#controller.signal
  }

  /** The wiki's current record. Throws when the job was stopped or the wiki was deleted. */
  get wiki(): WikiRecord {
    this.signal.throwIfAborted()
    const wiki = this.wikis.find(this.wikiId)
    if (!wiki) throw new Error('Wiki not found')
    return wiki
  }

  /** See `WikiList.change`. */
  async change(update: (wiki: WikiRecord) => WikiRecord, updatedAt?: number) {
    this.signal.throwIfAborted()
    await promiseWithSignal(this.wikis.change(this.wikiId, update, updatedAt), this.signal)
  }

  showStep(step: string, done = 0, total = 0) {
    runInAction(() => {
      this.step = total ? `${step} ${done}/${total}` : step
      this.progress = total ? done / total : undefined
    })
  }

  stop() {
    this.#controller.abort(new Error(STOPPED))
  }

  /** Sends a request. Stopping the job also cancels it in the host, since it would otherwise still cost money. */
  async request<T>(host: Sivu, mode: ChatMode, send: (signalId: string) => Promise<T>): Promise<T> {
    const { signal } = this
    const signalId = generatepid()
    const cancel = () =>
      void host.agent
        .cancelChat({ signalId, mode })
        .catch((error) => console.error('The request could not be cancelled:', error))
    signal.throwIfAborted()
    signal.addEventListener('abort', cancel)
    try {
      return await promiseWithSignal(send(signalId), signal)
    } finally {
      signal.removeEventListener('abort', cancel)
    }
  }
}
