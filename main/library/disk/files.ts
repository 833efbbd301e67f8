// Finds the documents of a library, their classes and the index that lists them. Paths come from records that were
// synced, imported or sent by the window, so none of them may lead out of its library, not even through a link.
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path'
import { textOf } from '../../../base/values'
import type { Classify, DocumentPlace, LibraryFileRecord } from '../../../bridge/records'
import {
  entryOf,
  getWorkspaceLibraryPath,
  inside,
  isStrictlyInside,
  loadCachedJson,
  type Produce,
  pathExists,
  readCachedJson,
  readJson,
  reallyLiesIn,
  replaceFile,
} from '../../host'
import { isLibraryList } from '../lists/library-lists'
import { changeShared, saveShared } from '../lists/shared-files'
import { canBeDocument, isDocumentIn, requireDocumentIn } from './document-places'
import { readInLibrary, requireInLibrary, requireLibraryFolder, writtenInLibrary } from './library-presence'
import { flushNewDocuments } from './new-documents'
import { findOutsideFile, requireOutsideFile } from './outside-files'
import { listSchema, sideFileSchema } from './record-schemas'
import { noteListed } from './unlisted-documents'
import { usableRecords } from './usable-records'

export { ensureFolderIn } from './library-presence'

/** Returns the library folder of a workspace, or of the current one when the id is missing or not listed. */
export const getLibraryPath = getWorkspaceLibraryPath

export const mediaExtensions = [
  ...['.mp4', '.avi', '.mov', '.wmv', '.flv', '.mkv', '.webm'],
  ...['.mp3', '.wav', '.ogg', '.m4a', '.flac', '.aac'],
]

const extensions: Partial<Record<Classify, string[]>> = {
  media: mediaExtensions,
  md: ['.json', '.md', '.txt'],
  image: ['.jpg', '.jpeg', '.png', '.gif', '.bmp', '.webp', '.svg', '.ico'],
  pdf: ['.pdf'],
  document: ['.doc', '.docx'],
  spreadsheet: ['.xls', '.xlsx'],
  presentation: ['.ppt', '.pptx'],
  epub: ['.epub'],
}

const classOfExtension = new Map(
  Object.entries(extensions).flatMap(([name, all]) => all.map((one) => [one, name as Classify])),
)

/** The folders in the library's root below which imported documents lie. */
export const documentFolders: readonly string[] = [...Object.keys(extensions), 'unknown', 'link']

/** The extension comes with its dot, in lower case. */
export const classifyExtension = (extension: string): Classify => classOfExtension.get(extension) ?? 'unknown'

export interface WorkspaceFilePath {
  path: string
  /** The library folder. */
  dataDest: string
  /** The folder around `path`: for a record's path, the document folder. */
  dirPath: string
}

/** Throws for a path that is empty or leads out of the library. */
export async function resolveWorkspaceFilePath(
  relativePath: string,
  workspaceId?: string,
): Promise<WorkspaceFilePath> {
  const place = requirePlace(relativePath, workspaceId)
  await requireDocumentIn(place.dataDest, place.path)
  return place
}

/** Like `resolveWorkspaceFilePath`, but returns undefined instead of throwing. Readers treat this as a missing file. */
export async function findWorkspaceFilePath(
  relativePath: string,
  workspaceId?: string,
): Promise<WorkspaceFilePath | undefined> {
  const place = placeOf(relativePath, workspaceId)
  return place && (await isDocumentIn(place.dataDest, place.path)) ? place : undefined
}

/**
 * A file of the library to write or remove. This has to be queued before anything is awaited, so that it happens in the
 * order in which the window asks for it. Therefore the place is checked only when its turn has come.
 */
export interface WriteTarget {
  library: string
  file: string
  /** Throws when a link leads out of the library. */
  requireInside(): Promise<void>
}

/** Throws for a path that is empty or leads out of the library without a link. */
export function documentToWrite(recordPath: string, workspaceId?: string): WriteTarget {
  const { path: file, dataDest: library } = requirePlace(recordPath, workspaceId)
  return { library, file, requireInside: () => requireDocumentIn(library, file) }
}

/** Like `documentToWrite`, for a file that `sideFile` returns. */
export function sideFileToWrite(recordPath: string, name: string, workspaceId?: string): WriteTarget {
  const document = documentToWrite(recordPath, workspaceId)
  const { library } = document
  const file = sideFileIn(library, document.file, name)
  const requireInside = async () => {
    await Promise.all([document.requireInside(), requireInLibrary(library, file)])
  }
  return { library, file, requireInside }
}

export const replaceInLibrary = ({ file, requireInside }: WriteTarget, produce: Produce): Promise<void> =>
  replaceFile(file, async () => {
    await requireInside()
    return produce()
  })

function requirePlace(relativePath: string, workspaceId?: string): WorkspaceFilePath {
  const place = placeOf(relativePath, workspaceId)
  if (!place) throw new Error(`"${relativePath}" is no path inside the library`)
  return place
}

export function placeOf(relativePath: string, workspaceId?: string): WorkspaceFilePath | undefined {
  const dataDest = getLibraryPath(workspaceId)
  const path = typeof relativePath === 'string' ? inside(dataDest, relativePath) : undefined
  return path && canBeDocument(relative(dataDest, path))
    ? { path, dataDest, dirPath: dirname(path) }
    : undefined
}

/**
 * Returns the absolute path of a file or folder of the library, or else of one outside that the user has chosen. Returns ""
 * for any other.
 */
