// Walks the library and the remote folder side by side. Documents come first and the root lists last, so that no list
// names a file that has not arrived.
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { partition } from 'es-toolkit'
import { foldName } from '../../host'
import { isBeingErased } from '../disk/erased-documents'
import { ensureFolderIn } from '../disk/files'
import { REPLACED_FOLDER } from '../disk/replaced-files'
import { isLastGoodCopy } from '../lists/last-good'
import { isLibraryList, listNameOf } from '../lists/library-lists'
import { CueTranslations } from './cue-translations'
import { INDEX_NAMES, LibraryIndex } from './library-index'
import { type LocalEntry, scanFolder } from './local-file'
import { MergedFile } from './merged-file'
import { DOWNLOAD_NAME, syncPlainFile } from './plain-file'
import { RemoteFolder } from './remote-folder'
import { BUNDLE_NAME } from './settings-bundle'
import { SyncError } from './webdav/errors'
import { isPlainName } from './webdav/listing'
import { LOCK_NAME } from './webdav/lock'

const MAX_DEPTH = 32

export interface WalkOptions {
  syncHiddenFiles: boolean
  createsRemoteFolders: boolean
  /** Wraps the work on one file or folder. */
  visit(path: string, work: () => Promise<void>): Promise<void>
  /** Runs `work` while the window sends no lists, and makes it load them anew afterwards. */
  whileWindowPauses(work: () => Promise<void>): Promise<void>
}

export class LibraryWalk {
  readonly #index: LibraryIndex
  /** Merged files that the window may hold in memory. They are written together, while the window pauses. */
  readonly #deferred: (MergedFile | LibraryIndex)[] = []

  constructor(
    private readonly root: RemoteFolder,
    private readonly options: WalkOptions,
  ) {
    this.#index = new LibraryIndex(root)
  }

