// What the system's dialog programs have in common.
import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
import type { MessageDialog } from '../types'

export interface Place {
  /** Exists, as the programs expect. */
  folder: string
  /** Empty when the default path was a folder. */
  name: string
}

/** Where a dialog begins. Anything but a full path is the name of a file in the user's home, often made from a title. */
export function placeOf(defaultPath: string): Place {
  const path = isAbsolute(defaultPath)
    ? resolve(defaultPath)
    : join(homedir(), defaultPath.replace(FORBIDDEN_IN_NAMES, '-'))
  if (isFolder(path)) return { folder: path, name: '' }
  const folder = dirname(path)
  return { folder: isFolder(folder) ? folder : homedir(), name: basename(path) }
}

const FORBIDDEN_IN_NAMES = process.platform === 'win32' ? /[<>:"/\\|?*]/g : /\//g

function isFolder(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false
}

/** Without a title the dialog would bear the name of the program that shows it. */
export const titleOf = ({ title }: { title?: string }): string => title || 'Sivu'

export function buttonsOf({ buttons }: MessageDialog): string[] {
  return buttons?.length ? buttons : ['OK']
}

/** Printed one a line. A file name may hold a line break, but each path begins with a slash. */
export function pathsIn(output: string): string[] {
  return output === '' ? [] : output.replace(/\n$/, '').split(/\n(?=\/)/)
}
