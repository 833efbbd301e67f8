// Finds the recording whose subtitles are exported.
import { existsSync } from 'node:fs'
import { basename, extname, isAbsolute } from 'node:path'
import { fileURLToPath } from 'node:url'
import { cutTextToBytes } from '../../base/cut-text'
import { CodedError } from '../../base/errors/coded-error'
import type { MediaExportPayload } from '../../bridge/media-export'

/** Returns the path of the recording, or the reason why nothing can be exported. */
export function checkExportPayload(payload: MediaExportPayload): { path: string } | { error: CodedError } {
  if (!payload.src) return { error: new CodedError('videoPathMissing', {}) }
  const path = resolveLocalMediaPath(payload.src)
  if (!path || !existsSync(path)) return { error: new CodedError('videoMissing', {}) }
  if (!payload.transcriptItems?.length) return { error: new CodedError('noSubtitlesToExport', {}) }
  return { path }
}

/** Takes a `file:` address or an absolute path. */
export function resolveLocalMediaPath(source: string): string | undefined {
  if (!/^file:/i.test(source)) return isAbsolute(source) ? source : undefined
  try {
    return fileURLToPath(source)
  } catch {
    return undefined
  }
}

const MAX_NAME_BYTES = 200 // File systems allow 255, and the callers add an ending.

/** Returns the beginning of the file name that the dialog proposes. */
export function resolveExportBaseName(mediaPath: string, sourceFileName = ''): string {
  const name = sourceFileName.trim()
  const title = withoutExtension(name) || name || withoutExtension(basename(mediaPath))
  return cutTextToBytes(title, MAX_NAME_BYTES).trim()
}

const withoutExtension = (name: string) => name.slice(0, name.length - extname(name).length).trim()
