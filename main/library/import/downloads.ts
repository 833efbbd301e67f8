// Downloads documents into the library, a few at a time, and reports their progress to the window.
import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Headers } from 'node-fetch'
import type { Notifications } from '../../../bridge/pushes'
import type { DownloadProgress, DownloadRequest, LibraryFileRecord } from '../../../bridge/records'
import { appLogger, downloadRemoteFile, notify, type RequestGroup } from '../../host'
import { backUpDocument } from '../backup/document-backup'
import { makeDocumentFolder } from '../disk/document-folder'
import { getLibraryPath, updateLibraryFileIndex } from '../disk/files'
import { noteNewDocument } from '../disk/new-documents'
import { wholePercents } from '../disk/whole-percents'
import { readDocxExcerpt } from '../documents/docx-excerpt'
import { createRecord, readFacts, workspaceOf, writeMetadata } from './stored-document'

/**
 * Each call makes one queue for its window. Both requests share it, so a cancel finds the jobs
 * that an earlier download request added.
 */
export const downloadRequests: RequestGroup = ({ window }) => {
  const queue = new DownloadQueue((type, data) => notify(window, type, data))
  return {
    'file.downloadFiles': (downloads) => queue.add(downloads),
    'file.cancelDownload': (ids) => queue.cancel(ids),
  }
}

/** `library` was the current one when the job was queued. The user may have switched to another since. */
interface Job extends DownloadRequest {
  library: string
}

type Notify = <Type extends 'download-file-progress' | 'download-file-done'>(
  type: Type,
  data: Notifications[Type],
) => void

/**
 * The limit counts whole runs, so a job keeps its place while it pauses between attempts and while
 * its document is stored.
 */
const RUNNING_AT_ONCE = 3
/**
 * Counts the attempts after the first, so a job makes at most 4 and pauses 3 times, 6 seconds in
 * all with the default pause.
 */
const RETRIES = 3
const RETRY_PAUSE_MS = 2000

/** Outside this module, only tests use this class. */
export class DownloadQueue {
  /**
   * Jobs in the order they were added. An id is in here or in `#running`, not in both: `add`
   * checks the two, and `#startNext` moves a job across without an await in between.
   */
  #waiting: Job[] = []
  /**
   * Maps the id of a job to the controller that aborts it. The size of the map is the number of
   * places taken.
   */
  readonly #running = new Map<string, AbortController>()

  constructor(
    private readonly notify: Notify,
    private readonly retryPauseMs = RETRY_PAUSE_MS,
  ) {}

  /**
   * Skips an id that is still waiting or running, also when it is repeated within the same call.
   * The library is read once, so all jobs of a call go to the same one.
   */
  add(downloads: DownloadRequest[]) {
    const library = getLibraryPath()
    for (const download of downloads) {
      const isKnown = this.#running.has(download.id) || this.#waiting.some(({ id }) => id === download.id)
      if (!isKnown) this.#waiting.push({ ...download, library })
    }
    this.#startNext()
  }

  /**
   * A running job is only aborted here: its own run reports "pending" and frees the place once the
   * abort has come through. A waiting job has no run that could report, so it is removed and
   * reported on the spot.
   */
  cancel(ids: string[]) {
    for (const id of ids) {
      const running = this.#running.get(id)
      if (running) {
        running.abort()
        continue
      }
      this.#waiting = this.#waiting.filter((job) => job.id !== id)
      this.notify('download-file-progress', { uuid: id, status: 'pending', progress: 0 })
    }
  }

