// A first-in-first-out queue for each kind of task. Its timer runs only while there are tasks.
import { observable, runInAction } from 'mobx'
import type { FileTaskState, TaskQueueStats } from '../../common/task-types'
import { kindOf, taskKinds } from '../kinds'

const TICK_MS = 1000

export class TaskScheduler<Job extends { task: FileTaskState }> {
  readonly #waiting = observable.set<Job>([], { deep: false })
  readonly #processing = observable.set<Job>([], { deep: false })
  readonly #start: (job: Job) => void
  #timer: ReturnType<typeof setInterval> | undefined

  constructor(start: (job: Job) => void) {
    this.#start = start
  }

  enqueue(job: Job) {
    runInAction(() => this.#waiting.add(job))
    if (this.#timer) return
    this.#timer = setInterval(() => this.#tick(), TICK_MS)
    this.#tick()
  }

  /** Removes the job from its queue, or frees its slot for the next tick. */
  release(job: Job) {
    runInAction(() => {
      this.#waiting.delete(job)
      this.#processing.delete(job)
    })
  }

  get stats(): Record<string, TaskQueueStats> {
    const rows = Object.entries(taskKinds).map(([type, { maxConcurrency }]) => [
      type,
      { waiting: count(this.#waiting, type), processing: count(this.#processing, type), maxConcurrency },
    ])
    return Object.fromEntries(rows)
  }

  #tick() {
    runInAction(() => {
      for (const job of [...this.#waiting]) {
        if (!this.#waiting.has(job) || !this.#canStart(job)) continue
        this.#waiting.delete(job)
        this.#processing.add(job)
        this.#start(job)
      }
    })
    if (this.#waiting.size || this.#processing.size) return
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  /**
   * Two workspaces can have tasks with the same key. They must not run together, since the host identifies jobs by the
   * key.
   */
  #canStart({ task }: Job): boolean {
    if (count(this.#processing, task.taskType) >= kindOf(task).maxConcurrency) return false
    return ![...this.#processing].some((other) => other.task.batchId === task.batchId)
  }
}

const count = (jobs: Iterable<{ task: FileTaskState }>, taskType: string) =>
  [...jobs].filter(({ task }) => task.taskType === taskType).length
