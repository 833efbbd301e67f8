// Annotations, translations and other data about a document lie in small files beside it.
import { stat } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import { isRecord } from '../../../base/values'
import type { DataPart, DocumentPlace, OpenRecord, PanelState } from '../../../bridge/records'
import {
  type AppFolder,
  appLogger,
  ensureFolder,
  entryOf,
  getAppPaths,
  type Handlers,
  jsonSlices,
  loadJson,
  pathExists,
  readJson,
  removeFile,
  removeInside,
  replaceFile,
  requireName,
} from '../../host'
import {
  ensureFolderIn,
  findWorkspaceFilePath,
  getLibraryPath,
  readSideFile,
  replaceInLibrary,
  requireAbsolute,
  resolveWorkspaceFilePath,
  sideFile,
  sideFileToWrite,
  type WriteTarget,
} from '../disk/files'
import { copyFileWithProgress } from '../disk/host-files'
import { readInLibrary, requireLibraryFolder, writtenInLibrary } from '../disk/library-presence'
import { isLibraryFolder } from '../disk/remove-document'
import { isLibraryList } from '../lists/library-lists'
import { changeShared, readShared, removeShared, saveShared } from '../lists/shared-files'
import { currentLibrary } from '../workspaces/workspace-list'

const TRANSLATES = 'translates.json'
const HISTORY = 'translate-history.json'
const PANEL = 'translate-panel.json'
const PDF_PANEL = 'pdf-translate-panel.json'

/**
 * Annotations, translations and translated words go through `writeShared`, which merges them with
 * the changes of others. OCR contents go through `write` and panels through `savePanel`; both
 * replace the whole file. Missing lists are returned as empty lists, while missing OCR contents
 * and panels are returned as null.
 */
export const sideFileRequests = {
  'file.saveFileData': saveParts,
  'file.readFileData': readParts,

  'file.updateAnnotations': (list, path, workspaceId, base) =>
    writeShared(path, 'annotations.json', list, workspaceId, base),
  'file.getAnnotations': async (path, workspaceId) =>
    (await readSideFile<OpenRecord[]>(path, 'annotations.json', workspaceId)) ?? [],

  'file.updateTranslateData': (data, { path, workspaceId }) =>
    writeShared(path, TRANSLATES, data, workspaceId),
  'file.addTranslates': addTranslates,

  'file.saveTranslateWords': (list, path, workspaceId) => writeShared(path, HISTORY, list, workspaceId),
  'file.getTranslateWords': async (path, workspaceId) =>
    ((await readDocumentPart(path, HISTORY, workspaceId, true)) as OpenRecord[] | null) ?? [],

  'file.updateOcrContents': (contents, { path, workspaceId }) =>
    write(path, 'ocrContents.json', contents, workspaceId),
  'file.getOcrContents': ({ path, workspaceId }) => readSideFile(path, 'ocrContents.json', workspaceId),

  'file.getTranslatePanelState': (path, workspaceId) => readPanel(path, PANEL, workspaceId),
  'file.saveTranslatePanelState': (path, workspaceId, state) => savePanel(path, PANEL, state, workspaceId),
  'file.getPdfTranslatePanelState': (path, workspaceId) => readPanel(path, PDF_PANEL, workspaceId),
  'file.savePdfTranslatePanelState': (path, workspaceId, state) =>
    savePanel(path, PDF_PANEL, state, workspaceId),

  'file.saveExtFile': async (path, { fileName, ext, data }, isAbsolutePath) => {
    // Checked before anything is written. The text is stored as it is, not as JSON, and with an
    // absolute path the file name and extension are ignored.
    if (typeof data !== 'string') throw new TypeError('Only text can be saved in this way')
    if (isAbsolutePath) await replaceFile(requireAbsolute(path), data)
    else await replaceInLibrary(sideFileToWrite(path, partName(fileName, ext)), () => data)
  },
  'file.copyExtFileFromPath': copyBeside,
  'file.copyFile': copyIntoSubFolder,
  'file.deletePluginTranslate': removeTranslation,
} satisfies Handlers

