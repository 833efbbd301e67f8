// Manages the running package downloads: at most one for each plugin id.
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { appLogger, removeInside } from '../../host'
import { downloadToFile, type FileDownload } from '../../library'

const FILE_PREFIX = '_download'

export type Downloader = (download: FileDownload) => { cancel(): Promise<void> } | undefined

export interface TransferOptions {
  agent?: FileDownload['agent']
  /** Replaces the built-in downloader. */
  downloadFile?: Downloader
  onProgress?(percent: number): void
}

export class PackageDownloads {
  readonly #running = new Map<string, AbortController>()
  #lastTime = 0

  constructor(private readonly folder: string) {}

  /** Cancels the plugin's earlier download and starts a new one, which can be cancelled until `release` is called. */
  start(pluginId: string): PackageDownload {
    this.cancel(pluginId)
    const controller = new AbortController()
    this.#running.set(pluginId, controller)
    // The time is part of the file's name, so it must differ for every download.
    this.#lastTime = Math.max(Date.now(), this.#lastTime + 1)
    const path = join(this.folder, `${FILE_PREFIX}_${pluginId}_${this.#lastTime}`)
    return new PackageDownload(path, controller, () => {
      if (this.#running.get(pluginId) === controller) this.#running.delete(pluginId)
    })
  }

  /** Returns true when a download was running. The installer removes its files. */
  cancel(pluginId: string): boolean {
    this.#running.get(pluginId)?.abort(new Error('Download cancelled'))
    return this.#running.delete(pluginId)
  }

  cancelAll() {
    for (const pluginId of this.#running.keys()) this.cancel(pluginId)
  }

  /** Deletes the download files of one plugin, or of all. Never throws. */
  async cleanupFiles(pluginId?: string): Promise<void> {
    // An id may contain "_", so a search for the files of "a" must not find those of "a_b".
    const isOwn = (name: string) =>
      pluginId
        ? name.replace(/(_\d+)?(\.downloading)?$/, '') === `${FILE_PREFIX}_${pluginId}`
        : name.startsWith(`${FILE_PREFIX}_`) || name.startsWith(`${FILE_PREFIX}.downloading`)
    try {
      for (const name of (await readdir(this.folder)).filter(isOwn)) {
        await removeInside(this.folder, name)
        appLogger.info(`Removed plugin download file ${name}`)
      }
    } catch (error) {
      appLogger.error('Failed to clean up plugin download files:', error)
    }
  }
}

export class PackageDownload {
  #transfer: ReturnType<Downloader>

  constructor(
    readonly path: string,
    private readonly controller: AbortController,
    /** Called when the installation can't be cancelled any more. */
    readonly release: () => void,
  ) {}

  get signal(): AbortSignal {
    return this.controller.signal
  }

  /** Resolves when the file at `path` is complete. A cancel rejects at once, without waiting for the downloader. */
  fetch(url: string, { agent, downloadFile = downloadToFile, onProgress }: TransferOptions): Promise<void> {
    const { signal } = this
    return new Promise((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason), { once: true })
      this.#transfer = downloadFile({
        url,
        savePath: this.path,
        agent,
        abortController: this.controller,
        progressCallback: (percent) => {
          if (!signal.aborted) onProgress?.(percent)
        },
        completionCallback: () => resolve(),
        errorCallback: reject,
      })
    })
  }

  /** Removes only the files of this download. Never throws. */
  async dispose(): Promise<void> {
    this.release()
    try {
      await this.#transfer?.cancel()
      await Promise.all([this.path, `${this.path}.downloading`].map((path) => rm(path, { force: true })))
    } catch (error) {
      appLogger.warn('Failed to remove a plugin download file:', error)
    }
  }
}
