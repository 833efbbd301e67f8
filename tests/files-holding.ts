import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Folder } from '../main/library/sync/testing/folder'

/** Returns the files below the folder that contain the secret as plain text. The browser also stores texts in UTF-16. */
export function filesHolding(secret: string, folder: string): string[] {
  const forms = [Buffer.from(secret), Buffer.from(secret, 'utf16le')]
  return new Folder(folder).names().filter((name) => {
    const path = join(folder, name)
    if (!existsSync(path)) return false // Helpers of the browser can outlive it and delete files.
    const bytes = readFileSync(path)
    return forms.some((form) => bytes.includes(form))
  })
}
