// Transfers the bytes of one download. It writes to a partial file, which is renamed once it is complete.
import { rename, rm, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Headers, RequestInit } from 'node-fetch'
import { CodedError, reasonOf } from '../../../base/errors/coded-error'
import { toError } from '../../../base/values'
import { appLogger, directAgent, ensureFolder, fetchInto } from '../../host'
import type { DownloadConfig } from './download-task'

export const PARTIAL_SUFFIX = '.downloading'

export class Transfer {
  received = 0
  /** The total is 0 when the server doesn't report a length. */
  total = 0
  /** True when the server accepts byte ranges. */
  canResume = false
  /** The ETag or date of the first part. With it the server notices that the file has changed since. */
  #validator: string | undefined
  readonly #partial: string

  constructor(private readonly config: DownloadConfig) {
    this.#partial = config.savePath + PARTIAL_SUFFIX
  }

  /** Runs one attempt, which continues after the bytes of earlier attempts when the server allows that. */
  async run(signal: AbortSignal): Promise<void> {
    signal.throwIfAborted()
    let hasStarted = false
    try {
      await ensureFolder(dirname(this.#partial))
      const offset = await this.#resumeOffset()
      await fetchInto(this.config.url, this.#partial, {
        signal,
        request: (url) => this.#requestFor(url),
        answerTimeoutMs: this.config.timeout,
        resume: offset ? { offset, validator: this.#validator } : undefined,
        onStart: (headers) => {
          hasStarted = true
          this.#noteRangeSupport(headers)
        },
        onProgress: (received, total) => {
          this.received = received
          this.total = total
        },
      })
      const { size } = await stat(this.#partial)
      if (this.total && size !== this.total) throw new Error(`Received ${size} of ${this.total} bytes`)
      signal.throwIfAborted()
      await rename(this.#partial, this.config.savePath)
    } catch (error) {
      throw toDownloadError(toError(error), hasStarted)
    }
  }

  /** Deletes the partial file. Never throws. */
  async discard(): Promise<void> {
    this.canResume = false
    await rm(this.#partial, { force: true }).catch((error) =>
      appLogger.warn('Failed to delete a partial download:', error),
    )
  }

  /**
   * Uses the file's size instead of `received`, because an aborted attempt may not have written everything that it
   * received.
   */
  async #resumeOffset(): Promise<number> {
    if (!this.canResume) return 0
    const { size } = await stat(this.#partial).catch(() => ({ size: 0 }))
    return size < this.total ? size : 0
  }

  #requestFor(url: string): RequestInit {
    const { bypassProxy, headers } = this.config
    return {
      // For a compressed body, lengths and ranges would not refer to the file's bytes.
      headers: { 'Accept-Encoding': 'identity', ...(url === this.config.url.trim() && headers) },
      ...(bypassProxy && { agent: directAgent }),
    }
  }

  #noteRangeSupport(headers: Headers) {
    this.canResume = headers.get('accept-ranges') === 'bytes' || headers.has('content-range')
    const etag = headers.get('etag')
    const strongEtag = etag?.startsWith('W/') ? null : etag // "If-Range" doesn't allow weak tags.
    this.#validator = strongEtag ?? headers.get('last-modified') ?? undefined
  }
}

function toDownloadError(error: Error & { syscall?: string }, hasStarted: boolean): Error {
  const isDiskError = ['open', 'write', 'rename'].includes(error.syscall ?? '')
  if (hasStarted && !isDiskError) return new CodedError('downloadInterrupted', {}, { cause: error })
  if (error.name === 'TimeoutError') return new CodedError('downloadTimedOut', {}, { cause: error })
  // The message begins with the address, which may contain a token, so only the reason behind it is kept.
  const words = error.message.replace(/^.*?, reason: */s, '')
  return new CodedError(
    'downloadFailed',
    {},
    { detail: reasonOf(error) ?? words, message: `下载失败: ${words}`, cause: error },
  )
}
