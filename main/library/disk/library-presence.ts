// A missing library is not an empty one. Whoever took it for empty would store an empty list over the real one when the
// drive comes back.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { ensureFolder, isUsedLibrary, pathExists } from '../../host'
import { libraryLists } from '../lists/library-lists'

export async function requireLibraryFolder(library: string): Promise<void> {
  if (!(await isLibraryThere(library))) throw new CodedError('libraryMissing', { path: library })
}

/** False also for the empty folder that is left where a drive was mounted. */
export async function isLibraryThere(library: string): Promise<boolean> {
  if (!(await pathExists(library))) return false
  if (!isUsedLibrary(library)) return true
  for (const list of listsOf(library)) if (await pathExists(list)) return true
  return false
}

/** The same at once, for the start. */
export const isLibraryThereSync = (library: string): boolean =>
  existsSync(library) && (!isUsedLibrary(library) || listsOf(library).some((list) => existsSync(list)))

const listsOf = (library: string) => Object.keys(libraryLists).map((name) => join(library, name))

/** Makes a folder with those around it, but never the library: that may lie on a drive that is unplugged. */
export async function ensureFolderIn(library: string, folder: string): Promise<void> {
  await requireLibraryFolder(library)
  await ensureFolder(folder)
}

/** For reads that take a missing file for an empty one. The drive may go or come during the read, hence two checks. */
export async function readInLibrary<T>(library: string, read: () => Promise<T>): Promise<T> {
  await requireLibraryFolder(library)
  const content = await read()
  await requireLibraryFolder(library)
  return content
}

/** Says so when a write fails because the library is missing, instead of naming a temporary file. */
export async function writtenInLibrary<T>(library: string, writing: Promise<T>): Promise<T> {
  try {
    return await writing
  } catch (error) {
    await requireLibraryFolder(library)
    throw error
  }
}
