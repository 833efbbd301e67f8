// Gives the host access to the PDF engine. The engine takes about 100 MB, which its thread frees when it has been idle
// for a while.

import { stat } from 'node:fs/promises'
import { JobLimit } from '../../../base/job-limit'
import { hostProgramPath } from '../../host'
import { Thread } from '../disk/thread'

export interface PdfContent {
  pagesCount: number
  /** The document's information dictionary. */
  info: Record<string, unknown>
  /** The document's XMP metadata by qualified name. */
  metadata: Record<string, unknown> | null
  /** The text of each page, if it was requested. */
  pages: string[]
}

export class PdfEngineError extends Error {
  /** The name of the engine's own error, or "MissingPdfRuntime" or "LimitExceeded". */
  override readonly name: string

  constructor(name: string, message: string, options?: ErrorOptions) {
    super(message, options)
    this.name = name
  }
}

export interface PdfLimits {
  /** Counted from the start of the job, not from when it was queued. */
  timeoutMs: number
  /** How much the memory of the process may grow during a job, in addition to twice the size of the file. */
  memoryBytes: number
}

interface ReadOptions {
  withText: boolean
  signal?: AbortSignal
}

const MEMORY_CHECK_MS = 50

/** Runs one job at a time. If a malicious file forces the thread to be replaced, only its own job fails. */
export class PdfEngine {
  readonly #thread = new Thread(hostProgramPath('pdf-thread'))
  readonly #queue = new JobLimit(1)

  constructor(private readonly limits: PdfLimits) {}

  async read(path: string, { withText, signal }: ReadOptions): Promise<PdfContent> {
    const { size } = await stat(path) // For a missing file, the engine's own message is about a server.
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
