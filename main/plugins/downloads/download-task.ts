// What the download manager is given, and what it tells about its tasks.
import type { FileDownloadProgress } from '../../../bridge/plugins'

export interface DownloadSettings {
  maxConcurrent: number
  /** For requests that name no folder. */
  downloadDir: string
  /** Milliseconds that an attempt waits for the server's answer. */
  timeout: number
  /** Retries after the first failed attempt. */
  retryCount: number
  /** Milliseconds between two progress events. */
  speedUpdateInterval: number
  bypassProxy: boolean
  /** The pause before the first retry; it doubles with each further one. */
  retryDelayMs: number
}

export interface DownloadRequest
  extends Partial<Pick<DownloadSettings, 'timeout' | 'retryCount' | 'bypassProxy'>> {
  url: string
  id?: string
  filename?: string
  /** The target folder. */
  savePath?: string
  /** Sent to `url` only, never to where it redirects. */
  headers?: Record<string, string>
}

export interface DownloadConfig extends Required<Omit<DownloadRequest, 'headers'>> {
  /** The target file. */
  savePath: string
  headers?: Record<string, string>
}

export type DownloadStatus = 'pending' | 'downloading' | 'paused' | 'completed' | 'failed' | 'cancelled'

export interface DownloadTask {
  readonly id: string
  readonly config: DownloadConfig
  status: DownloadStatus
  readonly progress: FileDownloadProgress
  readonly createdAt: Date
  /** Of the latest attempt. */
  startedAt?: Date
  completedAt?: Date
  retryAttempts: number
  /** Set once the task has failed for good. */
  error?: string
}

export type DownloadStats = Record<DownloadStatus | 'total', number>

export interface DownloadEvents {
  'task-added': DownloadTask
  'task-started': DownloadTask
  'task-progress': FileDownloadProgress
  'task-completed': DownloadTask
  'task-cancelled': DownloadTask
  'task-paused': DownloadTask
  'task-resumed': DownloadTask
  'task-failed': { task: DownloadTask; error: Error }
}
