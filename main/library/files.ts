// Where the documents of a library lie, which class they belong to, and the index that lists them. Paths come from
// records that were synced, imported or sent by a page: none of them leads out of its library.
import { existsSync } from 'node:fs'
import { access, readdir, rm } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, parse, relative, sep } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Classify, DocumentPlace, LibraryFileRecord } from '../../bridge/records'
import {
  ensureFolder,
  entryOf,
  getWorkspaceLibraryPath,
  inside,
  readJson,
  readKeptJson,
  removeInside,
  updateKeptJson,
} from '../host'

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
  const place = findWorkspaceFilePath(relativePath, workspaceId)
  if (!place) throw new Error(`"${relativePath}" is no path inside the library`)
  return place
}

/** For readers, to whom such a path names a file that is missing. */
export function findWorkspaceFilePath(
  relativePath: string,
  workspaceId?: string,
): WorkspaceFilePath | undefined {
  const dataDest = getLibraryPath(workspaceId)
  const path = typeof relativePath === 'string' ? inside(dataDest, relativePath) : undefined
  return path ? { path, dataDest, dirPath: dirname(path) } : undefined
}

/** An absolute path that exists stays as it is, any other is looked for in the library. Empty: there is none. */
export function resolveInputPath(text: string, workspaceId?: string): string {
  const path = text.trim()
  if (!path || (isAbsolute(path) && existsSync(path))) return path
  return findWorkspaceFilePath(path, workspaceId)?.path ?? ''
}

/** For the few requests that name places outside every library. */
export function requireAbsolute(path: string): string {
  if (typeof path !== 'string' || !isAbsolute(path)) throw new Error(`"${path}" is no absolute path`)
  return path
}

/** The record's form of an absolute path: relative to the library, with a leading separator. */
export const toLibraryRelative = (library: string, path: string) => sep + relative(library, path)

/** Makes a folder with those around it, but never the library: that may lie on a drive that is unplugged. */
export async function ensureFolderIn(library: string, folder: string): Promise<void> {
  await access(library)
  await ensureFolder(folder)
}

/** The lists in a library's root, each with the field that tells its records apart; none where they are no records. */
export const libraryLists: Readonly<Record<string, string | undefined>> = {
  'file.json': 'fileId',
  'folder.json': 'folderId',
  'noteData.json': 'noteId',
  'arxivData.json': 'arxivId',
  'tags.json': 'uuid',
  'trash.json': 'id',
  'conversations.json': 'chatId',
  'chatList.json': 'chatId',
  'translate-tasks.json': 'taskId',
  'tts-tasks.json': 'taskId',
  'mindMapData.json': undefined,
  'summaryData.json': undefined,
  'batchTasks.json': undefined,
  'questions.json': undefined,
}

const isLibraryList = (name: string) => Object.hasOwn(libraryLists, name)

const indexPath = (library: string) => join(library, 'file.json')

type Index = readonly LibraryFileRecord[]

/** Shared with other readers: never change it. */
export const readLibraryFileIndex = (workspaceId?: string): Promise<Index> =>
  readKeptJson<Index>(indexPath(getLibraryPath(workspaceId)), [])

/** Reads, changes and writes in one step. The change answers a new list and leaves the one it is given alone. */
export const updateLibraryFileIndex = (library: string, change: (records: Index) => Index): Promise<Index> =>
  updateKeptJson<Index>(indexPath(library), [], change)

/**
 * The file beside a document that holds its annotations, chats and the like. Documents in the library's root share
 * their folder with each other and with the library's own lists, so their side files begin with the document's name.
 */
export function sideFile(recordPath: string, name: string, workspaceId?: string): string {
  const { path, dataDest, dirPath } = resolveWorkspaceFilePath(recordPath, workspaceId)
  const plain = entryOf(dirPath, name)
  return dirPath === dataDest ? entryOf(dirPath, `${basename(path)}.${name}`) : plain
}

/** The parsed side file, or null when there is none. */
export async function readSideFile<T>(
  recordPath: string,
  name: string,
  workspaceId?: string,
): Promise<T | null> {
  const place = findWorkspaceFilePath(recordPath, workspaceId)
  if (!place) return null
  const own = sideFile(recordPath, name, workspaceId)
  const shared = join(place.dirPath, name) // where older versions kept it for documents in the root
  const content = await readJson<T | null>(own, null)
  return content === null && own !== shared && !isLibraryList(name)
    ? readJson<T | null>(shared, null)
    : content
}

/** Deletes the files of a document that has left its index; one that is still listed there is kept. */
export async function removeDocument(record: DocumentPlace): Promise<void> {
  const { path, dataDest, dirPath } = resolveWorkspaceFilePath(record.path, record.workspaceId)
  const document = relative(dataDest, path)
  if (isLibraryList(document)) throw new Error(`"${record.path}" is no document`)
  await access(dataDest) // on an unplugged drive nothing would be deleted
  const listed = await listedPlaces(await readLibraryFileIndex(record.workspaceId))
  if (listed.has(placeKey(document))) return
  const folder = relative(dataDest, dirPath)
  if (isDocumentFolder(folder, document) && !listed.has(placeKey(folder))) {
    await removeInside(dataDest, folder)
    return
  }
  await rm(path, { force: true }) // fails for a folder
  if (dirPath === dataDest) await removeRootSideFiles(path, listed)
}

/** Otherwise the next document of that name would inherit them. */
async function removeRootSideFiles(path: string, listed: Set<string>) {
  const library = dirname(path)
  const isSideFile = (name: string) => name.startsWith(`${basename(path)}.`) && name.endsWith('.json')
  for (const name of await readdir(library)) {
    if (isSideFile(name) && !listed.has(placeKey(name))) await rm(join(library, name), { force: true })
  }
}

/** Folders of the library's root that are not a plugin's to make or to remove. */
export async function isLibraryFolder(name: string, workspaceId?: string): Promise<boolean> {
  if ([...documentKinds, 'note', 'wiki-data', 'temporary-folder'].includes(name)) return true
  const listed = await listedPlaces(await readLibraryFileIndex(workspaceId))
  return listed.has(placeKey(name))
}

const documentKinds = [...Object.keys(classes), 'unknown', 'link']

/** Whether an import made this folder for this one document: `<class>/<id>/<id>.<ext>`, or a saved link. */
function isDocumentFolder(folder: string, document: string): boolean {
  const [kind = '', id, ...deeper] = folder.split(sep)
  if (!id || deeper.length > 0) return false
  if (kind === 'link') return true
  const { name, ext } = parse(document)
  return [...documentKinds, ext, ext.slice(1)].includes(kind) && id === name
}

const placesOfIndex = new WeakMap<Index, Promise<Set<string>>>()

/** The paths of all documents, and every folder in which at least one of them lies. */
function listedPlaces(index: Index): Promise<Set<string>> {
  const places = placesOfIndex.get(index) ?? findPlaces(index)
  placesOfIndex.set(index, places)
  return places
}

const PATHS_AT_ONCE = 1000 // a few milliseconds of work

async function findPlaces(index: Index): Promise<Set<string>> {
  const places = new Set<string>()
  for (const [i, { path }] of index.entries()) {
    if (i % PATHS_AT_ONCE === PATHS_AT_ONCE - 1) await nextTurn()
    if (typeof path !== 'string') continue
    for (let place = placeKey(path); place !== '.' && !places.has(place); place = dirname(place))
      places.add(place)
  }
  return places
}

/** One spelling for all that name the same file, also where the disk ignores letter case. */
const placeKey = (path: string) => join('/', path).replaceAll('\\', '/').slice(1).toLowerCase()
