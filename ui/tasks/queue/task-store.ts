// The operations on background tasks, for screens and for the host's pushes. Other areas call them through `pluginStore`.
import { omit } from 'es-toolkit'
import { runInAction } from 'mobx'
import { CodedError, restoreError } from '../../../base/errors/coded-error'
import { isRecord, textOf } from '../../../base/values'
import type { PluginManifest } from '../../../bridge/plugins'
import type { Notifications } from '../../../bridge/pushes'
import { customEvents, eventBus } from '../../common/events'
import { generatepid } from '../../common/ids'
import {
  type BatchTaskRequest,
  type FileTaskState,
  isTaskActive,
  type TaskModel,
  type TaskType,
} from '../../common/task-types'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord, OpenRecord } from '../../common/types'
import type { WorkspaceSession } from '../../library'
import type { BackgroundTasks, WhisperSegmentMessage } from '../../plugins'
import { kindOf } from '../kinds'
import { outputPathOf } from '../kinds/task-files'
import type { TaskServices } from '../kinds/task-kind'
import { LiveSegments } from '../kinds/transcript/live-segments'
import { TaskList } from './task-list'
import { announceTask, changeTask, createTask, type TaskDraft } from './task-records'
import { type TaskRun, TaskRunner } from './task-runner'

/** Clears what a finished run has left on the record of its task. */
const RESET: Partial<FileTaskState> = {
  status: 'pending',
  progress: 0,
  result: undefined,
  parseType: undefined,
  parseStage: undefined,
  speed: undefined,
  taskId: undefined,
}

export class TaskStore implements BackgroundTasks {
  readonly #services: TaskServices
  readonly #list: TaskList
  readonly #runner: TaskRunner
  /** The ids of deleted tasks. Late reports of their downloads must not create a new task. */
  readonly #deletedIds = new Set<string>()
  /** Runs for downloads that were started without a task. */
  readonly #adopted = new WeakSet<TaskRun>()
  /** The segments of running transcriptions. */
  readonly #liveSegments = new WeakMap<TaskRun, LiveSegments>()

  constructor(services: TaskServices, session: WorkspaceSession) {
    this.#services = services
    this.#list = new TaskList(services.host, session)
    this.#runner = new TaskRunner(services, this.#list)
    session.register({
      reload: () => this.#restore(),
      hasJobs: () => this.#activeTasks.length > 0,
      hasJobsElsewhere: () => this.#runner.runs.length > this.#activeTasks.length,
      cancelJobs: () => this.#cancelAll(this.#activeTasks),
      endWorkFor: (fileIds, areErased) => {
        if (areErased) this.#cancelAll(this.#activeTasks.filter(({ fileId }) => fileIds.includes(fileId)))
      },
    })
  }

  get fileTaskStates() {
    return this.#list.shown
  }

  getTaskQueueStats = () => this.#runner.stats

  createBatchTask({ type, files, links = [], config = {} }: BatchTaskRequest) {
    runInAction(() => {
      if (files) for (const file of files) this.#startFileTask(type, file, { ...config })
      else for (const url of links) this.#startMediaTask('linkParse', withoutScheme(url), { ...config, url })
    })
  }

  createTTSTask(config: OpenRecord): string {
    const fileName = textOf(config.fileName) || untitled()
    return this.#startMediaTask('tts', fileName, { ...config, fileName })
  }

  createModelTask(model: TaskModel): string {
    const fileData = { classify: 'other', name: model.label ?? model.value, size: model.size }
    return this.#start({ batchId: model.value, taskType: 'modelDownload', fileData, config: model })
  }

