// The running imports with their names and progress, for the screens that show and cancel them.

import { makeObservable, observableRef, runInAction } from 'mobx'
import { toError } from '../../../base/values'
import { generatepid } from '../../common/ids'

export type ImportState = 'waiting' | 'running' | 'done' | 'failed' | 'cancelled'

export class ImportJob {
  state: ImportState = 'waiting'
  /** In percent. Only large files report values between 0 and 100. */
  progress = 0
  error: Error | undefined = undefined
  /** Becomes the document's id. */
  readonly id = generatepid()

  constructor(
    readonly name: string,
    private readonly stop: (id: string) => void,
  ) {
    makeObservable(this, { state: observableRef, progress: observableRef, error: observableRef })
  }

  get hasEnded() {
    return this.state !== 'waiting' && this.state !== 'running'
  }

  /** The host removes what it has already copied. */
  cancel() {
    if (this.hasEnded) return
    const wasRunning = this.state === 'running'
    this.#set({ state: 'cancelled' })
    if (wasRunning) this.stop(this.id)
  }

  report(progress: number) {
    this.#set({ progress })
  }

  /** Never rejects. Resolves to undefined when the job was cancelled or failed. */
  async run<T>(work: () => Promise<T>): Promise<T | undefined> {
    if (this.hasEnded) return undefined
    this.#set({ state: 'running' })
    try {
      const result = await work()
      if (this.isCancelled) return undefined
      this.#set({ state: 'done', progress: 100 })
      return result
    } catch (error) {
      if (!this.isCancelled) this.fail(error)
      return undefined
    }
  }

  fail(error: unknown) {
    this.#set({ state: 'failed', error: toError(error) })
  }

  get isCancelled() {
    return this.state === 'cancelled'
  }

  #set(changes: Partial<Pick<ImportJob, 'state' | 'progress' | 'error'>>) {
    runInAction(() => Object.assign(this, changes))
  }
}

export class ImportQueue {
  /** In the order in which the files were chosen. Finished jobs stay until the next import begins. */
  jobs: ImportJob[] = []

  constructor(private readonly stop: (id: string) => void) {
    makeObservable(this, { jobs: observableRef })
  }

  get isRunning(): boolean {
    return this.jobs.some((job) => !job.hasEnded)
  }

  get(id: string): ImportJob | undefined {
    return this.jobs.find((job) => job.id === id)
  }

  add(names: string[]): ImportJob[] {
    const jobs = names.map((name) => new ImportJob(name, this.stop))
    this.#show([...(this.isRunning ? this.jobs : []), ...jobs])
    return jobs
  }

  /** Replaces the job of an archive by jobs for its files. */
  replace(job: ImportJob, names: string[]): ImportJob[] {
    const jobs = names.map((name) => new ImportJob(name, this.stop))
    this.#show(this.jobs.flatMap((one) => (one === job ? jobs : one)))
    return jobs
  }

  cancelAll() {
    for (const job of this.jobs) job.cancel()
  }

  /** Removes the finished jobs. */
  clear() {
    this.#show(this.jobs.filter((job) => !job.hasEnded))
  }

  #show(jobs: ImportJob[]) {
    runInAction(() => {
      this.jobs = jobs
    })
  }
}
