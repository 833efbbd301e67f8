import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Folder } from '../main/library/sync/testing/folder'

/** The files below the folder in which the secret stands in the clear. The browser stores texts in UTF-16 too. */
export function filesHolding(secret: string, folder: string): string[] {
  const forms = [Buffer.from(secret), Buffer.from(secret, 'utf16le')]
  return new Folder(folder).names().filter((name) => {
    const bytes = readFileSync(join(folder, name))
    return forms.some((form) => bytes.includes(form))
  })
}
