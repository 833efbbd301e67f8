// Imports files that the user chooses or drops; archives are unpacked first. Documents go into the workspace that was
// open when the import began. They are added to the list several at a time, since each write sends the whole list.
import { readerAddress } from '../../common/addresses'
import { DelayedSave } from '../../common/delayed-save'
import type { Sivu } from '../../common/host'
import { generatepid } from '../../common/ids'
import { navigate } from '../../common/navigate'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord, PickedPath, TrashEntry, WorkspaceRecord } from '../../common/types'
import { hasReader } from '../../navigation'
import type { WorkspaceSession } from '../session'
import { type Arrivals, toListed } from '../stores/arrivals'
import { currentWorkspace, importTarget, type LibraryLists } from '../stores/library-lists'
import { IMPORT_EXTENSIONS, isArchive, isSupportedFileType } from './file-kinds'
import { type ImportJob, ImportQueue } from './import-queue'
import type { Intake, NewDocumentOptions } from './intake'

/** A file on the disk. */
export interface ImportSource {
  path?: string
  name?: string
}

interface Entry {
  source: ImportSource
  job: ImportJob
  /** Set when the document is in the library. */
  record?: LibraryFileRecord
}

/** Twice as many as the host copies at a time, so that it never runs idle. The other files wait in the window. */
const MAX_CONCURRENT_IMPORTS = 16

export class FileImport {
  readonly queue: ImportQueue
  /** Dropped files whose import still runs: dropping them again changes nothing. */
  readonly pendingDroppedPaths = new Set<string>()

  constructor(
    private readonly host: Sivu,
    private readonly session: WorkspaceSession,
    private readonly lists: LibraryLists,
    private readonly arrivals: Arrivals,
    private readonly intake: Intake,
  ) {
    this.queue = new ImportQueue((id) => {
      host.file.cancelImport([id]).catch((error) => console.error('An import was not cancelled:', error))
    })
  }

  /** Imports one file for another feature, without showing it among the imports. */
  async createFile({ path }: ImportSource, folderId = '', options: NewDocumentOptions = {}) {
    if (!path) return undefined
    const { storeParts, ...importOptions } = options
    const workspace = importTarget(this.lists)
    const record = await this.intake.store(path, generatepid(), workspace, importOptions)
    const listed = toListed(record, folderId, workspace)
    try {
      await storeParts?.(listed)
    } catch (error) {
      await this.#eraseUnlisted(listed)
      throw error
    }
    await this.arrivals.add([listed], workspace)
    return listed
  }

