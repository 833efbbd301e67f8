// Deletes documents for good. Records come from synced and imported lists, and documents may share a folder, so only
// files that belong to this document alone are deleted.
import { rm } from 'node:fs/promises'
import { basename, dirname, join, parse, relative, sep } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { DocumentPlace } from '../../../bridge/records'
import {
  foldName,
  inSlices,
  inside,
  loadUnlessDamaged,
  pathExists,
  readCachedJson,
  reallyLiesIn,
  removeInside,
} from '../../host'
import { isKeptByLibrary } from '../lists/library-lists'
import { documentsInTrash } from '../sync/merge/trash-places'
import { isSideFileOf, placeKey, sideFileNames } from './document-places'
import { documentFolders, type FileIndex, getLibraryPath, readFileIndexIn } from './files'
import { requireInLibrary } from './library-presence'

/** Deletes the files of a document that has left the library and its trash; one that is still listed there is kept. */
export async function removeDocument(
  { path, fileId, workspaceId }: DocumentPlace,
  library = getLibraryPath(workspaceId),
): Promise<void> {
  const file = typeof path === 'string' ? inside(library, path) : undefined
  if (!file) throw new Error(`"${path}" is no path inside the library`)
  const document = relative(library, file)
  // The document itself may be a link, which is deleted alone.
  const place = join(await requireInLibrary(library, dirname(file)), basename(file))
  const places = [document, place]
  if (places.some(isKeptByLibrary)) throw new CodedError('linkLeavesLibrary', { path })
  const index = await readFileIndexIn(library)
  const isKept = await findKept(library, index)
  if (places.some((one) => isKept(one) || isSideFileOf(one, isKept))) return
  if (fileId) await removePictures(library, fileId, index)
  if (place !== document) return rm(file, { force: true }) // What lies beside it may belong to a document without the link.
  const folder = dirname(document)
  if (isDocumentFolder(folder, document) && !isKept(folder)) {
    await removeInside(library, folder)
    return
  }
  await rm(file, { force: true }) // Throws for a folder.
  if (folder === '.') await removeRootSideFiles(library, document, isKept)
  else if (!isKept(folder)) await removeOwnSideFiles(dirname(file), document)
}

/**
 * Removes the folder of a document, unless a document of the library or its trash lies in it. Throws when the library is
 * missing or one of its lists damaged.
 */
export async function removeUnlistedFolder(library: string, folder: string): Promise<void> {
  const isKept = await findKept(library, await readFileIndexIn(library))
  if (!isKept(folder)) await removeInside(library, folder)
}

type IsKept = (path: string) => boolean

/** Returns a function that tells for a file or folder whether it is, or holds, a document of the library or its trash. */
async function findKept(library: string, index: FileIndex): Promise<IsKept> {
  const places = [await listedPlaces(index), await trashedPlaces(library)]
  return (path) => places.some((known) => known.has(placeKey(path)))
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
  const mayExist = isPlainName && (await reallyLiesIn(library, join(library, 'note')))
  if (!mayExist || !(await pathExists(join(library, pictures)))) return
  const isListed = index.some((listed) => foldName(String(listed.fileId)) === foldName(fileId))
  if (!isListed) await removeInside(library, pictures)
}

/** If these side files stayed, the next document of that name would get them. */
async function removeRootSideFiles(library: string, document: string, isKept: IsKept) {
  for (const name of sideFileNames.map((ending) => `${document}.${ending}`)) {
    if (!isKept(name)) await rm(join(library, name), { force: true })
  }
}

/**
 * Returns whether a folder, given by its place in the library, may hold more than one translation: documents, notes or what
 * the library keeps for itself. No plugin may create or remove it.
 */
export async function isLibraryFolder(library: string, folder: string): Promise<boolean> {
  const key = placeKey(folder)
  if (documentFolders.includes(key) || /^(note|temporary-folder)(\/|$)/.test(key)) return true
  const isKept = await findKept(library, await readFileIndexIn(library))
  return isKeptByLibrary(key) || isKept(key)
}

/** Returns whether an import made this folder for this one document: `<class>/<id>/<id>.<ext>`, or a saved link. */
export function isDocumentFolder(folder: string, document: string): boolean {
  const [kind = '', id, ...deeper] = folder.split(sep)
  if (!id || deeper.length > 0) return false
  if (kind === 'link') return true
  const { name, ext } = parse(document)
  return [...documentFolders, ext, ext.slice(1)].includes(kind) && id === name
}

const placesOfTrash = new WeakMap<object, Promise<Set<string>>>()

/** Like `listedPlaces`, for the documents in the trash. */
async function trashedPlaces(library: string): Promise<Set<string>> {
  const trash = await readCachedJson<unknown[]>(join(library, 'trash.json'), NO_ENTRIES, 'id')
  const places = placesOfTrash.get(trash) ?? findPlaces(documentsInTrash(trash))
  placesOfTrash.set(trash, places)
  return places
}

const NO_ENTRIES: unknown[] = []

const placesOfIndex = new WeakMap<FileIndex, Promise<Set<string>>>()

/** The paths of all documents, and every folder in which at least one of them lies. */
function listedPlaces(index: FileIndex): Promise<Set<string>> {
  const places = placesOfIndex.get(index) ?? findPlaces(index)
  placesOfIndex.set(index, places)
  return places
}

async function findPlaces(documents: readonly { path?: unknown }[]): Promise<Set<string>> {
  const places = new Set<string>()
  for await (const { path } of inSlices(documents, 1000)) {
    if (typeof path !== 'string') continue
    for (let place = placeKey(path); place !== '.' && !places.has(place); place = dirname(place))
      places.add(place)
  }
  return places
}
