// The PDF engine as the host sees it. It occupies about 100 MB, which its thread gives back when no more documents come.

import { stat } from 'node:fs/promises'
import { JobLimit } from '../../../base/job-limit'
import { hostProgramPath } from '../../host'
import { Thread } from '../disk/thread'

export interface PdfContent {
  pagesCount: number
  /** The document's information dictionary. */
  info: Record<string, unknown>
  /** Its XMP metadata by qualified name. */
  metadata: Record<string, unknown> | null
  /** The text of each page, when it was asked for. */
  pages: string[]
}

export class PdfEngineError extends Error {
  /** As the engine names it, or "MissingPdfRuntime" or "LimitExceeded". */
  override readonly name: string

  constructor(name: string, message: string, options?: ErrorOptions) {
    super(message, options)
    this.name = name
  }
}

export interface PdfLimits {
  /** Counted from when the job starts, not from when it was queued. */
  timeoutMs: number
  /** How much the process may grow during a job, besides twice the size of the file. */
  memoryBytes: number
}

interface ReadOptions {
  withText: boolean
  signal?: AbortSignal
}

const MEMORY_CHECK_MS = 50

/** Runs one job at a time, so that a crafted file costs only its own job when the thread has to be replaced. */
export class PdfEngine {
  readonly #thread = new Thread(hostProgramPath('pdf-thread'))
  readonly #queue = new JobLimit(1)

  constructor(private readonly limits: PdfLimits) {}

  async read(path: string, { withText, signal }: ReadOptions): Promise<PdfContent> {
    const { size } = await stat(path) // The engine's own message for a missing file speaks of a server.
    try {
      return await this.#queue.run(() => this.#runWithinLimits({ path, withText }, size, signal), signal)
    } catch (error) {
      signal?.throwIfAborted()
      const cause = error as NodeJS.ErrnoException
      throw cause.code === 'ERR_MODULE_NOT_FOUND'
        ? new PdfEngineError('MissingPdfRuntime', 'The legacy PDF runtime was not found', { cause })
        : new PdfEngineError(cause.name, cause.message, { cause })
    }
  }

  async #runWithinLimits(request: object, fileBytes: number, signal?: AbortSignal): Promise<PdfContent> {
    const abort = () => this.#thread.terminate()
    const exceed = (what: string) =>
      this.#thread.terminate(
        new PdfEngineError('LimitExceeded', `The PDF is damaged, or takes too much ${what} to read`),
      )
    // A worker's `resourceLimits` leave out buffers, and one large allocation beyond them ends the whole process.
    const maxBytes = process.memoryUsage.rss() + this.limits.memoryBytes + 2 * fileBytes
    const memoryCheck = setInterval(
      () => process.memoryUsage.rss() > maxBytes && exceed('memory'),
      MEMORY_CHECK_MS,
    )
    const deadline = setTimeout(() => exceed('time'), this.limits.timeoutMs)
    signal?.addEventListener('abort', abort)
    try {
      return await this.#thread.ask<PdfContent>(request)
    } finally {
      clearInterval(memoryCheck)
      clearTimeout(deadline)
      signal?.removeEventListener('abort', abort)
    }
  }
}
