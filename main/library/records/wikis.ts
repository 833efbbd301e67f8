// Each learning wiki is a file of its own.
import { readdir } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { OpenRecord } from '../../../bridge/records'
import { appLogger, entryOf, type Handlers, readJson, removeFile } from '../../host'
import { ensureFolderIn, getLibraryPath } from '../disk/files'
import { readInLibrary, requireInLibrary, requireLibraryFolder } from '../disk/library-presence'
import { readShared, saveShared } from '../lists/shared-files'
import { currentLibrary } from '../workspaces/workspace-list'

/**
 * The three requests share one file per wiki, named after its trimmed id. Without an id, saving
 * and deleting do nothing and report no error.
 */
export const wikiRequests = {
  'file.getWikiData': readWikis,
  'file.saveWikiDataItem': async (wiki, base) => {
    const id = toId(wiki?.wikiId)
    if (!id) return
    const library = getLibraryPath()
    // Passed on as a step of the save, so the folder for wikis need not exist beforehand.
    const prepare = () => ensureFolderIn(library, wikiFolder(library))
    await saveShared({ library, path: relative(library, wikiFile(id)) }, wiki, { indent: 2, prepare, base })
  },
  'file.deleteWikiDataItem': async (wikiId) => {
    const id = toId(wikiId)
    if (!id) return
    const library = getLibraryPath()
    await removeFile(wikiFile(id), () => requireInLibrary(library, wikiFolder(library)))
    // Removing a missing file succeeds, but if the library itself is missing, the wiki would return with its drive.
    await requireLibraryFolder(library)
  },
} satisfies Handlers

/**
 * Numbers become text, so 7 and " 7 " name the same wiki. Null and undefined give an empty id.
 */
const toId = (wikiId: unknown) => String(wikiId ?? '').trim()

/**
 * The default is worked out at each call, so it follows a change of the current library.
 */
const wikiFolder = (library = getLibraryPath()) => join(library, 'wiki-data')

const wikiFile = (id: string) => `${entryOf(wikiFolder(), id)}.json`

async function readWikis(): Promise<OpenRecord[]> {
  const library = await currentLibrary()
  const folder = wikiFolder(library)
  // A library without this folder simply has no wikis.
  const names = await readInLibrary(library, () => readdir(folder).catch(() => []))
  const wikis: OpenRecord[] = []
  for (const name of names.filter((one) => /\.json$/i.test(one))) {
    // Caught for each file, so that one unreadable wiki doesn't hide the others.
    try {
      const file = join(folder, name)
      const read = () => readJson<OpenRecord>(file, {})
      // The relative path is built as in the save, which lets a later save be compared with this
      // version.
      wikis.push(await readShared({ library, path: relative(library, file) }, read))
    } catch (error) {
      appLogger.warn(`The learning wiki ${name} cannot be read:`, error)
    }
  }
  return wikis
}
