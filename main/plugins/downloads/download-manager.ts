// A queue of file downloads: a few run at once, failed attempts are retried, and progress is reported by events.
import { resolve } from 'node:path'
import { Emitter } from '../../../base/emitter'
import { messageOf, toError } from '../../../base/values'
import { appLogger, entryOf } from '../../host'
import type {
  DownloadEvents,
  DownloadRequest,
  DownloadSettings,
  DownloadStats,
  DownloadTask,
} from './download-task'
import { Transfer } from './transfer'

const DEFAULT_SETTINGS: DownloadSettings = {
  maxConcurrent: 3,
  downloadDir: './downloads',
  timeout: 30_000,
  retryCount: 3,
  speedUpdateInterval: 1000,
  bypassProxy: true,
  retryDelayMs: 3000,
}

const MAX_RETRY_DELAY_MS = 15_000

interface Entry {
  task: DownloadTask
  transfer: Transfer
  /** Only set while the task is downloading. */
  attempt?: { controller: AbortController; progressTimer: NodeJS.Timeout }
  /** Only set while a failed task waits for its next attempt. */
  retryTimer?: NodeJS.Timeout
}

export class DownloadManager {
  readonly events = new Emitter<DownloadEvents>((error) =>
    appLogger.error('A download listener failed:', error),
  )
  readonly #settings: DownloadSettings
  /** The downloads by task id, in the order in which they were added. */
  readonly #entries = new Map<string, Entry>()
  /** The last attempt or cleanup that was queued for each target file. */
  readonly #fileWork = new Map<string, Promise<unknown>>()

  constructor(settings: Partial<DownloadSettings> = {}) {
    this.#settings = { ...DEFAULT_SETTINGS, ...settings }
  }

