// Looks for a newer release, downloads it and installs it. The window starts every step.
import { join } from 'node:path'
import { throttle } from 'es-toolkit'
import { isNewerVersion } from '../../../base/versions'
import type { UpdateCheckResult, UpdateStatus } from '../../../bridge/updates'
import { application } from '../diagnostics/system'
import { updateRepositoryName, updateRepositoryOwner } from '../network/endpoints'
import { ensureFolder } from '../store/json-file'
import { unpackRelease } from './install'
import { hasFailed } from './installed-versions'
import { archiveName, type Download, downloadRelease, fetchLatestRelease, type Release } from './releases'
import { clearUpdaterCache, updateCacheFolder } from './update-cache'
import { toUpdateError, UpdateFailure } from './update-failure'

/**
 * The shortest time between two progress reports to the window.
 */
const PROGRESS_INTERVAL_MS = 100

export interface UpdaterEffects {
  report(status: UpdateStatus): void
  /** Ends the application normally, and starts the version in that folder. */
  quitInto(folder: string): void
}

/** A step that fails reports an "error" status, and throws. */
export class Updater {
  /** The newer release that the last check found. */
  #release: Release | undefined
  #running: { abort: AbortController; done: Promise<string[]> } | undefined
  /**
   * Set only when a download has completed without being cancelled, and dropped as soon as it is
   * used or the cache is cleared.
   */
  #verified: Download | undefined

  constructor(private readonly effects: UpdaterEffects) {}

  async check(): Promise<UpdateCheckResult> {
    console.log('Checking for updates using GitHub provider...')
    const feed = { owner: updateRepositoryOwner, repo: updateRepositoryName, releaseType: 'release' }
    console.log('[Updater][feed-url]', { source: 'github', provider: 'github', ...feed })
    this.effects.report({ status: 'checking-for-update' })
    const latest = await fetchLatestRelease().catch((error) => this.#fail(error, 'check'))
    // Replaces the result of the previous check, so a release that is no longer newer can't be
    // downloaded. A failed fetch has thrown by now and leaves the previous result in place.
    this.#release = isNewerVersion(latest?.info.version, application.version) ? latest : undefined
    const { version = '' } = this.#release?.info ?? {}
    if (version && hasFailed(version)) {
      // Dropped before the error, so that a later download can't fetch a version that is known to
      // fail.
      this.#release = undefined
      return this.#fail(new UpdateFailure('cannotStart', version), 'check')
    }
    if (this.#release) {
      this.effects.report({ status: 'update-available', data: this.#release.info })
      return { updateInfo: this.#release.info }
    }
    const current = latest?.info ?? { version: application.version, releaseNotes: '' }
    this.effects.report({ status: 'update-not-available', data: current })
    return {}
  }

  /** Returns the running download, if there is one. */
  download(): Promise<string[]> {
    if (this.#running) return this.#running.done
    const abort = new AbortController()
    const done = this.#download(abort.signal).finally(() => {
      // A cancelled run may settle when its successor is already registered. Without this
      // comparison it would remove the successor's entry, which could then no longer be cancelled.
      if (this.#running?.abort === abort) this.#running = undefined
    })
    this.#running = { abort, done }
    return done
  }

  cancelDownload() {
    this.#running?.abort.abort()
    // Cleared at once, so that the next download starts anew instead of returning the cancelled
    // promise, which resolves to an empty list.
    this.#running = undefined
  }

  /** Does nothing without a verified download. */
  async install() {
    const download = this.#verified
    if (!download) return
    // Taken before the first await, so a second call during the unpacking does nothing. After a
    // failed unpacking, a new download is needed.
    this.#verified = undefined
    const folder = await unpackRelease(download).catch((error) => this.#fail(error, 'install'))
    await this.clearCache()
    this.effects.quitInto(folder)
  }

  async clearCache() {
    this.#verified = undefined
    await clearUpdaterCache()
  }

  async #download(signal: AbortSignal): Promise<string[]> {
    // Read once, so that a check during the download can't change which release is stored and
    // reported.
    const release = this.#release
    const startedAt = performance.now()
    const onProgress = throttle((transferred: number, total: number) => {
      // The average since the start, not the current speed: 3,000,000 bytes after 1,500 ms give
      // 2,000,000 per second.
      const bytesPerSecond = Math.round((transferred * 1000) / (performance.now() - startedAt))
      const percent = total ? Math.min(100, (transferred * 100) / total) : 0
      this.effects.report({
        status: 'download-progress',
        data: { percent, bytesPerSecond, transferred, total },
      })
    }, PROGRESS_INTERVAL_MS)
    try {
      if (!release) throw new Error('No update has been found')
      await ensureFolder(updateCacheFolder())
      const path = join(updateCacheFolder(), archiveName(release.info.version))
      const download = await downloadRelease(release, path, { signal, onProgress })
      // A cancellation that comes just after the last byte still counts: this throws into the
      // catch below, and nothing is kept as verified.
      signal.throwIfAborted()
      // Sends a report that the throttle still holds back, which would otherwise arrive after
      // "update-downloaded".
      onProgress.flush()
      this.#verified = download
      this.effects.report({ status: 'update-downloaded', data: release.info })
      return [path]
    } catch (error) {
      onProgress.cancel()
      return signal.aborted ? [] : this.#fail(error, 'download')
    }
  }

  /**
   * Rejects with the original failure, while the window gets the converted error. As the result is
   * never, callers can return it or use it in a catch without widening their own type.
   */
  async #fail(failure: unknown, step: 'check' | 'download' | 'install'): Promise<never> {
    const error = toUpdateError(failure, step)
    // This happens at every start of a copy without a release repository, and is no fault.
    if (error.kind !== 'noRepository')
      console.error('Auto updater error:', failure, { platform: process.platform, arch: process.arch })
    // Comes before the report, so that a retry by the window doesn't start while the cache is
    // still being cleared.
    if (error.kind === 'checksum') await this.clearCache()
    this.effects.report({ status: 'error', data: error })
    throw failure
  }
}
