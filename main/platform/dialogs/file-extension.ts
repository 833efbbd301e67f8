import { existsSync } from 'node:fs'
import type { FileDialog } from '../types'

/** Matches a name with an extension. The "2" in "Notes 1.2" isn't one. */
const WITH_EXTENSION = /\.(?!\d+$)\w{1,5}$/

/** Adds the extension of the first filter if the user has typed none, because most systems don't add it. */
export function completeFileName(path: string, { filters }: FileDialog): string {
  const extension = filters?.[0]?.extensions[0]
  return !extension || extension === '*' || WITH_EXTENSION.test(path) ? path : addExtension(path, extension)
}

/** Adds a number if the complete name exists, because the dialog has only asked about replacing the typed one. */
export function addExtension(path: string, extension: string): string {
  let complete = `${path}.${extension}`
  for (let number = 2; existsSync(complete); number++) complete = `${path} (${number}).${extension}`
  return complete
}
