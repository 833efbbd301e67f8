// Types for the updater's requests and pushes.
import type { ErrorReason } from '../base/errors/coded-error'

export interface UpdateInfo {
  version: string
  /** HTML from outside that has not been sanitized. */
  releaseNotes: string
}

interface UpdateProgress {
  percent: number
  bytesPerSecond: number
  transferred: number
  total: number
}

export type UpdateFailureKind =
  | 'notFound'
  | 'checksum'
  | 'noRepository'
  /** The release was installed once and didn't start. `reason` is its version. */
  | 'cannotStart'
  | 'check'
  | 'download'
  | 'install'

export interface UpdateError {
  /** The window has a text for each kind, while `message` and `details` exist in one language only. */
  kind: UpdateFailureKind
  /** The message of the error itself. */
  reason: string
  /** The coded form of `reason`, which the window can translate. Not every error has one. */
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
  /** Present only when the release is newer than the running version. */
  updateInfo?: UpdateInfo
  /** `message` and `error` are present only when the check has failed. */
  message?: string
  error?: string
}

/** The paths of the downloaded files. The list is empty after a cancel. */
export type UpdateDownloadResult = string[] | { status: 'error'; message: string; error: string }
