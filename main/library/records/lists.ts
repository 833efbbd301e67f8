// The lists of a library that the window keeps in memory. It loads them when it starts, and sends a whole list back
// after each change. They lie in the root of the current library.
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { LibraryFileRecord } from '../../../bridge/records'
import {
  appLogger,
  getAppPaths,
  type Handlers,
  loadJson,
  pathExists,
  readJson,
  readWorkspaceList,
  updateJson,
} from '../../host'
import {
  getLibraryPath,
  placeOf,
  readFileIndexIn,
  readLibraryFileIndex,
  readLibraryList,
  writeLibraryFileIndex,
} from '../disk/files'
import { writtenInLibrary } from '../disk/library-presence'
import { readShared, saveShared } from '../lists/shared-files'
import { localizeForeign } from '../sync/merge/localize'
import { currentLibrary, isLibrary } from '../workspaces/workspace-list'
import { repairLists } from './list-repair'

export const listRequests = {
  'file.getData': async (workspaceId) => {
    await currentLibrary() // Another workspace may be about to become the current one.
    const library = getLibraryPath(workspaceId)
    const index = await readShared({ library, path: 'file.json' }, () => readFileIndexIn(library))
    return withOwnId(library, 'file.json', index as LibraryFileRecord[])
  },
  'file.updateData': async (list, library) => {
    if (library && !isLibrary(library)) throw new Error(`"${library}" is no library`)
    await writeLibraryFileIndex(requireList(list), library || undefined)
  },
  'file.repairLists': async () => repairLists(await currentLibrary()),
  'file.getPdfFile': async (fileId) => {
    const file = (await readLibraryFileIndex()).find((record) => String(record.fileId) === String(fileId))
    const workspaceFilePath = file?.path && placeOf(file.path)?.path
    return workspaceFilePath ? { file, workspaceFilePath } : null
  },

  'file.getArxivPapers': () => readList('arxivData.json'),
  'file.updateArxivPapers': (list) => writeList('arxivData.json', list),

  'file.getMindMapData': () => readMovedList('mindMapData.json'),
  'file.saveMindMapData': (list) => writeList('mindMapData.json', list),

  'file.getSummaryData': () => readMovedList('summaryData.json'),
  'file.saveSummaryData': (list) => writeList('summaryData.json', list),

  'file.getTags': () => readMovedList('tags.json'),
  'file.saveTags': saveTags,
} satisfies Handlers

export const readList = async <T>(name: string): Promise<T[]> => readListIn(await currentLibrary(), name)

/** Reads a list that the window will change and send back. */
export async function readListIn<T>(library: string, name: string): Promise<T[]> {
  const list = await readShared({ library, path: name }, () => readLibraryList<T>(library, name))
  return withOwnId(library, name, list)
}

/** Gives the records the id of the library's own workspace, as they may carry that of another computer. */
function withOwnId<T>(library: string, name: string, list: T[]): T[] {
  const workspace = readWorkspaceList().find(({ path }) => path === library)
  return workspace ? localizeForeign(name, list, { workspaceId: workspace.workspaceId, library }) : list
}

/** Queues the write before it waits for anything, so that lists are stored in the order in which they arrive. */
export async function writeList(
  name: string,
  list: unknown[],
  library = getLibraryPath(),
  base?: unknown[],
): Promise<void> {
  await writtenInLibrary(library, saveShared({ library, path: name }, requireList(list), { base }))
}

export function requireList<T>(list: T[]): T[] {
  if (!Array.isArray(list)) throw new TypeError('A list was expected')
  return list
}

/** Loads a list to merge it with another. A damaged list counts as empty, and `loadJson` keeps a copy of it. */
export async function loadList<T>(path: string, fallback: T): Promise<T> {
  try {
    const list = await loadJson(path, fallback)
    return Array.isArray(list) ? list : fallback
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error
    appLogger.warn('A damaged list was left out of a merge:', error)
    return fallback
  }
}

/** Older versions kept some lists beside the settings. The first library that reads such a list takes it over. */
async function readMovedList<T>(name: string): Promise<T[]> {
  const old = oldListPath(name)
  if (await adoptOldList(name, old)) await rm(old, { force: true })
  return readList(name)
}

const oldListPath = (name: string) => join(getAppPaths().sivuData.path, name)

/**
 * Copies a list of an older version into the current library, unless it has such a list. Returns whether it was copied.
 */
export async function adoptOldList(name: string, old: string): Promise<boolean> {
  const library = await currentLibrary()
  const path = join(library, name)
  if (!(await pathExists(old)) || !(await pathExists(library)) || (await pathExists(path))) return false
  let isAdopted = false
  await updateJson<unknown>(path, undefined, (stored) => {
    isAdopted = stored === undefined // Otherwise the window has stored a list meanwhile.
    return isAdopted ? readJson(old, []) : stored
  })
  return isAdopted
}

/**
 * Saving the first tags of a library also deletes the list of an older version, which would otherwise be taken over by
 * the next library.
 */
async function saveTags(list: unknown[]): Promise<void> {
  const library = getLibraryPath()
  const path = join(library, 'tags.json')
  const tags = requireList(list)
  let isFirst = false
  const prepare = async () => {
    isFirst = !(await pathExists(path))
  }
  await writtenInLibrary(library, saveShared({ library, path: 'tags.json' }, tags, { prepare }))
  if (isFirst) await rm(oldListPath('tags.json'), { force: true })
}
