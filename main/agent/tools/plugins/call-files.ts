// Decides where one plugin call reads and writes. Nothing is made on the disk before every path has passed the rule.
import { lstat, mkdir, rmdir } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, parse, resolve } from 'node:path'
import { textOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'
import { getAppPaths, pathExists } from '../../../host'
import { requireLibraryFolder, sanitizeFileName } from '../../../library'
import { loadWorkspaceDocs, toWorkspacePath } from '../documents/doc-ref'
import { ensureUniqueFilePath } from '../generated/file-names'
import {
  isFileIn,
  isFolderInUse,
  isReservedPath,
  PathEscapeError,
  readablePath,
  reallyLiesIn,
  resolvePayloadPaths,
  ruleOf,
  writablePath,
} from '../paths'
import type { ToolContext } from '../tool'

/** The default names that running calls have taken, whose files may not be there yet. */
const claimedPaths = new Set<string>()

export class CallFiles {
  readonly #claimed: string[] = []
  readonly #foldersToMake: string[] = []
  /** Those that the call itself has thought up. They are removed if they stay empty. */
  readonly #newFolders: string[] = []

  constructor(private readonly context: ToolContext) {}

  /**
   * Returns the payload with absolute paths. A plugin chooses the names in a folder that it is given, so the library's
   * root or a document's folder is replaced by a new folder inside it.
   */
  checked(payload: OpenRecord): Promise<OpenRecord> {
    return resolvePayloadPaths(payload, async (value, access) => {
      const path = await ruleOf(this.context)(value, access)
      const isInUse = access === 'write' && (await isFolderInUse(path, this.context))
      return isInUse ? this.#newFolder(join(path, 'output')) : path
    })
  }

  /** Undefined when nothing is there. */
  async findInput(value: string): Promise<string | undefined> {
    const path = await readablePath(value, this.context)
    return value.trim() && (await pathExists(path)) ? path : undefined
  }

  /** Undefined when the value is blank. Throws when it names nothing. */
  async optionalInput(key: string, value: string | undefined): Promise<string | undefined> {
    if (!value?.trim()) return undefined
    const path = await this.findInput(value)
    if (!path) throw new Error(`${key} not found: ${value}`)
    return path
  }

  /** What outputs are named after. A document's file is named by its id, so its name in the list comes first. */
  async nameOf(input: string): Promise<string> {
    const { workspacePath } = this.context
    const documents = await loadWorkspaceDocs(workspacePath)
    const listed = documents.find(({ path }) => toWorkspacePath(path, workspacePath) === input)
    return sanitizeFileName(listed?.name ?? parse(input).name)
  }

  /** Takes a path from a checked payload. Without one, the file gets a free name in the library's root. */
  async outputFile(checkedPath: unknown, defaultName: string): Promise<string> {
    const path =
      textOf(checkedPath) || (await this.#claim(join(this.context.workspacePath, basename(defaultName))))
    this.#foldersToMake.push(dirname(path))
    return path
  }

  /** Always a new folder, because every conversion writes the same file names. */
  async parseFolder(given: unknown, checkedPayload: OpenRecord): Promise<string> {
    const folder = await writablePath(textOf(given), this.context)
    if (!(await pathExists(folder))) return this.#newFolder(folder)
    const name = await this.#nameOfParseInput(checkedPayload)
    return this.#newFolder(join(folder, `${name ?? 'document'}-parsed`))
  }

  /** The name under which a conversion is listed. By its file's name, every one would be called "full". */
  async parsedFileName(checkedPayload: OpenRecord): Promise<string | undefined> {
    const name = await this.#nameOfParseInput(checkedPayload)
    return name && `${name}.md`
  }

  /** Only an absolute path leads out of the temporary folder. */
  async downloadFolder(given: unknown, id: string): Promise<string> {
    const value = textOf(given)
    const folder = isAbsolute(value)
      ? await writablePath(value, this.context)
      : await this.#temporaryFolder(value, id)
    this.#foldersToMake.push(folder)
    return folder
  }

  /** Call it last before the plugin. */
  async makeFolders(): Promise<void> {
    this.context.signal.throwIfAborted()
    await requireLibraryFolder(this.context.workspacePath)
    for (const folder of this.#foldersToMake) await mkdir(folder, { recursive: true })
  }

  /** Lets later calls of the session use these results of a plugin, where they lie in the temporary folder. */
  async noteOutputs(...paths: (string | undefined)[]): Promise<void> {
    for (const path of paths) {
      if (path && (await isFileIn(getAppPaths().temp.path, path))) this.context.temporaryOutputs.add(path)
    }
  }

  async dispose(): Promise<void> {
    for (const folder of this.#newFolders) await rmdir(folder).catch(() => {}) // It holds results, or was never made.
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

  async #newFolder(wished: string): Promise<string> {
    const folder = await this.#claim(wished)
    this.#foldersToMake.push(folder)
    this.#newFolders.push(folder)
    return folder
  }

  async #claim(wished: string): Promise<string> {
    const path = await ensureUniqueFilePath(wished, async (candidate) => {
      const exists = await lstat(candidate).then(Boolean, () => false)
      if (exists || (await isReservedPath(candidate, this.context)) || claimedPaths.has(candidate))
        return true
      claimedPaths.add(candidate) // At once: another call may be looking at the same name.
      return false
    })
    this.#claimed.push(path)
    return path
  }
}
