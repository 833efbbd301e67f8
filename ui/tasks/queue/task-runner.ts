// Runs tasks from the queue to their end. Each attempt is a run of its own, and only the newest run of a task may change its
// record, since the worker of a cancelled run can answer long after a retry has started.
import { delay } from 'es-toolkit'
import { when } from 'mobx'
import { toSentError } from '../../../base/errors/coded-error'
import { toError } from '../../../base/values'
import type { FileTaskState } from '../../common/task-types'
import { kindOf } from '../kinds'
import type { CancelOptions, TaskAttempt, TaskChanges, TaskServices } from '../kinds/task-kind'
import type { TaskList } from './task-list'
import { announceTask, CANCELLED_RESULT, changeTask } from './task-records'
import { TaskScheduler } from './task-scheduler'

/** How long a retry waits for a worker that ignores its cancel. */
const MAX_OLD_RUN_WAIT_MS = 5000

/** A cancel is repeated until the worker ends, since the host finds no job to cancel while it still loads the plugin. */
const CANCEL_REPEAT_DELAYS_MS = [200, 300, 500, 1000, 2000, 4000, 8000]

export interface TaskRun {
  readonly task: FileTaskState
  readonly workspaceId: string
  readonly stop: AbortController
  /** Set once the worker has been started. Never rejects. */
  work?: Promise<void>
}

export class TaskRunner {
  readonly #services: TaskServices
  readonly #list: TaskList
  readonly #scheduler = new TaskScheduler<TaskRun>((run) => void this.#execute(run))
  /** The runs that are waiting or working, in all workspaces. */
  readonly #runs = new Map<FileTaskState, TaskRun>()
  /** The runs whose workers are active, by `batchId`. Progress reports belong to them. */
  readonly #working = new Map<string, TaskRun>()
  /** Promises that resolve when the worker of a cancelled run has ended, by `batchId`. */
  readonly #stopping = new Map<string, Promise<unknown>>()

  constructor(services: TaskServices, list: TaskList) {
    this.#services = services
    this.#list = list
  }

