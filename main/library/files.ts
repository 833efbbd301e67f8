// Where the documents of a library lie, which class they belong to, and the index that lists them. Paths come from
// records that were synced, imported or sent by a page: none of them leads out of its library.
import { existsSync } from 'node:fs'
import { access, rm } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join, relative, sep } from 'node:path'
import type { Classify, DocumentPlace, LibraryFileRecord } from '../../bridge/records'
import { getWorkspaceLibraryPath, inside, pathExists, readJson, updateJson } from '../host'

/** The library folder of a workspace; of the current one without an id, or for an id that is not listed. */
export const getLibraryPath = getWorkspaceLibraryPath

export const mediaExtensions = [
  ...['.mp4', '.avi', '.mov', '.wmv', '.flv', '.mkv', '.webm'],
  ...['.mp3', '.wav', '.ogg', '.m4a', '.flac', '.aac'],
]

const classes: Partial<Record<Classify, string[]>> = {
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
  Object.entries(classes).flatMap(([name, extensions]) => extensions.map((one) => [one, name as Classify])),
)

/** The extension comes with its dot, in lower case. */
export const classifyExtension = (extension: string): Classify => classOfExtension.get(extension) ?? 'unknown'

export interface WorkspaceFilePath {
  path: string
  /** The library folder. */
  dataDest: string
  /** The folder around `path`: for a record's path, the document folder. */
  dirPath: string
}

/** Fails for a path that is empty or leads out of the library. */
export function resolveWorkspaceFilePath(relativePath: string, workspaceId?: string): WorkspaceFilePath {
  const dataDest = getLibraryPath(workspaceId)
  const path = typeof relativePath === 'string' ? inside(dataDest, relativePath) : undefined
  if (!path) throw new Error(`"${relativePath}" is no path inside the library`)
  return { path, dataDest, dirPath: dirname(path) }
}

/** For readers: where the path leads, or undefined when nothing of this library is there. */
export async function findLibraryFile(relativePath: string, workspaceId?: string) {
  const path = typeof relativePath === 'string' && inside(getLibraryPath(workspaceId), relativePath)
  return path && (await pathExists(path)) ? path : undefined
}

/** An absolute path that exists stays as it is, any other is looked for in the library. Empty: there is none. */
export function resolveInputPath(text: string, workspaceId?: string): string {
  const path = text.trim()
  if (!path || (isAbsolute(path) && existsSync(path))) return path
  return inside(getLibraryPath(workspaceId), path) ?? ''
}

/** The record's form of an absolute path: relative to the library, with a leading separator. */
export const toLibraryRelative = (library: string, path: string) => sep + relative(library, path)

const indexPath = (library: string) => join(library, 'file.json')

/** Shared with other readers: never change it. */
export const readLibraryFileIndex = (workspaceId?: string): Promise<readonly LibraryFileRecord[]> =>
  readJson(indexPath(getLibraryPath(workspaceId)), [])

/** Reads, changes and writes in one step. The change answers a new list and leaves the one it is given alone. */
export const updateLibraryFileIndex = (
  library: string,
  change: (records: readonly LibraryFileRecord[]) => readonly LibraryFileRecord[],
): Promise<readonly LibraryFileRecord[]> => updateJson(indexPath(library), [], change)

/**
 * The file beside a document that holds its annotations, chats and the like. Documents in the library's root share
 * their folder with each other and with the library's own lists, so their side files begin with the document's name.
 */
export function sideFile(recordPath: string, name: string, workspaceId?: string): string {
  const { path, dataDest, dirPath } = resolveWorkspaceFilePath(recordPath, workspaceId)
  const file = inside(dirPath, dirPath === dataDest ? `${basename(path)}.${name}` : name)
  if (!file) throw new Error(`"${name}" is no name for a file beside a document`)
  return file
}

/** Deletes the files of a document that left its index; one that is still listed there is kept. */
export async function removeDocument(record: DocumentPlace): Promise<void> {
  const { path, dataDest, dirPath } = resolveWorkspaceFilePath(record.path, record.workspaceId)
  await access(dataDest) // on an unplugged drive nothing was deleted
  const listed = listedPlaces(await readLibraryFileIndex(record.workspaceId))
  if (listed.has(placeKey(relative(dataDest, path)))) return
  const folder = relative(dataDest, dirPath)
  if (isDocumentFolder(folder, path) && !listed.has(placeKey(folder))) {
    await rm(dirPath, { recursive: true, force: true, maxRetries: 3 })
    return
  }
  await rm(path, { force: true, recursive: true })
}

/** Whether an import made this folder for this one document: `<class>/<id>/<id>.<ext>`, or a saved link. */
function isDocumentFolder(folder: string, path: string): boolean {
  const [kind, id, ...deeper] = folder.split(sep)
  if (!kind || !id || deeper.length > 0) return false
  if (kind === 'link') return true
  const extension = extname(path)
  const isKind =
    Object.hasOwn(classes, kind) || kind === 'unknown' || kind === extension || `.${kind}` === extension
  return isKind && id === basename(path, extension)
}

const placesOfIndex = new WeakMap<readonly LibraryFileRecord[], Set<string>>()

/** The paths of all documents, and of the folders `<class>/<id>` in which at least one of them lies. */
function listedPlaces(index: readonly LibraryFileRecord[]): Set<string> {
  const known = placesOfIndex.get(index)
  if (known) return known
  const places = new Set<string>()
  for (const { path } of index) {
    if (typeof path !== 'string') continue
    const key = placeKey(path)
    places.add(key)
    const folder = /^[^/]+\/[^/]+(?=\/)/.exec(key)
    if (folder) places.add(folder[0])
  }
  placesOfIndex.set(index, places)
  return places
}

/** One spelling for all that name the same file, also where the disk ignores letter case. */
const placeKey = (path: string) => join('/', path).replaceAll('\\', '/').slice(1).toLowerCase()
