import { CodedError, type ErrorReason, reasonOf } from '../../base/errors/coded-error'
import type { PlainErrorCode } from '../../base/errors/messages'

/** The code by which the window finds its text, for each plugin error. */
const REASONS = {
  NOT_INSTALLED: 'pluginNotInstalled',
  PATH_NOT_FOUND: 'pluginDamaged',
  MANIFEST_NOT_FOUND: 'pluginDamaged',
  MAIN_NOT_FOUND: 'pluginDamaged',
  COMPONENT_NOT_FOUND: 'pluginDamaged',
  COMPONENT_LOAD_ERROR: 'pluginNotLoaded',
  COMPONENT_UNLOAD_ERROR: 'pluginFailed',
  LOAD_ERROR: 'pluginNotLoaded',
  FILE_NOT_FOUND: 'sourceFileMissing',
  INVALID_MANIFEST: 'pluginDamaged',
  VERSION_NOT_NEWER: 'pluginNotNewer',
  DECLINED: 'pluginDeclined',
  DOWNLOAD_URL_NOT_FOUND: 'downloadFailed',
  UNINSTALL_ERROR: 'pluginFailed',
  PLATFORM_NOT_SUPPORTED: 'pluginForOtherSystem',
} as const satisfies Record<string, PlainErrorCode>

export type PluginErrorCode = keyof typeof REASONS

export class PluginError extends Error {
  override readonly name = 'PluginError'
  readonly reason: ErrorReason | undefined

  constructor(
    /** "system" when the error is in a package file that belongs to no installed plugin. */
    readonly pluginId: string,
    readonly code: PluginErrorCode,
    message: string,
    readonly originalError?: Error,
  ) {
    super(message, { cause: originalError })
    this.reason = reasonOf(new CodedError(REASONS[code], {}, { detail: originalError }))
  }
}
