// Gives a library its lists back when their files are damaged, as after a power cut: from the copy of the last good
// version, and from the records that lie beside the documents. The damaged files are kept aside.
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { uniq } from 'es-toolkit'
import { isRecord, listOf, textOf } from '../../../base/values'
import type { LibraryFileRecord, OpenRecord } from '../../../bridge/records'
import {
  ifMissing,
  inside,
  isStrictlyInside,
  loadJson,
  loadUnlessDamaged,
  pathExists,
  putAside,
} from '../../host'
import { idsBeingErased } from '../disk/erased-documents'
import { documentFolders, toLibraryRelative } from '../disk/files'
import { requireLibraryFolder } from '../disk/library-presence'
import { noteListed } from '../disk/unlisted-documents'
import { makeHarmless } from '../foreign/foreign-records'
import { LINK_RECORD } from '../import/link-capture'
import { METADATA } from '../import/stored-document'
import { readLastGood } from '../lists/last-good'
import { libraryLists } from '../lists/library-lists'
import { changeShared } from '../lists/shared-files'
import { documentsOf } from '../sync/merge/trash-places'

/** Documents in the trash must not be listed again, and lost folders are found by their documents. */
const REPAIR_ORDER = uniq(['trash.json', 'file.json', ...Object.keys(libraryLists)])

/** Lists that can be read stay as they are. */
export async function repairLists(library: string): Promise<void> {
  await requireLibraryFolder(library)
  for (const name of REPAIR_ORDER) {
    const path = join(library, name)
    if (!(await isDamaged(path))) continue
    // Another computer may have repaired or stored the list meanwhile.
    const load = async () =>
      (await isDamaged(path)) ? rebuildList(library, name) : loadJson<unknown[]>(path, [])
    const list = await changeShared({ library, path: name }, load, (stored) => stored)
    if (name === 'file.json') noteListed(library, list as LibraryFileRecord[])
  }
}

async function isDamaged(path: string): Promise<boolean> {
  try {
    const content = await loadJson<unknown>(path, null)
    if (content === null || Array.isArray(content) || !libraryLists[basename(path)]) return false
    await putAside(path)
    return true
  } catch (error) {
    if (error instanceof SyntaxError) return true
    throw error
  }
}

async function rebuildList(library: string, name: string): Promise<unknown[]> {
  const lastGood = await readLastGood(join(library, name))
  if (name === 'file.json') return withLostDocuments(library, lastGood ?? [])
  if (name === 'folder.json') return lastGood ?? findLostFolders(library)
  return lastGood ?? []
}

/** Adds the documents that lie in the library, but in no list. Those that the user has deleted for good don't return. */
async function withLostDocuments(library: string, files: unknown[]): Promise<unknown[]> {
  const trash = await loadJson<unknown>(join(library, 'trash.json'), [])
  const listed = documentsOf({ files, folders: [], trash }).map(({ fileId }) => fileId)
  const known = new Set([...listed, ...idsBeingErased(library)])
  const lost: OpenRecord[] = []
  for (const kind of documentFolders) {
    const entries = await readdir(join(library, kind), { withFileTypes: true }).catch(ifMissing)
    for (const folder of entries?.filter((entry) => entry.isDirectory()) ?? []) {
      const record = await readDocumentRecord(library, join(library, kind, folder.name))
      if (record && !known.has(record.fileId)) lost.push(record)
    }
  }
  return [...(makeHarmless('file.json', lost, []) as OpenRecord[]), ...files]
}

/** Returns the record that was stored with the document, unless the document itself is missing. */
async function readDocumentRecord(library: string, folder: string): Promise<OpenRecord | undefined> {
  for (const name of [METADATA, LINK_RECORD]) {
    const record = await loadUnlessDamaged<unknown>(join(folder, name), null)
    if (!isRecord(record) || !textOf(record.fileId)) continue
    const document = inside(library, textOf(record.path).replaceAll('\\', '/')) // It may come from Windows.
    const isHere = document && isStrictlyInside(folder, document) && (await pathExists(document))
    if (isHere) return { ...record, path: toLibraryRelative(library, document) }
  }
  return undefined
}

/** Their names are lost, but not which documents belong together. */
async function findLostFolders(library: string): Promise<OpenRecord[]> {
  const files = listOf(await loadJson<unknown>(join(library, 'file.json'), []))
  const ids = uniq(files.map((file) => (isRecord(file) ? textOf(file.folderId) : '')))
  return ids.filter(Boolean).map((folderId) => ({ folderId, pid: '', name: '', level: 0 }))
}