  async run() {
    const { library, signal, outcome } = this.root.run
    // A host that was killed may have left this file.
    await rm(join(library, DOWNLOAD_NAME), { force: true })
    await this.#index.fetch()
    await this.#processDirectory(this.root, await scanFolder(library), 0)
    if (!(await this.#index.hasNothingToSync())) {
      await this.#index.readLocal()
      await this.#index.merge()
      this.#deferred.push(this.#index)
    }

    if (outcome.hasChangedLibrary || this.#deferred.some((file) => file.changesLocalFile)) {
      await this.options.whileWindowPauses(async () => {
        for (const file of this.#deferred) {
          signal.throwIfAborted()
          await file.readLocal() // The window has saved its lists before it paused.
          await file.merge()
          await file.storeLocally()
        }
      })
    } else {
      for (const file of this.#deferred) await file.storeLocally()
    }
    for (const file of this.#deferred) await file.upload()
  }

  async #processDirectory(folder: RemoteFolder, localEntries: Map<string, LocalEntry>, depth: number) {
    if (depth > MAX_DEPTH)
      throw new SyncError('serverFailed', `"${folder.path}" lies more than ${MAX_DEPTH} folders deep`, {
        detail: folder.path,
      })
    const names = folder.matchNames(localEntries.keys())
    const [translations, others] = partition(names, (name) => CueTranslations.isAt(folder.pathOf(name)))
    for (const name of [...translations, ...others]) {
      const local = localEntries.get(name)
      if (local?.kind === 'other' || !this.#shouldSyncFile(folder.pathOf(name), name)) continue
      await this.options.visit(folder.pathOf(name), () => this.#processEntry(folder, name, local, depth))
    }
    await folder.verifyUploads()
  }

  #shouldSyncFile(path: string, name: string): boolean {
    if (!isPlainName(name) || isOwnFile(path, name)) return false
    return this.options.syncHiddenFiles || !isHiddenFile(name)
  }

  async #processEntry(folder: RemoteFolder, name: string, local: LocalEntry | undefined, depth: number) {
    const path = folder.pathOf(name)
    const remote = folder.entries.get(name)
    const isFolder = local ? local.kind === 'folder' : remote?.isFolder
    if ((remote && remote.isFolder !== isFolder) || (isFolder && isLibraryList(path))) {
      folder.run.outcome.problems.push(`"${path}" is a folder on one side, where the other has a file`)
      return
    }
    if (!isFolder) return folder.isUnchanged(name, local?.stamp) ? undefined : this.#syncFile(folder, name)

    const run = isUnpackedBook(path) ? { ...folder.run, pushes: false } : folder.run
    if (!local && !run.pulls) return
    if (!remote && (isUnpackedBook(path) || !this.options.createsRemoteFolders)) return
    const scanning = scanFolder(join(run.library, path))
    const mayBeDeleted = DOCUMENT_FOLDER.test(path) && this.#index.isUnlisted(path)
    if (mayBeDeleted && (holdsRecord(await scanning) || isBeingErased(run.library, path))) return
    const [subfolder, localEntries] = await Promise.all([
      (remote ? RemoteFolder.list : RemoteFolder.create)(run, path, folder.remotePathOf(name)),
      scanning,
    ])
    if (mayBeDeleted && holdsRecord(subfolder.entries)) return
    if (!local) await ensureFolderIn(run.library, join(run.library, path))
    await this.#processDirectory(subfolder, localEntries, depth + 1)
  }

  async #syncFile(folder: RemoteFolder, name: string) {
    const path = folder.pathOf(name)
    if (INDEX_NAMES.includes(path) || !(folder.run.pulls || folder.run.pushes)) return
    const isList = isLibraryList(path)
    const isWhole = !name.endsWith('.json') || this.#index.isDocument(path)
    if (!isList && isWhole) return syncPlainFile(folder, name)

    const file = CueTranslations.isAt(path) ? new CueTranslations(folder, name) : new MergedFile(folder, name)
    if (await file.hasNothingToSync()) return
    await file.fetch()
    await file.readLocal()
    await file.merge()
    if (isList || (file.changesLocalFile && file.localContent !== undefined)) {
      this.#deferred.push(file)
      return
    }
    await file.storeLocally()
    await file.upload()
  }
}

const DOCUMENT_FOLDER = /^[^/]+\/[^/]+$/

/**
 * Returns whether a folder was made for a document, which has its record beside it. If no list names such a document, it
 * was deleted for good, or its import has not ended. On another computer nobody could see or delete it.
 */
const holdsRecord = (entries: ReadonlyMap<string, unknown>) =>
  entries.has('metadata.json') || entries.has('meta.json')

const isHiddenFile = (name: string) => name.startsWith('.')

/** The names of incomplete files on either side, and of damaged files that were put aside. */
const TEMPORARY_NAME = /^\..+[.-][0-9a-f]{12}\.tmp$|\.json\.damaged(-[0-9a-f]+)?$/

/**
 * The uncompressed copy of a recording for speech recognition, which is larger than the original and can be made again.
 */
const RECOGNITION_COPY = /(^|\/)([^/]+)\/\2_16000\.wav$/

/**
 * Returns whether a file is never synced as part of the library. That is also so for one that a disk would take for a list
 * of the library, though it has another name.
 */
function isOwnFile(path: string, name: string): boolean {
  return (
    [REPLACED_FOLDER, BUNDLE_NAME, LOCK_NAME, DOWNLOAD_NAME].includes(foldName(path)) ||
    (listNameOf(path) ?? path) !== path ||
    TEMPORARY_NAME.test(foldName(name)) ||
    isLastGoodCopy(name) ||
    RECOGNITION_COPY.test(path)
  )
}

/** Unpacked books are never uploaded, because each computer unpacks its own. */
function isUnpackedBook(path: string): boolean {
  const segments = path.split('/')
  return segments.includes('epub') && segments.includes('parse', segments.indexOf('epub'))
}