  createPluginUpdateTask(manifest: PluginManifest): string {
    const { pluginId, title, name, icon } = manifest
    return this.#start({
      batchId: pluginId,
      taskType: 'pluginUpdate',
      fileData: { classify: 'other', name: textOf(title) || textOf(name) },
      coverUrl: textOf(icon) || undefined,
      createdAt: Date.now(),
      config: { pluginId, manifest, signalId: pluginId },
    })
  }

  async cancelFileTask(batchId: string, options?: { silent?: boolean }) {
    const task = this.fileTaskStates.get(batchId)
    if (task) await this.#runner.cancel(task, options)
  }

  retryFileTask(batchId: string) {
    const task = this.fileTaskStates.get(batchId)
    if (!task) return
    const kind = kindOf(task)
    // Another copy of this library may have stored the task, so the document's current record is preferred.
    const fileData = this.#services.dataStore.getFileData(task.fileId) ?? task.fileData
    // The results lie where this version puts them, whatever folder a task from somebody else names.
    const outputPath = outputPathOf(this.#services.host, fileData, kind.outputFolder)
    const config = {
      ...omit(task.config, ['outputPath']),
      ...(task.status !== 'completed' && kind.retryConfig),
      ...(outputPath && { outputPath }),
    }
    this.#start({ batchId, taskType: task.taskType, fileData, config })
  }

  deleteFileTask(batchId: string) {
    const task = this.fileTaskStates.get(batchId)
    if (!task) return
    runInAction(() => {
      if (isTaskActive(task)) void this.#runner.cancel(task, { silent: true })
      this.#list.remove(batchId)
    })
    this.#deletedIds.add(batchId)
    const discarding = kindOf(task).discard?.(task, this.#services)
    discarding?.catch((error) => console.warn('Files of a deleted task stay:', error))
    announceTask(task, 'deleted')
  }

  updateFileProgress(report: OpenRecord, taskType: TaskType) {
    const signalId = textOf(report.signalId)
    const run =
      this.#runner.findWorking(signalId, taskType) ??
      (taskType === 'linkParse' ? this.#adoptDownload(signalId, report) : undefined) ??
      (taskType === 'modelDownload' ? this.#adoptModelDownload(signalId, report) : undefined)
    if (!run) return
    this.#runner.update(run, kindOf(run.task).readProgress?.(report) ?? {})
    if (this.#adopted.has(run) && run.task.progress >= 100) this.#runner.complete(run.task)
  }

  endDownload({ signalId, error }: Notifications['ytdlp:ended']) {
    const run = this.#runner.findWorking(signalId, 'linkParse')
    if (!run || !this.#adopted.has(run)) return
    if (error) this.#runner.fail(run.task, restoreError(error))
    else this.#runner.complete(run.task)
  }

  /** Passes segments on without saving the task, since there can be many. */
  addWhisperSegment({ batchId, segment, progress }: WhisperSegmentMessage) {
    const run = this.#runner.findWorking(batchId, 'transcript')
    if (!run) return
    const live = this.#liveSegments.get(run) ?? new LiveSegments()
    this.#liveSegments.set(run, live)
    live.add(segment)
    if (progress !== undefined) this.#runner.update(run, kindOf(run.task).readProgress?.({ progress }) ?? {})
    eventBus.emit(customEvents.whisperSegment, {
      fileId: run.task.fileId,
      batchId,
      segment: live.list,
      progress: isRecord(progress) ? progress : { progress: run.task.progress },
    })
  }

  completeModelDownload({ modelValue }: Notifications['model-download:completed']) {
    // A plugin's own screen may have downloaded the model of a task that had failed.
    const task =
      this.#runner.findWorking(modelValue, 'modelDownload')?.task ?? this.fileTaskStates.get(modelValue)
    if (task?.taskType !== 'modelDownload') return
    changeTask(task, { result: undefined })
    this.#runner.complete(task)
  }

  failModelDownload({ modelValue, error, reason }: Notifications['model-download:failed']) {
    const run = this.#runner.findWorking(modelValue, 'modelDownload')
    if (run)
      this.#runner.fail(
        run.task,
        new CodedError('modelDownloadFailed', {}, { detail: reason ?? error, message: error }),
      )
  }

  endCancelledModelDownload({ modelValue }: Notifications['model-download:cancelled']) {
    this.#deletedIds.delete(modelValue)
    const run = this.#runner.findWorking(modelValue, 'modelDownload')
    if (run) this.#runner.endCancelled(run.task)
  }

  #startFileTask(taskType: TaskType, file: LibraryFileRecord, options: OpenRecord) {
    const batchId = this.#batchIdOf(taskType, file.fileId, options)
    const outputPath = outputPathOf(this.#services.host, file, kindOf({ taskType }).outputFolder)
    const config = { ...options, signalId: batchId, ...(outputPath && { outputPath }) }
    this.#start({ batchId, taskType, fileId: file.fileId, fileData: file, coverUrl: file.coverUrl, config })
  }

  #batchIdOf(taskType: TaskType, fileId: string, { translateId }: OpenRecord): string {
    if (taskType === 'toMd') return fileId
    if (taskType !== 'transcript') return `${fileId}-${textOf(translateId) || taskType}`
    const [earlier] = this.#services.pluginStore.getFileTasksByFileId(fileId, taskType)
    return earlier?.batchId ?? `transcript-${fileId}-${generatepid()}`
  }

  /** Starts a task whose result becomes a new document. */
  #startMediaTask(taskType: TaskType, name: string, options: OpenRecord): string {
    const batchId = generatepid()
    const config = { ...options, signalId: batchId }
    return this.#start({ batchId, taskType, fileData: { classify: 'media', name }, config })
  }

  /** Queues a new task, or a finished one with the same key again. A task that is waiting or running is left alone. */
  #start(draft: TaskDraft): string {
    const existing = this.fileTaskStates.get(draft.batchId)
    if (existing && isTaskActive(existing)) return draft.batchId
    const task = existing ?? createTask(draft)
    runInAction(() => {
      if (existing) changeTask(existing, { ...RESET, ...draft })
      else this.#list.add(task)
      this.#runner.enqueue(task)
    })
    return draft.batchId
  }

  /** Creates a task for a video that a plugin or a tool downloads by itself, so that the user sees it in the list. */
  #adoptDownload(batchId: string, report: OpenRecord): TaskRun | undefined {
    const isKnown =
      this.fileTaskStates.has(batchId) ||
      this.#deletedIds.has(batchId) ||
      this.#runner.runs.some(({ task }) => task.batchId === batchId)
    if (!batchId || isKnown) return undefined
    const figures = isRecord(report.progress) ? report.progress : {}
    const name = textOf(figures.filename || report.filename || figures.title) || 'video-downloading'
    const task = createTask({
      batchId,
      taskType: 'linkParse',
      status: 'processing',
      fileData: { classify: 'media', name },
      config: { url: '', signalId: batchId },
    })
    this.#list.add(task)
    const run = this.#runner.adopt(task)
    this.#adopted.add(run)
    return run
  }

  /**
   * Creates a task for a model that a plugin's own screen downloads, since the screen may be closed before the download
   * ends.
   */
  #adoptModelDownload(batchId: string, { taskId, downloadLink }: OpenRecord): TaskRun | undefined {
    const existing = this.fileTaskStates.get(batchId)
    // These are late reports of a download that was cancelled or deleted here.
    if (this.#deletedIds.has(batchId) || (existing && existing.taskId === taskId)) return undefined
    const draft: TaskDraft = {
      batchId,
      taskType: 'modelDownload',
      status: 'processing',
      fileData: { classify: 'other', name: batchId },
      config: { value: batchId, downloadLink },
      taskId: textOf(taskId),
    }
    const task = existing ?? createTask(draft)
    if (existing) changeTask(existing, { ...RESET, ...draft })
    else this.#list.add(task)
    return this.#runner.adopt(task)
  }

  #restore() {
    const { workspaceStore } = this.#services
    const workspaceId = workspaceStore.curWorkspace?.workspaceId
    if (!workspaceId) return
    const { runs } = this.#runner
    const live = runs.filter((run) => run.workspaceId === workspaceId).map(({ task }) => task)
    const liveIds = new Set(runs.map(({ task }) => task.batchId))
    // After a reload of the window, the host still works on these tasks.
    for (const task of this.#list.restore(workspaceId, live))
      if (!liveIds.has(task.batchId)) void this.#runner.stopWorker(task, { silent: true, isRestored: true })
    // The host would store the results of a deleted workspace in the current one.
    const orphans = runs.filter((run) => !workspaceStore.getWorkspaceFromId(run.workspaceId))
    this.#cancelAll(orphans.map(({ task }) => task))
  }

  /** Leaves out tasks that another computer runs in a shared library. */
  get #activeTasks(): FileTaskState[] {
    const { workspaceId } = this.#list
    return this.#runner.runs.filter((run) => run.workspaceId === workspaceId).map(({ task }) => task)
  }

  #cancelAll(tasks: FileTaskState[]) {
    runInAction(() => {
      for (const task of tasks) void this.#runner.cancel(task, { silent: true })
    })
  }
}

/** Returns the name that a download has until its title is known. */
const withoutScheme = (url: string) => url.replace(/^https?:\/\/(www\.)?/, '')

const untitled = () => storeMessage('sivu106', '未命名')