  /**
   * Fills the free places from the front of the queue. It has to be called after each change that
   * adds a job or frees a place, because nothing else looks at the queue.
   */
  #startNext() {
    while (this.#running.size < RUNNING_AT_ONCE) {
      const job = this.#waiting.shift()
      if (!job) return
      const cancelled = new AbortController()
      // Entered before the run starts, so the loop's condition already counts this job.
      this.#running.set(job.id, cancelled)
      this.#run(job, cancelled.signal).finally(() => {
        this.#running.delete(job.id)
        this.#startNext()
      })
    }
  }

  /** Never throws. The window is notified of the result. */
  async #run(job: Job, cancelled: AbortSignal) {
    const report: Report = (status, progress, more) =>
      this.notify('download-file-progress', { fileId: job.fileId, uuid: job.id, status, progress, ...more })
    // Storing is covered too, so a job can still end as "failed" after it has reported
    // "downloaded".
    try {
      const path = await this.#fetch(job, cancelled, report)
      await this.#store(job, path, report)
    } catch (error) {
      // An abort arrives as an ordinary error. Without this check, a cancelled job would be logged
      // and shown as failed.
      if (cancelled.aborted) return report('pending', 0)
      appLogger.error('Download failed:', error)
      report('failed', 0)
    }
  }

  async #fetch(job: Job, cancelled: AbortSignal, report: Report): Promise<string> {
    // This stands before the loop, so an id or type that can't have a folder fails at once,
    // without retries.
    const { folder } = await makeDocumentFolder(job.library, job.ext, job.fileId)
    const path = join(folder, job.fileId + extensionOf(job))
    // A response of unknown length reports 100 from its first byte on, and can still fail.
    const reportPercent = (percent: number) => percent < 100 && report('downloading', percent)
    const onStart = (headers: Headers) => refuseWebPage(job, headers)
    // The loop has no condition of its own: it ends by the return, or by the rethrow below, at the
    // latest on attempt 3.
    for (let attempt = 0; ; attempt++) {
      try {
        // Made anew for each attempt, so a retry doesn't share its progress callback with the
        // failed one.
        const onProgress = wholePercents(reportPercent)
        await downloadRemoteFile(job.url, path, { signal: cancelled, onStart, onProgress })
        report('downloaded', 100)
        return path
      } catch (error) {
        if (cancelled.aborted || error instanceof WrongTypeError || attempt === RETRIES) throw error
        appLogger.warn(`Download error: attempt ${attempt}`, error)
        // A cancel also ends the pause. The rejection comes from inside the catch block, so it
        // leaves the loop and no further attempt is made.
        await pause(this.retryPauseMs, undefined, { signal: cancelled })
      }
    }
  }

  /**
   * The metadata file is written before `readFacts` runs, so those facts reach only the window or
   * the library's list.
   */
  async #store(job: Job, path: string, report: Report) {
    const { library, fileId, name, folderId } = job
    const ext = extensionOf(job)
    const stats = await stat(path)
    const record = createRecord({ library, path, fileId, name, ext, stats })
    await writeMetadata(path, record)
    noteNewDocument(library, dirname(path))
    await backUpDocument({ fileId, name, path }, workspaceOf(library))
    const metadata = { ...record, ...(await readFacts(path, record.classify)) }
    // Asked after the download, the backup and the reading of facts, as a switch may come during
    // any of them. After one, the record is listed here, and the window gets "downloaded" with
    // `isListed` in place of the done message.
    if (getLibraryPath() !== library) {
      await addToIndex(library, { ...metadata, ...listFacts(stats), folderId })
      return report('downloaded', 100, { isListed: true })
    }
    const fileBuffer = record.classify === 'document' ? await readDocxExcerpt(path) : undefined
    const workspaceId = workspaceOf(library)?.workspaceId
    this.notify('download-file-done', {
      uuid: job.id,
      metadata,
      folderId,
      workspaceId,
      ...(fileBuffer && { fileBuffer }),
    })
  }
}

const extensionOf = ({ ext }: Job) => (ext.startsWith('.') ? ext : `.${ext}`)

/**
 * A class of its own lets `#fetch` tell this error from those that are worth another attempt.
 */
class WrongTypeError extends Error {}

/** Some sites send a waiting page or a login form with status 200 instead of a paper. */
function refuseWebPage(job: Job, headers: Headers) {
  // Also matches a type with parameters, such as "text/html; charset=utf-8". A missing header
  // doesn't count as a web page.
  const isWebPage = /^text\/html\b/i.test(headers.get('content-type') ?? '')
  if (isWebPage && extensionOf(job).toLowerCase() === '.pdf') {
    throw new WrongTypeError('The server sent a web page instead of the PDF')
  }
}

type Report = (
  status: DownloadProgress['status'],
  progress: number,
  more?: Pick<DownloadProgress, 'isListed'>,
) => void

/** The fields that the window adds to a record when it lists it. */
const listFacts = ({ size, birthtimeMs, mtimeMs }: Stats) => ({
  byteSize: (size / 1024 / 1024).toFixed(2),
  bTime: birthtimeMs,
  mTime: mtimeMs,
})

/** Adds the document to the list of its library. The window can't do this, because it shows another library by now. */
const addToIndex = (library: string, record: LibraryFileRecord) =>
  updateLibraryFileIndex(library, (records) => [
    { ...record, workspaceId: workspaceOf(library)?.workspaceId },
    ...records.filter(({ fileId }) => fileId !== record.fileId),
  ])
