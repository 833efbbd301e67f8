// Decides where a plugin call reads and writes. Nothing is created on disk before every path has passed the rule.
import { lstat, mkdir, readdir, rmdir } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, parse, resolve } from 'node:path'
import { escapeRegExp } from 'es-toolkit'
import { textOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'
import { getAppPaths, ifMissing, pathExists, reallyLiesIn } from '../../../host'
import { requireLibraryFolder, sanitizeFileName } from '../../../library'
import { isFileOf, loadWorkspaceDocs } from '../documents/doc-ref'
import { ensureUniqueFilePath } from '../generated/file-names'
import {
  isFileIn,
  isFolderInUse,
  isReservedPath,
  PathEscapeError,
  readablePath,
  resolvePayloadPaths,
  ruleOf,
  statOf,
  writablePath,
} from '../paths'
import type { ToolContext } from '../tool'

/** Default paths that running calls have reserved. Their files may not exist yet. */
const claimedPaths = new Set<string>()

export class CallFiles {
  readonly #claimed: string[] = []
  readonly #foldersToMake: string[] = []
  /** Folders whose names this call has chosen. They are removed if they stay empty. */
  readonly #newFolders: string[] = []

  constructor(private readonly context: ToolContext) {}

  /**
   * Returns the payload with absolute paths. A plugin chooses the names in a folder that it is given, so the library's
   * root or a document's folder is replaced by a new folder inside it. Beside documents and outside the library the plugin
   * gets only free places.
   */
  checked(payload: OpenRecord): Promise<OpenRecord> {
    return resolvePayloadPaths(payload, async (value, access) => {
      const path = await ruleOf(this.context)(value, access)
      if (access === 'read') return path
      const isInLibrary = await reallyLiesIn(this.context.workspacePath, path)
      if ((await statOf(path))?.isDirectory()) {
        const isFree = isInLibrary
          ? !(await isFolderInUse(path, this.context))
          : !(await readdir(path)).length
        return isFree ? path : this.#newFolder(join(path, 'output'))
      }
      if (isInLibrary && !(await isFolderInUse(dirname(path), this.context))) return path
      // When the user has typed the path of a file, another name beside it is not allowed.
      return writablePath(await this.#claim(path, hasNamesake), this.context)
    })
  }

  /** Returns the path of an existing input, or undefined. */
  async findInput(value: string): Promise<string | undefined> {
    const path = await readablePath(value, this.context)
    return value.trim() && (await pathExists(path)) ? path : undefined
  }

  /** Returns undefined for a blank value. Throws when the path doesn't exist. */
  async optionalInput(key: string, value: string | undefined): Promise<string | undefined> {
    if (!value?.trim()) return undefined
    const path = await this.findInput(value)
    if (!path) throw new Error(`${key} not found: ${value}`)
    return path
  }

  /**
   * Returns the name that outputs are derived from. The file of a document is named by its id, so the name in the
   * library's list is preferred.
   */
  async nameOf(input: string): Promise<string> {
    const { workspacePath } = this.context
    const documents = await loadWorkspaceDocs(workspacePath)
    const listed = documents.find((document) => isFileOf(document, input, workspacePath))
    return sanitizeFileName(listed?.name ?? parse(input).name)
  }

  /** Returns the path from a checked payload, or else a free name in its folder or in the library's root. */
  async outputFile(checkedPath: unknown, defaultName: string): Promise<string> {
    const given = textOf(checkedPath)
    const folder = given ? await this.#folderOf(given) : this.context.workspacePath
    const path = folder ? await this.#claim(join(folder, basename(defaultName)), hasNamesake) : given
    this.#foldersToMake.push(dirname(path))
    return path
  }

  /** Returns a new folder for every conversion, because all of them write the same file names. */
  async parseFolder(given: unknown, checkedPayload: OpenRecord): Promise<string> {
    const folder = await writablePath(textOf(given), this.context)
    if (!(await pathExists(folder))) return this.#newFolder(folder)
    const name = await this.#nameOfParseInput(checkedPayload)
    return this.#newFolder(join(folder, `${name ?? 'document'}-parsed`))
  }

  /** Returns the name under which a conversion is listed. The file itself is always called "full". */
  async parsedFileName(checkedPayload: OpenRecord): Promise<string | undefined> {
    const name = await this.#nameOfParseInput(checkedPayload)
    return name && `${name}.md`
  }

  /** Returns a folder inside the temporary folder, unless an absolute path is given. */
  async downloadFolder(given: unknown, id: string): Promise<string> {
    const value = textOf(given)
    const folder = isAbsolute(value)
      ? await writablePath(value, this.context)
      : await this.#temporaryFolder(value, id)
    this.#foldersToMake.push(folder)
    return folder
  }

  /** Call this directly before the plugin, when all paths have been checked. */
  async makeFolders(): Promise<void> {
    this.context.signal.throwIfAborted()
    await requireLibraryFolder(this.context.workspacePath)
    for (const folder of this.#foldersToMake) await mkdir(folder, { recursive: true })
  }

  /** Allows later calls of the session to use those of the plugin's results that lie in the temporary folder. */
  async addTemporaryOutputs(...paths: (string | undefined)[]): Promise<void> {
    for (const path of paths) {
      if (path && (await isFileIn(getAppPaths().temp.path, path))) this.context.temporaryOutputs.add(path)
    }
  }

  async dispose(): Promise<void> {
    // `rmdir` fails when the folder contains results or was never created.
    for (const folder of this.#newFolders) await rmdir(folder).catch(() => {})
    for (const path of this.#claimed) claimedPaths.delete(path)
  }

  async #nameOfParseInput({ inputFiles, filePath }: OpenRecord): Promise<string | undefined> {
    const input = [inputFiles, filePath].flat().map(textOf).find(Boolean)
    return input && this.nameOf(input)
  }

  async #temporaryFolder(value: string, id: string): Promise<string> {
    const temp = getAppPaths().temp.path
    const folder = value ? resolve(temp, value) : join(temp, 'ytdlp', id)
    if (!(await reallyLiesIn(temp, folder))) throw new PathEscapeError(value || id)
    if (!value && !(await pathExists(folder))) this.context.temporaryOutputs.add(folder)
    return folder
  }

  /** Returns the folder that the model has named, or undefined when it has named a file. */
  async #folderOf(checkedPath: string): Promise<string | undefined> {
    if (this.#newFolders.includes(checkedPath)) return dirname(checkedPath)
    return (await statOf(checkedPath))?.isDirectory() ? checkedPath : undefined
  }

  async #newFolder(preferredPath: string): Promise<string> {
    const folder = await this.#claim(preferredPath)
    this.#foldersToMake.push(folder)
    this.#newFolders.push(folder)
    return folder
  }

  async #claim(preferredPath: string, isInUse = isEntry): Promise<string> {
    const path = await ensureUniqueFilePath(preferredPath, async (candidate) => {
      const isTaken = (await isInUse(candidate)) || (await isReservedPath(candidate, this.context))
      if (isTaken || claimedPaths.has(candidate)) return true
      // Reserves the name without a pause in between, because another call may be checking the same one.
      claimedPaths.add(candidate)
      return false
    })
    this.#claimed.push(path)
    return path
  }
}

const isEntry = (path: string): Promise<boolean> => lstat(path).then(Boolean, () => false)

/**
 * Returns whether a file has this name or one that a plugin may derive from it: a translation to "paper.pdf" also writes
 * "paper-mono.pdf". Names that go on with a number, such as "paper 2.pdf", are not derived.
 */
async function hasNamesake(path: string): Promise<boolean> {
  const { dir, name, ext } = parse(path)
  const derived = new RegExp(`^${escapeRegExp(name)}([-_.]\\p{L}.*)?${escapeRegExp(ext)}$`, 'isu')
  return ((await readdir(dir).catch(ifMissing)) ?? []).some((entry) => derived.test(entry))
}
