// Gives a library its lists back when their files are damaged, as after a power cut: from the copy of the last good
// version, and from the records that lie beside the documents. The damaged files are kept aside.
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { filterAsync, uniq } from 'es-toolkit'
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
import { LINK_RECORD } from '../import/link-capture'
import { METADATA, workspaceOf } from '../import/stored-document'
import { readLastGood } from '../lists/last-good'
import { libraryLists } from '../lists/library-lists'
import { changeShared } from '../lists/shared-files'
import { localize } from '../sync/merge/localize'
import {
  documentItem,
  documentsInTrash,
  documentsOf,
  folderItem,
  type Index,
  toDocumentEntry,
  trashedItems,
} from '../sync/merge/trash-places'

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
  if (name === 'trash.json') return rebuildTrash(library, lastGood ?? [])
  if (name === 'file.json') return rebuildFiles(library, lastGood ?? [])
  if (name === 'folder.json')
    return lastGood ? withoutTrashed(library, lastGood, folderItem) : findLostFolders(library)
  return lastGood ?? []
}

/** Documents that were moved to the trash after its last good version was kept are in no list. */
async function rebuildTrash(library: string, lastGood: unknown[]): Promise<unknown[]> {
  const trash = await filterAsync(lastGood, (entry) => hasFiles(library, documentsInTrash([entry])))
  const files = await loadUnlessDamaged<unknown>(join(library, 'file.json'), null)
  const lost = Array.isArray(files) ? await findLostDocuments(library, { files, folders: [], trash }) : []
  return [...lost.map(toDocumentEntry), ...trash]
}

/** Returns true when there is none to look for: the entry of an empty folder has no documents, and old links no path. */
async function hasFiles(library: string, documents: OpenRecord[]): Promise<boolean> {
  const paths = documents.map(({ path }) => path).filter(Boolean)
  const files = await Promise.all(paths.map((path) => findDocument(library, path)))
  return !paths.length || files.some(Boolean)
}

async function rebuildFiles(library: string, lastGood: unknown[]): Promise<unknown[]> {
  const listed = await withoutTrashed(library, lastGood, documentItem)
  const files = await filterAsync(listed, (file) => hasFiles(library, [file].filter(isRecord)))
  const trash = await loadJson<unknown>(join(library, 'trash.json'), [])
  return [...(await findLostDocuments(library, { files, folders: [], trash })), ...files]
}

/** The last good version of a list may still name what has been moved to the trash since. */
async function withoutTrashed(
  library: string,
  records: unknown[],
  itemOf: (record: unknown) => string,
): Promise<unknown[]> {
  const trashed = new Set(trashedItems(await loadJson<unknown>(join(library, 'trash.json'), [])))
  return records.filter((record) => !trashed.has(itemOf(record)))
}

/** Returns the documents that lie in the library, but in no list. Those that the user has deleted for good don't return. */
async function findLostDocuments(library: string, index: Index): Promise<OpenRecord[]> {
  const listed = documentsOf(index).map(({ fileId }) => fileId)
  const known = new Set([...listed, ...idsBeingErased(library)])
  const lost: OpenRecord[] = []
  for (const kind of documentFolders) {
    const entries = await readdir(join(library, kind), { withFileTypes: true }).catch(ifMissing)
    for (const folder of entries?.filter((entry) => entry.isDirectory()) ?? []) {
      const record = await readDocumentRecord(library, join(library, kind, folder.name))
      if (record && !known.has(record.fileId)) lost.push(record)
    }
  }
  const workspaceId = workspaceOf(library)?.workspaceId ?? ''
  return localize('file.json', lost, { workspaceId, library }) as OpenRecord[]
}

/** Returns the record that was stored with the document, unless the document itself is missing. */
async function readDocumentRecord(library: string, folder: string): Promise<OpenRecord | undefined> {
  for (const name of [METADATA, LINK_RECORD]) {
    const record = await loadUnlessDamaged<unknown>(join(folder, name), null)
    if (!isRecord(record) || !textOf(record.fileId)) continue
    const document = await findDocument(library, record.path)
    if (document && isStrictlyInside(folder, document))
      return { ...record, path: toLibraryRelative(library, document) }
  }
  return undefined
}

async function findDocument(library: string, path: unknown): Promise<string | undefined> {
  const document = inside(library, textOf(path).replaceAll('\\', '/')) // It may come from Windows.
  return document && (await pathExists(document)) ? document : undefined
}

/** Their names are lost, but not which documents belong together. */
async function findLostFolders(library: string): Promise<OpenRecord[]> {
  const files = listOf(await loadJson<unknown>(join(library, 'file.json'), []))
  const ids = uniq(files.map((file) => (isRecord(file) ? textOf(file.folderId) : '')))
  return ids.filter(Boolean).map((folderId) => ({ folderId, pid: '', name: '', level: 0 }))
}
