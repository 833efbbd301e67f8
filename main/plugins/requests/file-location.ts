import { readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { PluginFile } from '../../../bridge/plugins'
import { appLogger, ifMissing, isStrictlyInside } from '../../host'
import {
  rememberOutsideFiles,
  requireInLibrary,
  requireOutsideFile,
  resolveWorkspaceFilePath,
  toLibraryRelative,
  writtenInLibrary,
} from '../../library'

export interface FileLocation {
  path: string
  /** The folder that contains the file. */
  dirPath: string
  /** The library's folder, or the file's own folder when it lies outside of a library. */
  dataDest: string
  isExternal: boolean
}

export async function resolveFileLocation(file: PluginFile | undefined): Promise<FileLocation> {
  if (!file?.path) throw new CodedError('pathMissing', {})
  if (textOf(file.workspaceId))
    return { ...(await resolveWorkspaceFilePath(file.path, file.workspaceId)), isExternal: false }
  const path = await requireOutsideFile(file.path)
  return { path, dirPath: dirname(path), dataDest: dirname(path), isExternal: true }
}

/**
 * Throws when the folder lies outside the library or contains a link to such a place. A plugin writes its results
 * itself, and would replace the files to which such links lead. The folder may be missing.
 */
export async function requireOutputFolder({ dataDest }: FileLocation, folder: string): Promise<void> {
  await requireInLibrary(dataDest, folder)
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(ifMissing)
  for (const entry of entries ?? [])
    if (entry.isSymbolicLink()) await requireInLibrary(dataDest, join(entry.parentPath, entry.name))
}

/**
 * Lets the window read what a plugin has made of an outside file. Failing to note this, as on a full disk, must not make a paid
 * result fail, which the user still finds beside the file.
 */
export const rememberResults = (paths: string[]): Promise<void> =>
  rememberOutsideFiles(paths).catch((error) =>
    appLogger.warn('The results of a plugin were not noted:', error),
  )

/** Throws an error that names the library when the work on a document fails because the library has disappeared. */
export const reportMissingLibrary = <T>(
  { isExternal, dataDest }: FileLocation,
  work: Promise<T>,
): Promise<T> => (isExternal ? work : writtenInLibrary(dataDest, work))

/**
 * The files of a library are named by ids, which mean nothing to the user, so the error's message gets the title
 * instead.
 */
export function putTitleInMessage(
  { isExternal, path }: FileLocation,
  title: unknown,
  error: unknown,
): unknown {
  if (isExternal || !textOf(title) || !(error instanceof Error)) return error
  error.message = error.message.replaceAll(basename(path), textOf(title))
  return error
}

/** Returns an empty path, or one outside the library, unchanged. */
export const relativeToLibrary = ({ dataDest }: FileLocation, path: string): string =>
  path && isStrictlyInside(dataDest, path) ? toLibraryRelative(dataDest, path) : path
