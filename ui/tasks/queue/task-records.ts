// Functions that create, change and announce the records of tasks.
import { observable, runInAction } from 'mobx'
import { customEvents, eventBus } from '../../common/events'
import type { FileTaskState, TaskStatusChange } from '../../common/task-types'

/** The message is the key of the text "Cancelled", so that it follows the interface language. */
export const CANCELLED_RESULT = { errorCode: 'canceled', errorMessage: 'sivu1193' }

/**
 * These four fields have no default in `createTask`, so the caller must supply them.
 */
export type TaskDraft = Pick<FileTaskState, 'batchId' | 'taskType' | 'fileData' | 'config'> &
  Partial<FileTaskState>

/**
 * The draft is spread last, so a stored task keeps its own status, progress and times.
 */
export function createTask(draft: TaskDraft): FileTaskState {
  const now = Date.now()
  const task: FileTaskState = {
    fileId: '',
    status: 'pending',
    progress: 0,
    createdAt: now,
    updatedAt: now,
    ...draft,
  }
  // Only the fields are tracked, so `result` or `config` must be replaced as a whole. The caller
  // must keep the returned object, not its draft.
  return observable(task, undefined, { deep: false })
}

/**
 * Observers see all changes at once. `updatedAt` is always set anew, even if `changes` contains
 * one.
 */
export function changeTask(task: FileTaskState, changes: Partial<FileTaskState>) {
  runInAction(() => Object.assign(task, changes, { updatedAt: Date.now() }))
}

export function announceTask(task: FileTaskState, status: TaskStatusChange['status'] = task.status) {
  const { batchId, taskType, progress, parseType, parseStage, speed, result, createdAt, updatedAt } = task
  eventBus.emit(customEvents.taskStatusChange, {
    fileId: task.fileData.fileId,
    taskType,
    status,
    batchId,
    progress,
    parseType,
    parseStage,
    speed,
    result,
    createdAt,
    updatedAt,
  })
}
