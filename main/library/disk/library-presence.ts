// Tells a missing library from an empty one. If a library on an unplugged drive were taken for empty, an empty list
// would replace the real one when the drive comes back.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { ensureFolder, isUsedLibrary, pathExists, realPlaceIn } from '../../host'
import { libraryLists } from '../lists/library-lists'

export async function requireLibraryFolder(library: string): Promise<void> {
  if (!(await isLibraryThere(library))) throw new CodedError('libraryMissing', { path: library })
}

/** Returns false also for the empty folder that is left where a drive was mounted. */
export async function isLibraryThere(library: string): Promise<boolean> {
  if (!(await pathExists(library))) return false
  if (!isUsedLibrary(library)) return true
  for (const list of listsOf(library)) if (await pathExists(list)) return true
  return false
}

/** The synchronous form of `isLibraryThere`, for the start. */
export const isLibraryThereSync = (library: string): boolean =>
  existsSync(library) && (!isUsedLibrary(library) || listsOf(library).some((list) => existsSync(list)))

const listsOf = (library: string) => Object.keys(libraryLists).map((name) => join(library, name))

/**
 * Throws when a link in the library makes the path lead out of it. Whoever made the library could otherwise have the
 * user's other files changed. The library itself may lie behind a link. Returns the place to which the path leads, relative to
 * the library.
 */
export async function requireInLibrary(library: string, path: string): Promise<string> {
  const place = await realPlaceIn(library, path)
  if (place === undefined) throw new CodedError('linkLeavesLibrary', { path })
  return place
}

/** Creates a folder and its parents, but never the library itself, which may lie on an unplugged drive. */
export async function ensureFolderIn(library: string, folder: string): Promise<void> {
  await requireLibraryFolder(library)
  await requireInLibrary(library, folder)
  await ensureFolder(folder)
}

/**
 * Runs a read that treats a missing file as an empty one. The drive may be unplugged or plugged in during the read, so
 * the library is checked before and after it.
 */
export async function readInLibrary<T>(library: string, read: () => Promise<T>): Promise<T> {
  await requireLibraryFolder(library)
  const content = await read()
  await requireLibraryFolder(library)
  return content
}

/**
 * When a write fails because the library is missing, throws an error that says so instead of one about a temporary
 * file.
 */
export async function writtenInLibrary<T>(library: string, writing: Promise<T>): Promise<T> {
  try {
    return await writing
  } catch (error) {
    await requireLibraryFolder(library)
    throw error
  }
}
