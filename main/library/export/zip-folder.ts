import { readdir } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { REPLACED_FOLDER } from '../disk/replaced-files'
import { writeZip } from './zip-writer'

/** Writes the contents of the folder to the root of an archive. */
export async function zipFolder(folder: string, target: string): Promise<void> {
  const entries = await listFolder(folder)
  await writeZip(
    target,
    entries.filter(({ name, file }) => file !== target && !name.startsWith(`${REPLACED_FOLDER}/`)),
  )
}

/**
 * Returns all files below the folder as entries of an archive. Links are left out, because they may lead to any file of
 * the user's.
 */
export async function listFolder(folder: string): Promise<{ name: string; file: string }[]> {
  return (await readdir(folder, { recursive: true, withFileTypes: true }))
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .map((file) => ({ name: relative(folder, file).replaceAll(sep, '/'), file }))
}
