// Prepares the options that the dialog programs of several systems share, and reads their output.
import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path'
import { cutTextToBytes } from '../../../base/cut-text'
import type { MessageDialog } from '../types'

export interface Place {
  /** An existing folder, as the programs expect. */
  folder: string
  /** Empty when the default path was a folder. */
  name: string
}

/** Returns where a dialog starts. Anything but a full path, such as a title, becomes a file name in the user's home. */
export function placeOf(defaultPath: string): Place {
  const path = withShortName(
    isAbsolute(defaultPath)
      ? resolve(defaultPath)
      : join(homedir(), defaultPath.replace(FORBIDDEN_IN_NAMES, '-')),
  )
  if (isFolder(path)) return { folder: path, name: '' }
  const folder = dirname(path)
  return { folder: isFolder(folder) ? folder : homedir(), name: basename(path) }
}

/** Cuts a title that is too long for a file name, and keeps its extension. */
function withShortName(path: string): string {
  const name = basename(path)
  if (Buffer.byteLength(name) <= MAX_NAME_BYTES) return path
  const extension = extname(name)
  const stem = cutTextToBytes(name, MAX_NAME_BYTES - MAX_EXTENSION_BYTES).trim()
  return join(dirname(path), Buffer.byteLength(extension) <= MAX_EXTENSION_BYTES ? stem + extension : stem)
}

const MAX_NAME_BYTES = 255
const MAX_EXTENSION_BYTES = 20
const FORBIDDEN_IN_NAMES = process.platform === 'win32' ? /[<>:"/\\|?*]/g : /\//g

function isFolder(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false
}

/** Without a title the dialog would show the name of its program. */
export const titleOf = ({ title }: { title?: string }): string => title || 'Sivu'

export function buttonsOf({ buttons }: MessageDialog): string[] {
  return buttons?.length ? buttons : ['OK']
}

/**
 * Splits the output into paths, one per line. A file name can contain a line break, but each path begins with a slash.
 */
export function pathsIn(output: string): string[] {
  return output === '' ? [] : output.replace(/\n$/, '').split(/\n(?=\/)/)
}
