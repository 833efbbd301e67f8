// Downloads speech-recognition models into the model folder. The caller supplies their names and addresses.
import { rm } from 'node:fs/promises'
import { omit } from 'es-toolkit'
import { Emitter } from '../../../base/emitter'
import { failedReply } from '../../../base/errors/coded-error'
import type { ModelDownloadNotifications, ModelEntry } from '../../../bridge/plugins'
import { ensureFolder, entryOf } from '../../host'
import { type DownloadManager, downloadManager } from './download-manager'
import { getWhisperModelPath } from './model-folder'
import { PARTIAL_SUFFIX } from './transfer'

const START_TIMEOUT_MS = 300_000
const RETRY_COUNT = 3

type Outcome = { filePath: string } | { error: Error }

interface ModelDownload {
  taskId: string
  outcome: Promise<Outcome>
  /** How many have asked for the model. */
  callers: number
}

export class ModelDownloads {
  readonly events = new Emitter<ModelDownloadNotifications>()
  /** The running downloads by target file. */
  readonly #running = new Map<string, ModelDownload>()

  constructor(private readonly manager: DownloadManager) {}

  /**
   * Returns the task's id without waiting for the download. For a model that is already being downloaded, it is the
   * running task's id.
   */
  async start(entry: ModelEntry): Promise<string> {
    return (await this.#findOrStart(entry)).taskId
  }

  /**
   * Returns the model's path once it is complete, and throws when the download fails or is cancelled. The signal cancels it
   * only if nobody else has asked for the model.
   */
  async download(entry: ModelEntry, signal?: AbortSignal): Promise<string> {
    const download = await this.#findOrStart(entry)
    let cancel = () => {}
    const left = new Promise<Outcome>((resolve) => {
      cancel = () => {
        if (--download.callers > 0) resolve({ error: new Error('Download cancelled') })
        else void this.manager.cancelDownload(download.taskId)
      }
    })
    if (signal?.aborted) cancel()
    signal?.addEventListener('abort', cancel)
    const outcome = await Promise.race([download.outcome, left])
    signal?.removeEventListener('abort', cancel)
    if ('error' in outcome) throw outcome.error
    return outcome.filePath
  }

  /**
   * Cancels a download, and deletes the model if this very task has completed it. Any other model file is from an
   * earlier download. Returns false for an unknown task.
   */
  async cancel(taskId: string, fileName: string): Promise<boolean> {
    const wasFinished = this.manager.getTask(taskId)?.status === 'completed'
    const wasKnown = await this.manager.cancelDownload(taskId)
    const path = entryOf(getWhisperModelPath(), fileName)
    // A partial file without a task is left over from a host that was killed.
    if (!this.#running.has(path)) await rm(path + PARTIAL_SUFFIX, { force: true })
    if (wasFinished) await rm(path, { force: true })
    return wasKnown
  }

  async #findOrStart({ value, downloadLink }: ModelEntry): Promise<ModelDownload> {
    const folder = getWhisperModelPath()
    const path = entryOf(folder, value)
    if (!/^https?:\/\//i.test(downloadLink)) throw new Error('The model has no download link')
    await ensureFolder(folder)
    const running = this.#running.get(path)
    if (running) {
      running.callers++
      return running
    }

    const taskId = this.manager.addDownload({
      url: downloadLink,
      savePath: folder,
      filename: value,
      bypassProxy: false,
      timeout: START_TIMEOUT_MS,
      retryCount: RETRY_COUNT,
    })
    const download = { taskId, outcome: this.#follow(taskId, { value, downloadLink }, path), callers: 1 }
    this.#running.set(path, download)
    return download
  }

  #follow(
    taskId: string,
    { value: modelValue, downloadLink }: ModelEntry,
    filePath: string,
  ): Promise<Outcome> {
    return new Promise((resolve) => {
      const finish = (outcome: Outcome) => {
        for (const dispose of disposers) dispose()
        this.#running.delete(filePath)
        resolve(outcome)
      }
      const { events } = this.manager
      const disposers = [
        events.on('task-progress', (progress) => {
          if (progress.taskId === taskId)
            this.events.emit('model-download:progress', { modelValue, downloadLink, ...progress })
        }),
        events.on('task-completed', ({ id }) => {
          if (id !== taskId) return
          finish({ filePath })
          this.events.emit('model-download:completed', { modelValue, filePath })
        }),
        events.on('task-failed', ({ task, error }) => {
          if (task.id !== taskId) return
          finish({ error })
          this.events.emit('model-download:failed', {
            modelValue,
            ...omit(failedReply(error), ['success']),
          })
        }),
        events.on('task-cancelled', ({ id }) => {
          if (id !== taskId) return
          finish({ error: new Error('Download cancelled') })
          this.events.emit('model-download:cancelled', { modelValue })
        }),
      ]
    })
  }
}

export const modelDownloads = new ModelDownloads(downloadManager)

/**
 * Downloads a model for the host. The window gets the same notifications as for a download that it has started
 * itself.
 */
export const downloadModel = (entry: ModelEntry, signal?: AbortSignal): Promise<string> =>
  modelDownloads.download(entry, signal)
