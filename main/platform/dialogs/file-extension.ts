import { existsSync } from 'node:fs'
import type { FileDialog } from '../types'

/** What follows the last dot of "Notes 1.2" is no extension. */
const WITH_EXTENSION = /\.(?!\d+$)\w{1,5}$/

/** People type names without an extension, and most systems leave it at that. */
export function completeFileName(path: string, { filters }: FileDialog): string {
  const extension = filters?.[0]?.extensions[0]
  return !extension || extension === '*' || WITH_EXTENSION.test(path) ? path : addExtension(path, extension)
}

/** Numbers a name that is taken: the dialog has asked whether to replace the file of the typed name, not this one. */
export function addExtension(path: string, extension: string): string {
  let complete = `${path}.${extension}`
  for (let number = 2; existsSync(complete); number++) complete = `${path} (${number}).${extension}`
  return complete
}
