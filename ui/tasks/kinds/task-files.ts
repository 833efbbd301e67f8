// Finds out where the files and results of a task are.
import { CodedError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import type { TaskFile } from '../../common/task-types'

/** A file that was dropped into a dialog and is not in the library. */
export const isOutsideFile = ({ workspaceId, path }: TaskFile) =>
  !textOf(workspaceId) && Boolean(textOf(path))

export const isLibraryDocument = ({ workspaceId, path }: TaskFile) =>
  Boolean(textOf(workspaceId) && textOf(path))

/** "/data/a.pdf" gives "/data/<kindFolder>/a", so that files of one folder don't overwrite each other's results. */
export function outputPathOf(host: Sivu, file: TaskFile, kindFolder: string): string {
  if (!isOutsideFile(file)) return ''
  const path = textOf(file.path)
  const name = path.split(host.isWindows ? /[\\/]/ : '/').at(-1) ?? ''
  const stem = name.replace(/\.[^.]*$/, '')
  return host.getLocalPath([path, '..', kindFolder, /[^.]/.test(stem) ? stem : name])
}

/** Whether a task would overwrite the result of an earlier one beside a file outside the library. */
export const hasOutput = (host: Sivu, file: TaskFile, kindFolder: string, name: string): Promise<boolean> =>
  host.file.pathExist(host.getLocalPath([outputPathOf(host, file, kindFolder), name]))

/** The file in the form that the host's requests to plugins need. */
export const toPluginFile = (file: TaskFile) => ({ ...file, path: textOf(file.path) })

/** Throws if a result file is missing, since a plugin may report success without having written anything. */
export async function requireOutputs(
  host: Sivu,
  { workspaceId }: TaskFile,
  paths: string[],
  isAbsPath: boolean,
) {
  const exists = (path: string) =>
    isAbsPath ? host.file.pathExist(path) : host.file.fileExist({ path, workspaceId })
  const found = await Promise.all(paths.filter(Boolean).map(exists))
  if (!found.length || found.includes(false)) throw new CodedError('pluginWithoutResult', {})
}