  /** Returns the task's id. A failed download is reported by the event "task-failed", not by an exception. */
  addDownload(request: DownloadRequest): string {
    const task = createTask(request, this.#settings)
    this.removeTask(task.id)
    this.#entries.set(task.id, { task, transfer: new Transfer(task.config) })
    this.events.emit('task-added', task)
    this.#processQueue()
    return task.id
  }

  /** Cancels a task of any status at once, and resolves when its partial file is deleted. */
  async cancelDownload(id: string): Promise<boolean> {
    const entry = this.#entries.get(id)
    if (!entry) return false
    const discarded = this.#cancel(entry)
    this.#processQueue()
    await discarded
    return true
  }

  /** Part of the download manager's public interface; only tests call it so far. */
  pauseDownload(id: string): boolean {
    const entry = this.#entries.get(id)
    if (entry?.task.status !== 'downloading' || !entry.transfer.canResume) return false
    this.#stop(entry)
    entry.task.status = 'paused'
    this.events.emit('task-paused', entry.task)
    return true
  }

  /** A resumed task starts at once, even when `maxConcurrent` downloads are running. Only tests call it so far. */
  resumeDownload(id: string): boolean {
    const entry = this.#entries.get(id)
    if (entry?.task.status !== 'paused') return false
    this.#runAttempt(entry)
    this.events.emit('task-resumed', entry.task)
    return true
  }

  /** Part of the download manager's public interface; only tests call it so far. */
  retryDownload(id: string): boolean {
    const task = this.getTask(id)
    if (task?.status !== 'failed') return false
    task.status = 'pending'
    task.error = undefined
    task.retryAttempts = 0
    this.#processQueue()
    return true
  }

  removeTask(id: string): boolean {
    const task = this.getTask(id)
    if (task && isUnfinished(task)) void this.cancelDownload(id)
    return this.#entries.delete(id)
  }

  getTask(id: string): DownloadTask | undefined {
    return this.#entries.get(id)?.task
  }

  getAllTasks(): DownloadTask[] {
    return [...this.#entries.values()].map(({ task }) => task)
  }

  getStats(): DownloadStats {
    const stats = { total: 0, pending: 0, downloading: 0, paused: 0, completed: 0, failed: 0, cancelled: 0 }
    for (const { status } of this.getAllTasks()) stats[status]++
    return { ...stats, total: this.#entries.size }
  }

  /** Resolves when the partial files are deleted. */
  async clearAllTasks(): Promise<void> {
    const unfinished = [...this.#entries.values()].filter(({ task }) => isUnfinished(task))
    this.#entries.clear()
    await Promise.all(unfinished.map((entry) => this.#cancel(entry)))
  }

  async dispose(): Promise<void> {
    const cleared = this.clearAllTasks()
    this.events.removeAllListeners()
    await cleared
  }

  #processQueue() {
    for (const entry of this.#entries.values()) {
      if (entry.task.status !== 'pending' || entry.retryTimer) continue
      if (this.getStats().downloading >= this.#settings.maxConcurrent) return
      entry.task.startedAt = new Date()
      this.#runAttempt(entry)
      this.events.emit('task-started', entry.task)
    }
  }

  #runAttempt(entry: Entry) {
    const controller = new AbortController()
    const { signal } = controller
    entry.task.status = 'downloading'
    entry.attempt = { controller, progressTimer: this.#trackProgress(entry) }
    void this.#queueFileWork(entry, async () => {
      try {
        await entry.transfer.run(signal)
        if (!signal.aborted) this.#complete(entry)
      } catch (error) {
        const isLastAttempt = entry.task.retryAttempts >= entry.task.config.retryCount
        if (!signal.aborted && isLastAttempt) await entry.transfer.discard()
        if (signal.aborted) return
        if (isLastAttempt) this.#fail(entry, toError(error))
        else this.#scheduleRetry(entry, messageOf(error))
      }
    })
  }

  #trackProgress({ task: { progress }, transfer }: Entry): NodeJS.Timeout {
    let previous = { bytes: transfer.received, time: Date.now() }
    return setInterval(() => {
      const { received, total } = transfer
      if (!received) return
      const elapsedMs = Date.now() - previous.time
      // An attempt that starts from the beginning has fewer bytes than the previous one had.
      const newBytes = received < previous.bytes ? received : received - previous.bytes
      previous = { bytes: received, time: Date.now() }
      progress.downloaded = received
      progress.total = total
      if (total > 0) progress.percentage = Math.round((received / total) * 100)
      if (elapsedMs > 0) progress.speed = (newBytes / elapsedMs) * 1000
      if (total > 0 && progress.speed > 0)
        progress.remainingTime = Math.round((total - received) / progress.speed) * 1000
      this.events.emit('task-progress', { ...progress })
    }, this.#settings.speedUpdateInterval)
  }

  #complete(entry: Entry) {
    const { task, transfer } = entry
    this.#stop(entry)
    task.status = 'completed'
    task.completedAt = new Date()
    Object.assign(task.progress, { downloaded: transfer.received, total: transfer.total, percentage: 100 })
    this.events.emit('task-completed', task)
    this.#processQueue()
  }

  #scheduleRetry(entry: Entry, message: string) {
    const { task } = entry
    this.#stop(entry)
    const delayMs = Math.min(this.#settings.retryDelayMs * 2 ** task.retryAttempts, MAX_RETRY_DELAY_MS)
    task.retryAttempts++
    task.status = 'pending'
    appLogger.warn(
      `Download of ${task.config.filename}: retry ${task.retryAttempts} in ${delayMs} ms`,
      message,
    )
    entry.retryTimer = setTimeout(() => {
      entry.retryTimer = undefined
      this.#processQueue()
    }, delayMs)
  }

  #fail(entry: Entry, error: Error) {
    const { task } = entry
    this.#stop(entry)
    task.status = 'failed'
    task.error = error.message
    this.events.emit('task-failed', { task, error })
    this.#processQueue()
  }

  async #cancel(entry: Entry): Promise<void> {
    // A finished task has no partial file. A file with that name belongs to a later download.
    const discarded = isUnfinished(entry.task) && this.#queueFileWork(entry, () => entry.transfer.discard())
    this.#stop(entry)
    entry.task.status = 'cancelled'
    this.events.emit('task-cancelled', entry.task)
    await discarded
  }

  #stop(entry: Entry) {
    entry.attempt?.controller.abort()
    clearInterval(entry.attempt?.progressTimer)
    clearTimeout(entry.retryTimer)
    entry.attempt = undefined
    entry.retryTimer = undefined
  }

  /** Runs the work on one file in order, because an aborted attempt only closes its file a moment later. */
  async #queueFileWork({ task }: Entry, work: () => Promise<void>): Promise<void> {
    const path = task.config.savePath
    const done = (this.#fileWork.get(path) ?? Promise.resolve()).then(work)
    this.#fileWork.set(path, done)
    await done
    if (this.#fileWork.get(path) === done) this.#fileWork.delete(path)
  }
}

export const downloadManager = new DownloadManager()

const isUnfinished = ({ status }: DownloadTask) => ['pending', 'downloading', 'paused'].includes(status)

function createTask(request: DownloadRequest, settings: DownloadSettings): DownloadTask {
  const id = request.id || generateTaskId()
  const filename = request.filename || extractFilenameFromUrl(request.url)
  return {
    id,
    config: {
      ...request,
      id,
      filename,
      savePath: entryOf(resolve(request.savePath || settings.downloadDir), filename),
      timeout: request.timeout ?? settings.timeout,
      retryCount: request.retryCount ?? settings.retryCount,
      bypassProxy: request.bypassProxy ?? settings.bypassProxy,
    },
    status: 'pending',
    progress: { taskId: id, downloaded: 0, total: 0, percentage: 0, speed: 0, remainingTime: 0, filename },
    createdAt: new Date(),
    retryAttempts: 0,
  }
}

const generateTaskId = () => `download_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`

function extractFilenameFromUrl(url: string): string {
  const segment = URL.canParse(url) ? new URL(url).pathname.split('/').at(-1) : ''
  return segment || `download_${Date.now()}`
}
