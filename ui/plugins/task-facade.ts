// Gives access to the background tasks. This area can't import `ui/tasks/`, which therefore connects them at the start.
import type { PluginManifest } from '../../bridge/plugins'
import type { Notifications } from '../../bridge/pushes'
import type {
  BatchTaskRequest,
  FileTaskState,
  TaskModel,
  TaskQueueStats,
  TaskStatus,
  TaskType,
} from '../common/task-types'
import { isTaskActive } from '../common/task-types'
import type { OpenRecord } from '../common/types'

export interface WhisperSegmentMessage {
  batchId: string
  /** One segment, or the whole list so far. */
  segment: unknown
  progress?: unknown
}

export interface BackgroundTasks {
  /** The tasks of the current workspace by `batchId`, oldest first. */
  readonly fileTaskStates: ReadonlyMap<string, FileTaskState>
  /**
   * Creates a task for each file or link. A file with an active task is skipped, a finished task runs again with the new
   * options.
   */
  createBatchTask(request: BatchTaskRequest): void
  createTTSTask(config: OpenRecord): string
  createModelTask(model: TaskModel): string
  createPluginUpdateTask(entry: PluginManifest): string
  /** Cancels the task at once. Resolves when its worker has been told to stop. Never rejects. */
  cancelFileTask(batchId: string, options?: { silent?: boolean }): Promise<void>
  retryFileTask(batchId: string): void
  deleteFileTask(batchId: string): void
  getTaskQueueStats(): Record<string, TaskQueueStats>
  /** `report.signalId` is the id of the task. */
  updateFileProgress(report: OpenRecord, taskType: TaskType): void
  /** Adds segments to a running transcription. */
  addWhisperSegment(message: WhisperSegmentMessage): void
  /** Ends the task of a video download that was started without a task. */
  endDownload(message: Notifications['ytdlp:ended']): void
  completeModelDownload(message: Notifications['model-download:completed']): void
  failModelDownload(message: Notifications['model-download:failed']): void
  /** Ends a task whose download was cancelled on the screen of a plugin. */
  endCancelledModelDownload(message: Notifications['model-download:cancelled']): void
}

export class TaskFacade implements BackgroundTasks {
  #connected: BackgroundTasks | undefined

  connectTasks(tasks: BackgroundTasks) {
    this.#connected = tasks
  }

  get fileTaskStates() {
    return this.#tasks.fileTaskStates
  }

  /** The number of tasks that are waiting or running. */
  get activeTaskCount(): number {
    return [...this.fileTaskStates.values()].filter(isTaskActive).length
  }

  getFileTaskState = (batchId: string) => this.fileTaskStates.get(batchId)

  getFileTasksByFileId = (fileId: string, taskType?: TaskType, status?: TaskStatus) =>
    [...this.fileTaskStates.values()].filter(
      (task) =>
        task.fileData.fileId === fileId &&
        (!taskType || task.taskType === taskType) &&
        (!status || task.status === status),
    )

  /** Returns all tasks, newest first. */
  getAllFileTaskStates = () => [...this.fileTaskStates.values()].sort((a, b) => b.createdAt - a.createdAt)

  getTaskQueueStats = () => this.#tasks.getTaskQueueStats()
  createBatchTask = (request: BatchTaskRequest) => this.#tasks.createBatchTask(request)
  createTTSTask = (config: OpenRecord) => this.#tasks.createTTSTask(config)
  createModelTask = (model: TaskModel) => this.#tasks.createModelTask(model)
  createPluginUpdateTask = (entry: PluginManifest) => this.#tasks.createPluginUpdateTask(entry)
  cancelFileTask: BackgroundTasks['cancelFileTask'] = (...args) => this.#tasks.cancelFileTask(...args)
  retryFileTask = (batchId: string) => this.#tasks.retryFileTask(batchId)
  deleteFileTask = (batchId: string) => this.#tasks.deleteFileTask(batchId)
  updateFileProgress = (report: OpenRecord, taskType: TaskType) =>
    this.#tasks.updateFileProgress(report, taskType)
  addWhisperSegment: BackgroundTasks['addWhisperSegment'] = (message) =>
    this.#tasks.addWhisperSegment(message)
  endDownload: BackgroundTasks['endDownload'] = (message) => this.#tasks.endDownload(message)
  completeModelDownload: BackgroundTasks['completeModelDownload'] = (message) =>
    this.#tasks.completeModelDownload(message)
  failModelDownload: BackgroundTasks['failModelDownload'] = (message) =>
    this.#tasks.failModelDownload(message)
  endCancelledModelDownload: BackgroundTasks['endCancelledModelDownload'] = (message) =>
    this.#tasks.endCancelledModelDownload(message)

  get #tasks(): BackgroundTasks {
    if (!this.#connected) throw new Error('The background tasks are not connected')
    return this.#connected
  }
}
