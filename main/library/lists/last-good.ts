// Beside each list in a library's root lies a copy of its last good version, like the one of the list of workspaces.
// All computers that share the library use the same copy.
import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { appLogger, loadUnlessDamaged, readWorkspaceList, replaceFile } from '../../host'
import { isLibraryList } from './library-lists'

/** The leading dot keeps the copy out of syncs, and the ending keeps imports from taking it for another list. */
const copyPath = (list: string) => join(dirname(list), `.${basename(list)}.last-good`)

export const isLastGoodCopy = (name: string) => /^\..+\.json\.last-good$/.test(name)

/** `content` must have been read or written without an error. Other files than the lists of a library get no copy. */
export async function keepLastGood(path: string, content: Buffer): Promise<void> {
  const isInRoot = readWorkspaceList().some((workspace) => workspace.path === dirname(path))
  if (!isInRoot || !isLibraryList(basename(path))) return
  const copy = copyPath(path)
  try {
    const known = await readFile(copy).catch(() => undefined)
    if (!known?.equals(content)) await replaceFile(copy, content)
  } catch (error) {
    appLogger.warn(`The last good version of ${path} was not kept:`, error)
  }
}

/** Returns undefined when there is no copy that can be used. */
export async function readLastGood(path: string): Promise<unknown[] | undefined> {
  const content = await loadUnlessDamaged<unknown>(copyPath(path), undefined)
  return Array.isArray(content) ? content : undefined
}
