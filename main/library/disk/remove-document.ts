// Deletes documents for good. Records come from synced and imported lists, and documents may share a folder, so only
// files that belong to this document alone are deleted.
import { rm } from 'node:fs/promises'
import { basename, dirname, join, parse, relative, sep } from 'node:path'
import { textOf } from '../../../base/values'
import type { DocumentPlace } from '../../../bridge/records'
import { inSlices, loadUnlessDamaged, pathExists, removeInside } from '../../host'
import { isLibraryList } from '../lists/library-lists'
import {
  documentFolders,
  type FileIndex,
  readFileIndexIn,
  readLibraryFileIndex,
  resolveWorkspaceFilePath,
  sideFileNames,
} from './files'

/** Deletes the files of a document that has left its index; one that is still listed there is kept. */
export async function removeDocument(record: DocumentPlace): Promise<void> {
  const { path, dataDest, dirPath } = resolveWorkspaceFilePath(record.path, record.workspaceId)
  const document = relative(dataDest, path)
  if (isLibraryList(document)) throw new Error(`"${record.path}" is no document`)
  const index = await readLibraryFileIndex(record.workspaceId)
  const listed = await listedPlaces(index)
  if (listed.has(placeKey(document))) return
  if (record.fileId) await removePictures(dataDest, record.fileId, index)
  const folder = relative(dataDest, dirPath)
  if (isDocumentFolder(folder, document) && !listed.has(placeKey(folder))) {
    await removeInside(dataDest, folder)
    return
  }
  await rm(path, { force: true }) // Throws for a folder.
  if (dirPath === dataDest) await removeRootSideFiles(dataDest, document, listed)
  else if (!listed.has(placeKey(folder))) await removeOwnSideFiles(dirPath, document)
}

/**
 * Removes the folder of a document, unless a listed document lies in it. Throws when the library is missing or its list
 * damaged.
 */
export async function removeUnlistedFolder(library: string, folder: string): Promise<void> {
  const listed = await listedPlaces(await readFileIndexIn(library))
  if (!listed.has(placeKey(folder))) await removeInside(library, folder)
}

/**
 * The agent adds files from any folder of the library to its list. The other files there stay, and so do side files
 * that describe another document.
 */
async function removeOwnSideFiles(folder: string, document: string) {
  const metadata = await loadUnlessDamaged<Partial<DocumentPlace> | null>(join(folder, 'metadata.json'), null)
  if (placeKey(textOf(metadata?.path)) !== placeKey(document)) return
  for (const name of sideFileNames) await rm(join(folder, name), { force: true })
}

/** The pictures put into a text file lie with those of the notes, in a folder named after its id. */
async function removePictures(library: string, fileId: string, index: FileIndex) {
  const isPlainName = basename(fileId) === fileId && !fileId.startsWith('.')
  const pictures = join('note', fileId)
  if (!isPlainName || !(await pathExists(join(library, pictures)))) return
  if (!index.some((listed) => listed.fileId === fileId)) await removeInside(library, pictures)
}

/** If these side files stayed, the next document of that name would get them. */
async function removeRootSideFiles(library: string, document: string, listed: Set<string>) {
  for (const name of sideFileNames.map((ending) => `${document}.${ending}`)) {
    if (!listed.has(placeKey(name))) await rm(join(library, name), { force: true })
  }
}

/** Returns whether a folder in the library's root belongs to the library, so that no plugin may create or remove it. */
export async function isLibraryFolder(name: string, workspaceId?: string): Promise<boolean> {
  if ([...documentFolders, 'note', 'wiki-data', 'temporary-folder'].includes(name)) return true
  const listed = await listedPlaces(await readLibraryFileIndex(workspaceId))
  return listed.has(placeKey(name))
}

/** Returns whether an import made this folder for this one document: `<class>/<id>/<id>.<ext>`, or a saved link. */
export function isDocumentFolder(folder: string, document: string): boolean {
  const [kind = '', id, ...deeper] = folder.split(sep)
  if (!id || deeper.length > 0) return false
  if (kind === 'link') return true
  const { name, ext } = parse(document)
  return [...documentFolders, ext, ext.slice(1)].includes(kind) && id === name
}

const placesOfIndex = new WeakMap<FileIndex, Promise<Set<string>>>()

/** The paths of all documents, and every folder in which at least one of them lies. */
function listedPlaces(index: FileIndex): Promise<Set<string>> {
  const places = placesOfIndex.get(index) ?? findPlaces(index)
  placesOfIndex.set(index, places)
  return places
}

async function findPlaces(index: FileIndex): Promise<Set<string>> {
  const places = new Set<string>()
  for await (const { path } of inSlices(index, 1000)) {
    if (typeof path !== 'string') continue
    for (let place = placeKey(path); place !== '.' && !places.has(place); place = dirname(place))
      places.add(place)
  }
  return places
}

/** Returns the same key for all spellings of a path, as some disks ignore letter case. */
export const placeKey = (path: string) => join('/', path).replaceAll('\\', '/').slice(1).toLowerCase()