/**
 * Replaces the whole file with compact JSON, without regard to what was stored before.
 */
async function write(path: string, name: string, content: unknown, workspaceId?: string): Promise<void> {
  const target = sideFileToWrite(path, name, workspaceId)
  await writtenInLibrary(
    target.library,
    replaceInLibrary(target, () => jsonSlices(content, 0)),
  )
}

/** Merges the content with what others have stored since the window read the file. */
async function writeShared(
  path: string,
  name: string,
  content: unknown,
  workspaceId?: string,
  base?: unknown,
) {
  const { library, file, requireInside } = sideFileToWrite(path, name, workspaceId)
  // Shared files are identified by their path relative to the library. Readers and writers must
  // build it in the same way to mean the same file.
  const shared = { library, path: relative(library, file) }
  await writtenInLibrary(library, saveShared(shared, content, { base, prepare: requireInside }))
}

/** Reads, adds and writes in one step. Throws, and writes nothing, when the stored translations are damaged. */
async function addTranslates(pairs: Pair[], { path, workspaceId }: DocumentPlace): Promise<void> {
  const { library, file, requireInside } = sideFileToWrite(path, TRANSLATES, workspaceId)
  // Older versions kept the translations of documents in the library's root here.
  const old = join(dirname(file), TRANSLATES)
  // Gives null when nothing is stored yet, which makes `add` look for the older file.
  const load = () => loadJson<unknown>(file, null)
  const add = async (own: unknown) => {
    // For a document in a folder of its own both paths are the same, so there is nothing more to
    // read. In the root the names differ, as with `content.json.translates.json` and
    // `translates.json`. The older file is read only while the document has no translations of its
    // own, and it is left unchanged.
    const stored = own ?? (old === file ? null : await readJson(old, null))
    // A Map keeps a key at its first place but with its last value: [a,1], [b,2] and then [a,3]
    // give [a,3], [b,2].
    return [...new Map([...pairsOf(stored), ...pairs])]
  }
  const shared = { library, path: relative(library, file) }
  await writtenInLibrary(library, changeShared(shared, load, add, requireInside))
}

/**
 * A list of pairs keeps the order in which translations were added; an object would move keys that
 * look like integers to the front.
 */
type Pair = [key: string, entry: unknown]

/**
 * Null gives an empty list. Anything else must be an object or a list of lists, so `[1]` and `7`
 * throw. Since this happens before the result is handed back for writing, the stored file stays as
 * it was.
 */
function pairsOf(stored: unknown): Pair[] {
  if (isRecord(stored)) return Object.entries(stored) // Older versions wrote an object.
  const pairs = stored ?? []
  if (!Array.isArray(pairs) || !pairs.every(Array.isArray))
    throw new TypeError('The translations are damaged')
  return pairs as Pair[]
}

/**
 * A single part is written as indented JSON, even when it is a text. In a list of parts, texts are written as they are
 * and the rest as compact JSON.
 */
async function saveParts(target: string, parts: DataPart | DataPart[], workspaceId?: string): Promise<void> {
  // Decides the format of the whole call: a list with one part is still a list and is written
  // compactly.
  const isList = Array.isArray(parts)
  const library = getLibraryPath(workspaceId)
  const files = (isList ? parts : [parts]).map(({ fileName, ext, contents, base }) => ({
    part: partToWrite(target, partName(fileName, ext), workspaceId),
    contents,
    base,
  }))
  // All writes are queued before any is awaited, so that a later save of the same name can't be overtaken.
  const writes = files.map(({ part, contents, base }) => {
    // There must be no await in this callback, or the order in which the writes are queued would
    // no longer be that of the parts.
    const { file, requireInside: prepare } = part
    const shared = { library, path: relative(library, file) }
    const isShared = isSharedPart(shared.path)
    // Falsy contents mean removal, including 0 and false. An empty list or object is truthy and is
    // stored.
    if (!contents) return isShared ? removeShared(shared, prepare) : removeFile(file, prepare)
    const isText = typeof contents === 'string'
    const indent = isList ? 0 : 2
    // Texts can't be merged like records, so they replace the file even if its name is that of a
    // shared part.
    if (isShared && !isText) return saveShared(shared, contents, { indent, base, prepare })
    // The text a followed by a line break is written bare from a list, but as a quoted JSON string
    // when it is a single part.
    return replaceInLibrary(part, () => (isList && isText ? contents : jsonSlices(contents, indent)))
  })
  await writtenInLibrary(library, Promise.all(writes))
  // Removing a missing file succeeds, but if the library itself is missing, the file would return with its drive.
  if (isDocument(target) && files.some(({ contents }) => !contents)) await requireLibraryFolder(library)
}