  /** Imports all files and opens the reader when there is only one. */
  async checkFile(sources: ImportSource[] = [], folderId = ''): Promise<(LibraryFileRecord | undefined)[]> {
    const entries = this.#enqueue(sources)
    await this.#import(
      entries.map(async (entry) => [entry]),
      folderId,
    )
    throwFirstError(entries)
    return entries.map(({ record }) => record)
  }

  /** Resolves when the files are chosen. The queue shows the progress of their import. */
  async selectFile(folderId = '') {
    const entries = this.#enqueue(await this.#pick())
    void this.#import(
      entries.map((entry) => this.#unpack(entry)),
      folderId,
    )
  }

  /** Returns the chosen files, with archives replaced by their files, or undefined when the user cancels. */
  async openFileDialog(): Promise<PickedPath[] | undefined> {
    const picked = await this.#pick()
    if (!picked.length) return undefined
    const files = picked.map((file) =>
      isArchive(file.name) ? this.host.file.unZipFolder(file.path) : [file],
    )
    return (await Promise.all(files)).flat()
  }

  async #pick(): Promise<PickedPath[]> {
    const filters = [{ name: storeMessage('sivu1375', '支持的文件'), extensions: IMPORT_EXTENSIONS }]
    const properties = ['openFile' as const, 'multiSelections' as const]
    const picked = await this.host.openDialog('showOpenDialogSync', { properties, filters }, true)
    return picked ? [picked].flat() : []
  }

  /** Returns the files that were handed to the import. */
  async dropFile(files: File[], folderId = ''): Promise<ImportSource[]> {
    const supported = files.filter(isSupportedFileType)
    const entries = this.#enqueue(supported)
    this.#refuse(files.filter((file) => !isSupportedFileType(file)))
    const pending: string[] = []
    const find = async (entry: Entry, file: File): Promise<Entry[]> => {
      const path = await this.host.getPathForFile(file)
      if (path && this.pendingDroppedPaths.has(path)) {
        this.queue.replace(entry.job, [])
        return []
      }
      if (path) {
        pending.push(path)
        this.pendingDroppedPaths.add(path)
      }
      entry.source.path = path
      return this.#unpack(entry)
    }
    try {
      const found = entries.map((entry, index) =>
        find(entry, supported[index] as File).catch((error) => {
          entry.job.fail(error)
          return []
        }),
      )
      const imported = await this.#import(found, folderId)
      throwFirstError([...entries, ...imported])
      return imported.map(({ source }) => source)
    } finally {
      for (const path of pending) this.pendingDroppedPaths.delete(path)
    }
  }

  /** Copies the file into the library. When the user cancels too late to stop the host, the copy is erased again. */
  async #store(path: string, job: ImportJob, workspace: WorkspaceRecord): Promise<LibraryFileRecord> {
    const record = await this.intake.store(path, job.id, workspace)
    if (job.isCancelled) await this.#eraseUnlisted(record)
    return record
  }

  async #eraseUnlisted(file: LibraryFileRecord) {
    const { trash } = this.lists
    try {
      const erase = (list: TrashEntry[]) => this.host.file.saveTrash(list, [file])
      await this.session.change(trash, (list) => list, erase)
    } catch (error) {
      console.warn('The files of a document that was not listed stay on the disk:', file.path, error)
    }
  }

  /** Shows files of unsupported kinds as failed imports, so that the user knows why they are missing. */
  #refuse(files: File[]) {
    const reason = new Error(storeMessage('sivu2340', '不支持导入此类文件'))
    for (const job of this.queue.add(files.map(nameOf))) job.fail(reason)
  }

  #enqueue(sources: ImportSource[]): Entry[] {
    return this.queue.add(sources.map(nameOf)).map((job, index) => {
      const { path } = sources[index] ?? {}
      return { job, source: { name: job.name, path } }
    })
  }

  /** Replaces the entry of an archive by entries for its files. */
  async #unpack(entry: Entry): Promise<Entry[]> {
    const { path } = entry.source
    if (!path || !isArchive(path)) return [entry]
    const files = await entry.job.run(() => this.#unzip(path))
    if (!files) return []
    const jobs = this.queue.replace(entry.job, files.map(nameOf))
    return jobs.map((job, index) => ({ job, source: files[index] ?? {} }))
  }

  async #unzip(path: string): Promise<PickedPath[]> {
    const files = await this.host.file.unZipFolder(path)
    if (!files.length) throw new Error(storeMessage('sivu2341', '压缩包中没有可导入的文件'))
    return files
  }

  /** Imports the first files while other archives are still unpacked. Never rejects: errors are stored in the jobs. */
  async #import(found: Promise<Entry[]>[], folderId: string): Promise<Entry[]> {
    try {
      await this.#importInto(importTarget(this.lists), found, folderId)
    } catch (error) {
      for (const { job } of (await Promise.all(found)).flat()) if (!job.isCancelled) job.fail(error)
    }
    return (await Promise.all(found)).flat()
  }

  async #importInto(workspace: WorkspaceRecord, found: Promise<Entry[]>[], folderId: string) {
    const entries: Entry[] = []
    const arrived = new Map<Entry, LibraryFileRecord>()
    const list = () => {
      // The last file comes first in the list, whichever the host has finished first.
      const inOrder = entries.flatMap((entry) => arrived.get(entry) ?? []).reverse()
      arrived.clear()
      return this.arrivals.add(inOrder, workspace)
    }
    let listing = Promise.resolve()
    const listSoon = new DelayedSave(() => {
      const earlier = listing
      listing = list().then(() => earlier)
      listing.catch(() => {}) // The end of the import throws the error.
    })
    // If the user leaves the workspace or closes the window meanwhile, the documents finished by then are still listed.
    // The others would be missing without a word, so the window asks before it closes.
    const unregister = this.session.register({ flush: list, isInDanger: () => this.queue.isRunning })
    await forEachConcurrently(flatten(found), MAX_CONCURRENT_IMPORTS, async (entry) => {
      entries.push(entry)
      const { job, source } = entry
      const record = await job.run(() => this.#store(source.path ?? '', job, workspace))
      if (!record) return
      entry.record = toListed(record, folderId, workspace)
      arrived.set(entry, entry.record)
      listSoon.schedule()
    })
    listSoon.cancel()
    unregister()
    await Promise.all([listing, list()])
    this.#openOnly(entries.map(({ record }) => record))
  }

  /** Opens a single document, unless the user has switched to another workspace or the window has no reader for it. */
  #openOnly([record, ...others]: (LibraryFileRecord | undefined)[]) {
    if (!record || others.length) return
    if (record.workspaceId !== currentWorkspace(this.lists).workspaceId) return
    if (!hasReader(record)) return
    const { fileId, classify, name: title } = record
    navigate(readerAddress(record), { state: { target: `${classify}-reader`, title, fileId, classify } })
  }
}

const nameOf = ({ name, path = '' }: ImportSource) => name ?? path.replace(/^.*[\\/]/, '')

function throwFirstError(entries: Entry[]) {
  const failed = entries.find(({ job }) => job.error)
  if (!failed) return
  console.error('check file failed', failed.job.error)
  throw failed.job.error
}

async function* flatten<T>(lists: Promise<T[]>[]): AsyncGenerator<T, void> {
  for (const list of lists) yield* await list
}

/** Runs `work` for all items, for at most `limit` of them at a time. */
async function forEachConcurrently<T>(
  items: AsyncGenerator<T, void>,
  limit: number,
  work: (item: T) => Promise<void>,
) {
  const workThrough = async () => {
    for await (const item of items) await work(item)
  }
  await Promise.all(Array.from({ length: limit }, workThrough))
}
