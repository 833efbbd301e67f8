export type PluginErrorCode =
  | 'NOT_INSTALLED'
  | 'PATH_NOT_FOUND'
  | 'MANIFEST_NOT_FOUND'
  | 'MAIN_NOT_FOUND'
  | 'COMPONENT_NOT_FOUND'
  | 'COMPONENT_LOAD_ERROR'
  | 'COMPONENT_UNLOAD_ERROR'
  | 'LOAD_ERROR'
  | 'FILE_NOT_FOUND'
  | 'INVALID_MANIFEST'
  | 'VERSION_NOT_NEWER'
  | 'DECLINED'
  | 'DOWNLOAD_URL_NOT_FOUND'
  | 'UNINSTALL_ERROR'
  | 'PLATFORM_NOT_SUPPORTED'

export class PluginError extends Error {
  override readonly name = 'PluginError'

  constructor(
    /** "system" when a package file is at fault that belongs to no installed plugin. */
    readonly pluginId: string,
    readonly code: PluginErrorCode,
    message: string,
    readonly originalError?: Error,
  ) {
    super(message, { cause: originalError })
  }
}
