// The types of the download manager's requests, tasks and events.
import type { FileDownloadProgress } from '../../../bridge/plugins'

export interface DownloadSettings {
  maxConcurrent: number
  /** The folder for requests that don't name one. */
  downloadDir: string
  /** How long an attempt waits for the server's answer, in milliseconds. */
  timeout: number
  /** Retries after the first failed attempt. */
  retryCount: number
  /** The time between two progress events, in milliseconds. */
  speedUpdateInterval: number
  bypassProxy: boolean
  /** The pause before the first retry. It doubles with each further one. */
  retryDelayMs: number
}

export interface DownloadRequest
  extends Partial<Pick<DownloadSettings, 'timeout' | 'retryCount' | 'bypassProxy'>> {
  url: string
  id?: string
  filename?: string
  /** The target folder. */
  savePath?: string
  /** The headers are only sent to `url`, never to an address that it redirects to. */
  headers?: Record<string, string>
}

export interface DownloadConfig extends Required<Omit<DownloadRequest, 'headers'>> {
  /** The target file. */
  savePath: string
  headers?: Record<string, string>
}

type DownloadStatus = 'pending' | 'downloading' | 'paused' | 'completed' | 'failed' | 'cancelled'

export interface DownloadTask {
  readonly id: string
  readonly config: DownloadConfig
  status: DownloadStatus
  readonly progress: FileDownloadProgress
  readonly createdAt: Date
  /** The start of the latest attempt. */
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
