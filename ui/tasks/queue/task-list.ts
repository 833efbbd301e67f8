// Holds the tasks of the current workspace and saves them. A task of another workspace can end in the meantime: its record is
// kept here until that workspace is shown again.
import { observable, runInAction } from 'mobx'
import type { Sivu } from '../../common/host'
import { type FileTaskState, isTaskActive } from '../../common/task-types'
import type { WorkspaceList, WorkspaceSession } from '../../library'
import { loadTasks, type StoredTasks, saveTasks } from './task-file'
import { CANCELLED_RESULT, createTask } from './task-records'

/** Changed tasks by `batchId`. Undefined stands for a deleted task. */
type Changes = Map<string, FileTaskState | undefined>

export class TaskList {
  readonly shown = observable.map<string, FileTaskState>([], { deep: false })
  /** The workspace whose tasks are shown. */
  workspaceId = ''

  readonly #session: WorkspaceSession
  readonly #stored: WorkspaceList<StoredTasks>
  /** Changes that have not been passed to the session yet, by workspace. */
  readonly #unsaved = new Map<string, Changes>()
  readonly #restoredWorkspaces = new Set<string>()
  #isFlushScheduled = false

  constructor(host: Sivu, session: WorkspaceSession) {
    this.#session = session
    this.#stored = session.list<StoredTasks>({
      name: 'tasks',
      initial: new Map(),
      load: () => loadTasks(host),
      save: (tasks) => saveTasks(host, tasks),
    })
    session.register({ flush: () => this.#flush() })
  }

  add(task: FileTaskState) {
    runInAction(() => this.shown.set(task.batchId, task))
  }

  remove(batchId: string) {
    runInAction(() => this.shown.delete(batchId))
    this.#noteChange(this.workspaceId, batchId, undefined)
  }

  /** Schedules a save. Changes that come together are written once. */
  save(task: FileTaskState, workspaceId = this.workspaceId) {
    this.#noteChange(workspaceId, task.batchId, task)
  }

  /**
   * Shows the list that the session has just loaded, together with the `live` tasks, which this window has queued or runs.
   * Other tasks that were stored as unfinished are marked as cancelled and returned. Unfinished tasks that appear after the
   * first load run on another computer that works in the same library.
   */
  restore(workspaceId: string, live: FileTaskState[]): FileTaskState[] {
    const own: Changes = new Map(this.#unsaved.get(workspaceId))
    for (const task of live) own.set(task.batchId, task)
    const isFirst = !this.#restoredWorkspaces.has(workspaceId)
    this.#restoredWorkspaces.add(workspaceId)
    const interrupted: FileTaskState[] = []
    const tasks = new Map<string, FileTaskState>()
    for (const [batchId, stored] of this.#stored.value) {
      const isInterrupted = isFirst && isTaskActive(stored) && !own.has(batchId)
      const task = createTask(
        isInterrupted ? { ...stored, status: 'failed', result: CANCELLED_RESULT } : stored,
      )
      if (isInterrupted) interrupted.push(task)
      tasks.set(batchId, task)
    }
    applyChanges(tasks, own)

    this.workspaceId = workspaceId
    runInAction(() => this.shown.replace(tasks))
    for (const task of interrupted) this.save(task)
    this.#flush()
    return interrupted
  }

  #noteChange(workspaceId: string, batchId: string, task: FileTaskState | undefined) {
    const changes: Changes = this.#unsaved.get(workspaceId) ?? new Map()
    this.#unsaved.set(workspaceId, changes.set(batchId, task))
    if (this.#isFlushScheduled) return
    this.#isFlushScheduled = true
    queueMicrotask(() => this.#flush())
  }

  #flush() {
    this.#isFlushScheduled = false
    const changes = this.#unsaved.get(this.workspaceId)
    if (!changes || !this.#stored.isOpen) return
    this.#unsaved.delete(this.workspaceId)
    const copies: Changes = new Map([...changes].map(([batchId, task]) => [batchId, task && { ...task }]))
    // The session reports a failure and tries again.
    void this.#session.change(this.#stored, (tasks) => applyChanges(new Map(tasks), copies))
  }
}

function applyChanges(tasks: Map<string, FileTaskState>, changes: Changes) {
  for (const [batchId, task] of changes) {
    if (task) tasks.set(batchId, task)
    else tasks.delete(batchId)
  }
  return tasks
}
