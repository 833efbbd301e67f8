import { basename, dirname, resolve } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { PluginFile } from '../../../bridge/plugins'
import { isStrictlyInside } from '../../host'
import { resolveWorkspaceFilePath, toLibraryRelative, writtenInLibrary } from '../../library'

export interface FileLocation {
  path: string
  /** The folder that contains the file. */
  dirPath: string
  /** The library's folder, or the file's own folder when it lies outside of a library. */
  dataDest: string
  isExternal: boolean
}

export function resolveFileLocation(file: PluginFile | undefined): FileLocation {
  if (!file?.path) throw new CodedError('pathMissing', {})
  if (textOf(file.workspaceId))
    return { ...resolveWorkspaceFilePath(file.path, file.workspaceId), isExternal: false }
  const path = resolve(file.path)
  return { path, dirPath: dirname(path), dataDest: dirname(path), isExternal: true }
}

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
