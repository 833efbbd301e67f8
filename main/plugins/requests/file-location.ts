import { basename, dirname, resolve } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { PluginFile } from '../../../bridge/plugins'
import { isStrictlyInside } from '../../host'
import { resolveWorkspaceFilePath, toLibraryRelative, writtenInLibrary } from '../../library'

export interface FileLocation {
  path: string
  /** The folder that holds the file. */
  dirPath: string
  /** The library folder; for an outside file, the file's own folder. */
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

/** Says so when the work on a document fails because its library has gone meanwhile. */
export const nameMissingLibrary = <T>(
  { isExternal, dataDest }: FileLocation,
  work: Promise<T>,
): Promise<T> => (isExternal ? work : writtenInLibrary(dataDest, work))

/** Documents of a library lie under ids, which say nothing to the user when a plugin names the file. */
export function tellTitle({ isExternal, path }: FileLocation, title: unknown, error: unknown): unknown {
  if (isExternal || !textOf(title) || !(error instanceof Error)) return error
  error.message = error.message.replaceAll(basename(path), textOf(title))
  return error
}

/** A path that lies elsewhere, or is empty, stays as it is. */
export const relativeToLibrary = ({ dataDest }: FileLocation, path: string): string =>
  path && isStrictlyInside(dataDest, path) ? toLibraryRelative(dataDest, path) : path
