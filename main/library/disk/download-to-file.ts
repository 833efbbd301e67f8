// Downloads a file and reports through callbacks, which the installation of plugins expects.
import { rename, rm } from 'node:fs/promises'
import type { RequestInit } from 'node-fetch'
import { appLogger, fetchInto } from '../../host'

export interface FileDownload {
  url: string
  savePath: string
  agent?: RequestInit['agent']
  /**
   * Also stops the download. Unlike `cancel`, it leaves the partial file, and `errorCallback` is called if the file had
   * begun to arrive.
   */
  abortController?: AbortController
  startCallback?(): void
  /** In percent, not rounded; -1 when the server doesn't state the length. */
  progressCallback?(percent: number): void
  completionCallback?(path: string): void
  errorCallback?(error: Error): void
}

const ANSWER_TIMEOUT_MS = 5000

const HEADERS = {
  'Cache-Control': 'no-cache, no-store, must-revalidate',
  Pragma: 'no-cache',
  Expires: '0',
  'User-Agent':
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36',
}

/** After `cancel` no callback is called, and no file is left. */
export function downloadToFile(download: FileDownload): { cancel(): Promise<void> } {
  const { savePath, abortController, startCallback, progressCallback } = download
  const partial = `${savePath}.downloading`
  const cancelled = new AbortController()
  let hasStarted = false

  const receive = async () => {
    await fetchInto(download.url, partial, {
      signal: abortController
        ? AbortSignal.any([abortController.signal, cancelled.signal])
        : cancelled.signal,
      request: { headers: HEADERS, ...(download.agent && { agent: download.agent }) },
      answerTimeoutMs: ANSWER_TIMEOUT_MS,
      onStart: () => {
        hasStarted = true
        startCallback?.()
      },
      onProgress: (received, total) => progressCallback?.(total ? (received * 100) / total : -1),
    })
    await rename(partial, savePath)
  }
  const complete = () => {
    if (!cancelled.signal.aborted) download.completionCallback?.(savePath)
  }
  const fail = (error: Error) => {
    if (cancelled.signal.aborted) return
    if (abortController?.signal.aborted && !hasStarted) appLogger.info('请求已取消')
    else download.errorCallback?.(error)
  }
  const done = receive().then(complete, fail)

  const cancel = async () => {
    cancelled.abort()
    await done
    await Promise.all([partial, savePath].map((path) => rm(path, { force: true })))
  }
  return { cancel }
}
