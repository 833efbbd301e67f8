// Unpacks archives that the user picks into the library, from where the window imports their files.
import { access, lstat, lutimes, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { ImportableEntry } from '../../../bridge/records'
import { appLogger, extractForeignZip, inside, notify, type RequestGroup, removeInside } from '../../host'
import { ensureFolderIn, getLibraryPath, mediaExtensions } from '../disk/files'
import { listFolder } from '../disk/host-files'
import { requireInLibrary } from '../disk/library-presence'
import { isUnpackedEpubFolder } from '../documents/epub-package'

export const archiveRequests: RequestGroup = ({ window }) => {
  removeOldArchives(getLibraryPath(), UNPACKED_FOLDER)
  const report = (archive: string, names: string[]) => notify(window, 'archive-left-out', { archive, names })
  return { 'file.unZipFolder': (path, subFolder) => unZipFolder(path, subFolder, report) }
}

export const UNPACKED_FOLDER = 'temporary-folder'

/** Returns the entries of an archive that can be imported, or the file itself if it is no archive. */
export async function unZipFolder(
  path: string,
  subFolder?: string,
  reportLeftOut = (_archive: string, _names: string[]) => {},
): Promise<ImportableEntry[]> {
  if (extname(path).toLowerCase() !== '.zip') return [toEntry(path)]
  const library = getLibraryPath()
  await access(library)
  const relativeFolder = join(subFolder ?? '', UNPACKED_FOLDER)
  const folder = inside(library, relativeFolder)
  if (!folder) throw new Error(`"${subFolder}" is no folder inside the library`)
  await ensureFolderIn(library, folder)
  await removeOldArchives(library, relativeFolder)
  const unpacked = await mkdtemp(join(folder, '.unpacked-')) // Hidden folders are not synced.
  try {
    await extractForeignZip(path, unpacked)
    const { entries, leftOut } = await listImportableEntries(unpacked)
    if (leftOut.length) reportLeftOut(basename(path), leftOut)
    return entries
  } catch (error) {
    await rm(unpacked, { recursive: true, force: true })
    throw error
  }
}

const importExtensions = ['.pdf', '.docx', '.epub', '.json', '.md', ...mediaExtensions]

/**
 * Lists the entries at the top of the archive, or in its only folder. Links are left out, because they may lead to any
 * file of the user's.
 */
async function listImportableEntries(
  folder: string,
): Promise<{ entries: ImportableEntry[]; leftOut: string[] }> {
  const entries: ImportableEntry[] = []
  const folders: string[] = []
  const files: string[] = []
  for (const item of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, item.name)
    if (item.isDirectory()) {
      if (await isUnpackedEpubFolder(path)) entries.push(toEntry(path))
      else if (item.name !== MAC_EXTRAS) folders.push(path)
    } else if (item.isFile() && importExtensions.includes(extname(item.name).toLowerCase())) {
      entries.push(toEntry(path))
    } else if (!item.name.startsWith('.')) {
      files.push(item.name)
    }
  }
  const [only, ...others] = folders
  if (only && !others.length && !entries.length) return listImportableEntries(only)
  return { entries, leftOut: [...folders.map((path) => basename(path)), ...files] }
}

const MAC_EXTRAS = '__MACOSX' // macOS adds this folder beside the real content.

const toEntry = (path: string): ImportableEntry => ({
  name: basename(path),
  extension: extname(path).slice(1).toLowerCase(),
  path,
})

const KEPT_MS = 24 * 60 * 60 * 1000 // All imports from an archive have ended by then.

/** `folder` is relative to the library. */
async function removeOldArchives(library: string, folder: string): Promise<void> {
  try {
    await requireInLibrary(library, join(library, folder))
    const old: string[] = []
    for (const name of await readdir(join(library, folder)).catch(() => [])) {
      const { mtimeMs } = await lstat(join(library, folder, name))
      if (mtimeMs < Date.now() - KEPT_MS) old.push(name)
    }
    if (!old.length) return
    const attached = await findAttached(library, old)
    for (const name of old) {
      if (attached.has(name))
        await lutimes(join(library, folder, name), new Date(), new Date()) // The next check is due a day later.
      else await removeInside(library, join(folder, name))
    }
  } catch (error) {
    appLogger.warn('Failed to remove old unpacked archives:', error)
  }
}

/**
 * Returns the archives with files that are attached to a chat. These files are read again for each later question of
 * the chat.
 */
async function findAttached(library: string, names: string[]): Promise<Set<string>> {
  const attached = new Set<string>()
  for (const { name: path, file } of await listFolder(library)) {
    if (!CHAT_LIST.test(path)) continue
    const chats = await readFile(file, 'utf8')
    for (const name of names) if (chats.includes(name)) attached.add(name)
  }
  return attached
}

/** The lists of chats: that of the library, those beside documents, and the one of older versions. */
const CHAT_LIST = /(^|[/.])conversations\.json$|^chatList\.json$/
