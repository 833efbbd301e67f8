// What the updater tells the window.
import type { ErrorReason } from '../base/errors/coded-error'

export interface UpdateInfo {
  version: string
  /** HTML from outside, as it came. */
  releaseNotes: string
}

export interface UpdateProgress {
  percent: number
  bytesPerSecond: number
  transferred: number
  total: number
}

export type UpdateFailureKind =
  | 'notFound'
  | 'checksum'
  | 'noRepository'
  /** The release was tried once; `reason` is its version. */
  | 'cannotStart'
  | 'check'
  | 'download'
  | 'install'

export interface UpdateError {
  /** `message` and `details` are in one language; the window has its own texts for each kind. */
  kind: UpdateFailureKind
  /** The failure's own message. */
  reason: string
  /** The same for the window's language, where it is known. */
  cause?: ErrorReason
  message: string
  details: string
  downloadUrl?: string
  canRetry?: boolean
}

export type UpdateStatus =
  | { status: 'checking-for-update'; data?: undefined }
  | { status: 'update-available' | 'update-not-available' | 'update-downloaded'; data: UpdateInfo }
  | { status: 'download-progress'; data: UpdateProgress }
  | { status: 'error'; data: UpdateError }

export interface UpdateCheckResult {
  /** Only when the release is newer than the running version. */
  updateInfo?: UpdateInfo
  /** Both only when the check has failed. */
  message?: string
  error?: string
}

/** The paths of the downloaded files; none after a cancel. */
export type UpdateDownloadResult = string[] | { status: 'error'; message: string; error: string }
