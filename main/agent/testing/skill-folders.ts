/*
 * Builds the text of a skill with its front matter, and writes sets of files for tests.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

export const skillText = (name: string, ...moreKeys: string[]) =>
  ['---', `name: ${name}`, `description: About ${name}`, ...moreKeys, '---', `Steps of ${name}.`].join('\n')

/** Writes files by their relative paths, and returns the folder. */
export function writeFiles(folder: string, files: Record<string, string>): string {
  for (const [name, text] of Object.entries(files)) {
    // Names may contain folders, such as "a/b.md", so the parent must exist first.
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  return folder
}