export async function resolveInputPath(text: string, workspaceId?: string): Promise<string> {
  const path = text.trim()
  const library = getLibraryPath(workspaceId)
  // Some records of older versions have absolute paths.
  const recordPath = isStrictlyInside(library, path) ? relative(library, path) : path
  const inLibrary = path && (await findWorkspaceFilePath(recordPath, workspaceId))?.path
  if (inLibrary && (await pathExists(inLibrary))) return inLibrary
  return (await findOutsideFile(path)) ?? ''
}

/** Returns the absolute path of a document's file. Without a workspace, it lies outside of every library. */
export const requireDocumentFile = async ({ path, workspaceId }: DocumentPlace): Promise<string> =>
  textOf(workspaceId) ? (await resolveWorkspaceFilePath(path, workspaceId)).path : requireOutsideFile(path)

/** Returns the path. Only the few requests that may name places outside every library use this check. */
export function requireAbsolute(path: string): string {
  if (typeof path !== 'string' || !isAbsolute(path)) throw new Error(`"${path}" is no absolute path`)
  return path
}

/** The record's form of an absolute path: relative to the library, with a leading separator. */
export const toLibraryRelative = (library: string, path: string) => sep + relative(library, path)

const INDEX = 'file.json'
const ID_FIELD = 'fileId'

const indexPath = (library: string) => join(library, INDEX)

export type FileIndex = readonly LibraryFileRecord[]

/** The list is shared with other readers, so it must not be changed. Throws when the library is missing. */
export const readLibraryFileIndex = async (workspaceId?: string): Promise<FileIndex> =>
  readFileIndexIn(getLibraryPath(workspaceId))

/** Like `readLibraryFileIndex`, for a library that is given by its folder. */
export async function readFileIndexIn(library: string): Promise<FileIndex> {
  const path = indexPath(library)
  await requireInLibrary(library, path) // A library that is just being added is in no list yet.
  return usableIndex(path, await readInLibrary(library, () => readCachedJson<unknown>(path, null, ID_FIELD)))
}

export async function writeLibraryFileIndex(records: FileIndex, library = getLibraryPath()): Promise<void> {
  const prepare = () => flushNewDocuments(library)
  await writtenInLibrary(library, saveShared({ library, path: INDEX }, records, { prepare }))
  noteListed(library, records)
}

/** Reads, changes and writes in one step. `change` must return a new list and leave the given one as it is. */
export async function updateLibraryFileIndex(
  library: string,
  change: (records: FileIndex) => FileIndex,
): Promise<FileIndex> {
  const path = indexPath(library)
  const load = () => loadCachedJson<FileIndex>(path, [], ID_FIELD)
  const records = await changeShared({ library, path: INDEX }, load, async (stored) => {
    await requireLibraryFolder(library)
    await flushNewDocuments(library)
    return change(await usableIndex(path, stored))
  })
  noteListed(library, records)
  return records
}

const usableIndexes = new WeakMap<unknown[], Promise<FileIndex>>()

/** The file's content is cached, and so is its check, which would report damaged records once for each reader. */
async function usableIndex(path: string, stored: unknown): Promise<FileIndex> {
  const check = () => usableRecords<LibraryFileRecord>(path, stored, listSchema('file.json'))
  if (!Array.isArray(stored)) return check()
  const index = usableIndexes.get(stored) ?? check()
  usableIndexes.set(stored, index)
  index.catch(() => usableIndexes.delete(stored))
  return index
}

/** The usable records of a list in a library's root. Throws when the library is missing. */
export async function readLibraryList<T>(library: string, name: string): Promise<T[]> {
  const path = join(library, name)
  const stored = await readInLibrary(library, () => readJson<unknown>(path, null))
  return usableRecords<T>(path, stored, listSchema(name))
}

/**
 * The file beside a document that holds its annotations, chats and the like. Documents in the library's root share
 * their folder with each other and with the library's own lists, so their side files begin with the document's name.
 */
export async function sideFile(recordPath: string, name: string, workspaceId?: string): Promise<string> {
  const { file, requireInside } = sideFileToWrite(recordPath, name, workspaceId)
  await requireInside()
  return file
}

/** Like `sideFile`, for a document that is given by its absolute path. */
export function sideFileIn(library: string, document: string, name: string): string {
  const folder = dirname(document)
  const plain = entryOf(folder, name)
  return folder === library ? entryOf(folder, `${basename(document)}.${name}`) : plain
}

/** The side files of a recording that belong to the cues of its transcript, without their extension. */
export const CUE_PARTS: readonly string[] = [
  ...['transcriptInfo.raw', 'transcriptInfo.original'],
  ...['translates', 'translates.original', 'mediaSubtitleArticleTranslates'],
]

/** The parsed side file, or null when there is none. Throws when the library is missing. */
export async function readSideFile<T>(
  recordPath: string,
  name: string,
  workspaceId?: string,
): Promise<T | null> {
  const place = placeOf(recordPath, workspaceId)
  if (!place) return null
  const own = sideFileIn(place.dataDest, place.path, name)
  if (!(await isDocumentIn(place.dataDest, place.path))) return null
  await requireInLibrary(place.dataDest, own)
  // Older versions kept the side files of documents in the root here.
  const shared = join(place.dirPath, name)
  const content = await readInLibrary(place.dataDest, async () => {
    const stored = await readJson<T | null>(own, null)
    const mayBeShared = stored === null && own !== shared && !isLibraryList(name)
    return mayBeShared && (await reallyLiesIn(place.dataDest, shared))
      ? readJson<T | null>(shared, null)
      : stored
  })
  const schema = sideFileSchema(recordPath, name)
  return schema && content !== null ? ((await usableRecords(own, content, schema)) as T) : content
}