  get runs(): TaskRun[] {
    return [...this.#runs.values()]
  }

  get stats() {
    return this.#scheduler.stats
  }

  findWorking(batchId: string, taskType: string): TaskRun | undefined {
    const run = this.#working.get(batchId)
    return run?.task.taskType === taskType ? run : undefined
  }

  enqueue(task: FileTaskState) {
    const run = this.#addRun(task)
    this.#list.save(task)
    this.#announce(run)
    this.#scheduler.enqueue(run)
  }

  /** Adds a run for work that was started without a task. It takes no slot of the queue. */
  adopt(task: FileTaskState): TaskRun {
    const run = this.#addRun(task)
    run.work = Promise.resolve()
    this.#working.set(task.batchId, run)
    return run
  }

  update(run: TaskRun, changes: TaskChanges) {
    if (!this.#isCurrent(run)) return
    changeTask(run.task, changes)
    this.#announce(run)
  }

  complete(task: FileTaskState) {
    this.#end(task, { status: 'completed', progress: 100 })
  }

  fail(task: FileTaskState, error: Error) {
    const { message: errorMessage, reason } = toSentError(error)
    this.#end(task, { status: 'failed', progress: 0, result: { ...task.result, errorMessage, reason } })
  }

  /** Ends a task whose work was cancelled elsewhere. */
  endCancelled(task: FileTaskState) {
    this.#end(task, { status: 'failed', progress: 0, result: { ...task.result, ...CANCELLED_RESULT } })
  }

  async cancel(task: FileTaskState, options: CancelOptions = {}) {
    const run = this.#runs.get(task)
    run?.stop.abort()
    // The cancel is sent before the task is announced as cancelled, since a listener may then start a retry.
    const stopped = run?.work && this.stopWorker(task, options, run.work)
    this.endCancelled(task)
    await stopped
  }

  /** Also stops jobs that were started before the window was reloaded. Never rejects. */
  async stopWorker(task: FileTaskState, options: CancelOptions, work?: Promise<void>) {
    const { batchId } = task
    const cancelled = this.#cancelWorker(task, options)
    const ended = Promise.all([cancelled, work]).then(() => {
      if (this.#stopping.get(batchId) === ended) this.#stopping.delete(batchId)
    })
    this.#stopping.set(batchId, ended)
    if (work) void this.#repeatCancel({ ...task }, ended)
    await cancelled
  }

  async #cancelWorker(task: FileTaskState, options: CancelOptions) {
    try {
      await kindOf(task).cancel?.(task, this.#services, options)
    } catch (error) {
      console.error(`The worker of the task ${task.batchId} was not stopped:`, error)
    }
  }

  async #repeatCancel(task: FileTaskState, ended: Promise<unknown>) {
    for (const [index, delayMs] of CANCEL_REPEAT_DELAYS_MS.entries()) {
      await Promise.race([ended, delay(delayMs)])
      // A retry has the same id, and must not be cancelled.
      if (this.#stopping.get(task.batchId) !== ended || this.#working.has(task.batchId)) return
      const isLastTry = index === CANCEL_REPEAT_DELAYS_MS.length - 1
      await this.#cancelWorker(task, { silent: true, isLastTry })
    }
  }

  #addRun(task: FileTaskState): TaskRun {
    const run = { task, workspaceId: this.#list.workspaceId, stop: new AbortController() }
    this.#runs.set(task, run)
    return run
  }

  async #execute(run: TaskRun) {
    const { task } = run
    changeTask(task, { status: 'processing' })
    this.#announce(run)
    const oldRun = this.#stopping.get(task.batchId)
    if (oldRun) await Promise.race([oldRun, delay(MAX_OLD_RUN_WAIT_MS)])
    if (!this.#isCurrent(run)) return
    this.#working.set(task.batchId, run)
    run.work = this.#work(run)
  }

  async #work(run: TaskRun) {
    const { task } = run
    const kind = kindOf(task)
    try {
      await kind.run(this.#attemptOf(run), this.#services)
      if (this.#isCurrent(run) && !kind.endsByPush) this.complete(task)
    } catch (error) {
      if (!this.#isCurrent(run)) return
      const { batchId, taskType, fileId, fileData } = task
      console.warn(
        '[task][executeFileTask][failed]',
        { batchId, taskType, fileId, name: fileData.name },
        error,
      )
      this.fail(task, toError(error))
    }
  }

  #attemptOf(run: TaskRun): TaskAttempt {
    return {
      task: run.task,
      signal: run.stop.signal,
      update: (changes, { save } = {}) => {
        this.update(run, changes)
        if (save && this.#isCurrent(run)) this.#list.save(run.task, run.workspaceId)
      },
      waitForOwnWorkspace: () => this.#waitForWorkspace(run),
    }
  }

  async #waitForWorkspace(run: TaskRun) {
    const { dataStore, workspaceStore } = this.#services
    const { signal } = run.stop
    const isShown = () =>
      dataStore.areFilesOpen && workspaceStore.curWorkspace?.workspaceId === run.workspaceId
    signal.throwIfAborted()
    if (isShown()) return
    this.#release(run) // The user may stay in the other workspace for long, and its tasks need the slot.
    await when(isShown, { signal })
  }

  #end(task: FileTaskState, outcome: Partial<FileTaskState>) {
    const run = this.#runs.get(task)
    const { workspaceId } = run ?? this.#list
    this.#runs.delete(task)
    if (run) this.#release(run)
    changeTask(task, outcome)
    this.#list.save(task, workspaceId)
    this.#announce({ task, workspaceId })
  }

  #release(run: TaskRun) {
    this.#scheduler.release(run)
    if (this.#working.get(run.task.batchId) === run) this.#working.delete(run.task.batchId)
  }

  /** Announces only tasks of the current workspace, since a copied library has tasks with the same ids. */
  #announce({ task, workspaceId }: Pick<TaskRun, 'task' | 'workspaceId'>) {
    if (workspaceId === this.#list.workspaceId) announceTask(task)
  }

  #isCurrent(run: TaskRun) {
    return this.#runs.get(run.task) === run
  }
}
