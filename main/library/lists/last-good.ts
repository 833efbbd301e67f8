// Beside each list in a library's root lies a copy of its last good version, like the one of the list of workspaces.
// All computers that share the library use the same copy. It only serves repairs, so it may be some minutes old while the
// library is in use.
import { readFile, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import {
  appLogger,
  foldName,
  ifMissing,
  loadUnlessDamaged,
  onShutdown,
  parseJson,
  readWorkspaceList,
  replaceFile,
  requireNoLinkOutside,
  settled,
} from '../../host'
import { isLibraryList } from './library-lists'

/** A copy is as large as its list, which can have many megabytes and lie on a slow drive. */
const COPY_INTERVAL_MS = 5 * 60 * 1000
const LAST_COPIES_MS = 10_000

/** The leading dot keeps the copy out of syncs, and the ending keeps imports from taking it for another list. */
const copyPath = (list: string) => join(dirname(list), `.${basename(list)}.last-good`)

export const isLastGoodCopy = (name: string) => /^\..+\.json\.last-good$/.test(foldName(name))

const usedLists = new Set<string>()
let timer: NodeJS.Timeout | undefined

/** Must be called when a file was read or written. Other files than the lists of a library get no copy. */
export function keepLastGood(path: string) {
  if (!isLibraryList(basename(path))) return
  usedLists.add(path)
  timer ??= setTimeout(copyUsedLists, COPY_INTERVAL_MS).unref()
}

onShutdown(copyUsedLists, LAST_COPIES_MS)

async function copyUsedLists() {
  clearTimeout(timer)
  timer = undefined
  const libraries = readWorkspaceList().map((workspace) => workspace.path)
  const paths = [...usedLists].filter((path) => libraries.includes(dirname(path)))
  usedLists.clear()
  for (const path of paths) {
    try {
      await copyList(path)
    } catch (error) {
      appLogger.warn(`The last good version of ${path} was not kept:`, error)
    }
  }
}

async function copyList(path: string): Promise<void> {
  await settled(path)
  const copy = copyPath(path)
  const [present, earlier] = await Promise.all([path, copy].map((one) => stat(one).catch(ifMissing)))
  if (!present || (earlier?.size === present.size && earlier.mtimeMs >= present.mtimeMs)) return
  await requireNoLinkOutside(path)
  const content = await readFile(path)
  if (Array.isArray(await parseJson(content))) await replaceFile(copy, content)
}

/** Returns undefined when there is no copy that can be used. */
export async function readLastGood(path: string): Promise<unknown[] | undefined> {
  const content = await loadUnlessDamaged<unknown>(copyPath(path), undefined)
  return Array.isArray(content) ? content : undefined
}