/**
 * The name must follow the start, a separator or a dot. So `content.json`, `pdf/a/content.json`
 * and `a.pdf.content.json` match, but `mycontent.json` and `transcriptInfo.raw.json` don't.
 */
const SHARED_PART =
  /(^|[\\/.])(content|annotations|translates|translate-history|transcriptInfo|mediaSubtitleArticleTranslates)\.json$/

/**
 * Returns whether other hosts may change this file too. That is so for the lists of the library, and for what users write
 * or translate in a document.
 */
const isSharedPart = (path: string) => isLibraryList(path) || SHARED_PART.test(path)

/**
 * Returns an object with the requested names as keys, without their extension. Only JSON parts can
 * be read here, because no extension is passed on to `partName`.
 */
async function readParts(
  target: string,
  names: string | string[],
  workspaceId?: string,
  isForEditing = false,
): Promise<Record<string, unknown>> {
  const library = await currentLibrary()
  const parts: Record<string, unknown> = {}
  for (const name of [names].flat()) {
    const file = partName(name)
    parts[name] = isDocument(target)
      ? await readDocumentPart(target, file, workspaceId, isForEditing)
      : await readRootPart(folderOf(target, library), file, library)
  }
  return parts
}

/** Only the reader who sends the part back changed may alter what the host takes for the version in the window. */
async function readDocumentPart(
  document: string,
  file: string,
  workspaceId: string | undefined,
  isForEditing: boolean,
): Promise<unknown> {
  const read = () => readSideFile(document, file, workspaceId)
  // Falls back to a plain read unless the part will be edited, can be changed by others and
  // belongs to a document that is found. The plain read leaves the version known for the window as
  // it is.
  if (!isForEditing || !isSharedPart(file) || !(await findWorkspaceFilePath(document, workspaceId)))
    return read()
  const { library, file: path } = sideFileToWrite(document, file, workspaceId)
  // The path equals the one that `saveParts` and `writeShared` use, so a later save can be
  // compared with what was read here.
  return readShared({ library, path: relative(library, path) }, read)
}

function readRootPart(folder: string, file: string, library: string): Promise<unknown> {
  const read = () => readJson<unknown>(entryOf(folder, file), null)
  // The host's own folders are not shared, so their files are read directly. In the library's root
  // the file name is already the relative path.
  if (folder !== library) return read()
  return readShared({ library, path: file }, () => readInLibrary(library, read))
}

/**
 * A missing or empty extension becomes json, so `x` gives `x.json`. The name is checked first and
 * throws if it is not accepted.
 */
const partName = (name: string, extension?: string) => `${requireName(name)}.${extension || 'json'}`

/**
 * Gives lists and host folders the same shape as side files, so that `saveParts` can treat them
 * alike. Their `requireInside` does nothing.
 */
function partToWrite(target: string, name: string, workspaceId?: string): WriteTarget {
  if (isDocument(target)) return sideFileToWrite(target, name, workspaceId)
  const library = getLibraryPath(workspaceId)
  return { library, file: entryOf(folderOf(target, library), name), requireInside: async () => {} }
}

/** Other targets name one of the host's folders, or a list in the library's root. */
const isDocument = (target: string) => /[\\/]/.test(target)

