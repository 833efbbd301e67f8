import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Folder } from '../main/library/sync/testing/folder'

/** Returns the files below the folder that contain the secret as plain text. The browser also stores texts in UTF-16. */
export function filesHolding(secret: string, folder: string): string[] {
  const forms = [Buffer.from(secret), Buffer.from(secret, 'utf16le')]
  return new Folder(folder).names().filter((name) => {
    const bytes = readIfThere(join(folder, name))
    return forms.some((form) => bytes?.includes(form))
  })
}

/** Helpers of the browser can outlive it and delete files. */
function readIfThere(path: string): Buffer | undefined {
  try {
    return readFileSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}
