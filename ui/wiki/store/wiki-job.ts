import { makeObservable, observable, runInAction } from 'mobx'
import { promiseWithSignal } from '../../../base/timeout'
import type { ChatMode } from '../../../bridge/ai'
import type { Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import type { WikiRecord } from '../record'
import type { WikiList } from './wiki-list'

/** What the learner reads of work that he has stopped himself. */
export const STOPPED = '已停止。'

export type WikiJobKind = 'index' | 'diagnosis' | 'practice' | 'review'

/** Long work on one wiki. Once it is stopped, it neither waits for anything nor changes the wiki any more. */
export class WikiJob {
  /** What is being done, for the learner. */
  step = ''
  /** From 0 to 1, of a step that consists of several parts. */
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

  /** As it stands now. */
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

  /** Sends a request that the host cancels as well when the job is stopped: it would still be paid. */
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