function folderOf(target: string, library: string): string {
  const folders = getAppPaths()
  // `Object.hasOwn` keeps inherited names such as `constructor` from counting as folders. Names
  // that are not known, and `basePath`, lead to the library's root.
  const isFolder = target !== 'basePath' && Object.hasOwn(folders, target)
  return isFolder ? folders[target as AppFolder].path : library
}

/** The file of a panel without a glossary is removed. */
async function savePanel(path: string, name: string, state: PanelState, workspaceId?: string): Promise<void> {
  const target = sideFileToWrite(path, name, workspaceId)
  const glossaryDraft = String(state.glossaryDraft ?? '').trim()
  if (!glossaryDraft) return removeFile(target.file, target.requireInside)
  // The defaults replace only undefined, so `enabled: false` is kept. Other fields of the state
  // are not stored.
  const { enabled = true, updatedAt = Date.now() } = state
  await replaceInLibrary(target, async () => {
    // Creates the document's folder if needed, before the text is handed over for writing.
    await ensureFolderIn(target.library, dirname(target.file))
    return JSON.stringify({ glossaryDraft, enabled, updatedAt }, null, 2)
  })
}

async function readPanel(path: string, name: string, workspaceId?: string): Promise<PanelState | null> {
  try {
    return await readSideFile<PanelState>(path, name, workspaceId)
  } catch (error) {
    // Only content that can't be parsed counts as no panel. Other errors are passed on, so that a
    // failed read is not mistaken for a missing panel.
    if (!(error instanceof SyntaxError)) throw error
    appLogger.warn(`The ${name} of a document is damaged:`, { path, error })
    return null
  }
}

/**
 * Names a file of the host and the part it becomes. The name and extension matter only when the
 * target is a document.
 */
interface OutsideFile {
  sourcePath: string
  fileName: string
  ext: string
}

async function copyBeside(path: string, { sourcePath, fileName, ext }: OutsideFile, isAbsolutePath = false) {
  if (!sourcePath || !(await pathExists(sourcePath))) throw new Error('Source file not found')
  const target = isAbsolutePath ? requireAbsolute(path) : await sideFile(path, partName(fileName, ext))
  // An absolute target may lie outside the library, so its folder is created without tying it to
  // the library. An existing target file is overwritten in both cases.
  if (isAbsolutePath) await ensureFolder(dirname(target))
  else await ensureFolderIn(getLibraryPath(), dirname(target))
  await copyFileWithProgress(sourcePath, target, { overwrite: true })
}

/**
 * Copies one file after the other under its own name. Sources with the same base name end up as
 * one file, the last of them.
 */
async function copyIntoSubFolder(sources: string[], { path, workspaceId }: DocumentPlace, name: string) {
  const { dataDest, dirPath } = await resolveWorkspaceFilePath(path, workspaceId)
  const folder = entryOf(dirPath, name)
  try {
    await ensureFolderIn(dataDest, folder)
    for (const source of sources) {
      // A missing source is skipped silently. Any other failure ends the loop, and the files
      // copied until then stay.
      if (!(await pathExists(source))) continue
      await copyFileWithProgress(source, entryOf(folder, basename(source)), { overwrite: true })
    }
  } catch (error) {
    appLogger.error('拷贝失败:', error)
    throw error
  }
}

async function removeTranslation({ path, workspaceId }: DocumentPlace, translateId: string): Promise<void> {
  const { dataDest, dirPath } = await resolveWorkspaceFilePath(path, workspaceId)
  const folder = entryOf(dirPath, translateId)
  // A repeated request finds nothing and succeeds.
  if (!(await pathExists(folder))) return
  const place = relative(dataDest, folder)
  // For a document in the root, `dirPath` is the library itself, where an id such as `pdf` would
  // name one of its own folders. Single files, such as the document, are refused as well.
  if ((await isLibraryFolder(dataDest, place)) || !(await stat(folder)).isDirectory())
    throw new Error(`"${translateId}" is no translation`)
  await removeInside(dataDest, place)
}
