// Moves documents and folders between the library and its trash, and deletes them for good. The library and the trash
// are different lists, so nothing is moved unless both have been loaded.
import { shorten } from '../../../base/cut-text'
import { readerAddress } from '../../common/addresses'
import { eventBus } from '../../common/events'
import { removeFolder } from '../../common/folders'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { FolderRecord, LibraryFileRecord, TrashEntry } from '../../common/types'
import { toast } from '../../kit'
import type { SaveTogether } from '../list-move'
import { type MoveStep, moveStep, type WorkspaceSession } from '../session'
import { markHandled, notLoaded } from '../workspace-list'
import type { LibraryLists } from './library-lists'

const MAX_NAMES_CHARS = 120

export class LibraryTrash {
  readonly #moves = new Set<Promise<void>>()
  #areDuplicatesResolved = false
  /** The entries that `#resolveDuplicates` has restored, while their documents and folders stay in the library. */
  #restoredDuplicates: TrashEntry[] = []

  constructor(
    private readonly host: Sivu,
    private readonly session: WorkspaceSession,
    private readonly lists: LibraryLists,
  ) {
    session.register({
      reload: () => {
        const returning = this.#returnLateMoves()
        this.#resolveDuplicates()
        return returning
      },
      leave: () => {
        this.#areDuplicatesResolved = false
        this.#restoredDuplicates = []
      },
    })
  }

  /** `folderIds` are the ids of the folder entries and of all their subfolders. */
  async moveIn(entries: TrashEntry[], folderIds: ReadonlySet<string> = new Set()) {
    this.#requireOpen()
    const { files, trash, folders } = this.lists
    const ids = new Set(entries.filter((entry) => !isFolderEntry(entry)).map(({ id }) => id))
    const takesFolders = entries.some(isFolderEntry)
    // Another computer may have put more documents into a folder when the move is applied to a newly loaded list.
    const taken = new Set([
      ...ids,
      ...entries.flatMap(({ files }) => files ?? []).map(({ fileId }) => fileId),
    ])

    const closed = files.value.filter(({ fileId }) => ids.has(fileId)).map(readerAddress)
    const steps = [
      moveStep(trash, (list) => [...entries, ...without(list, entries)]),
      moveStep(files, (list) => list.filter(({ fileId }) => !taken.has(fileId))),
    ]
    if (takesFolders)
      steps.push(moveStep(folders, (list) => list.filter(({ folderId }) => !folderIds.has(folderId))))
    const moving = this.#move(steps)
    if (closed.length) eventBus.emit('need:change:tab', closed)
    await moving
  }

  /** Moves a folder into the trash as one entry, with all its subfolders and documents. */
  async moveFolderIn(folder: FolderRecord) {
    const { removeData: folders, ids } = removeFolder(this.lists.folders.value, folder.folderId, true)
    const { folderId: id, name, cTime, workspaceId, icon } = folder
    const files = this.lists.files.value.filter(({ folderId }) => folderId && ids.has(folderId))
    const entry: TrashEntry = {
      id,
      name,
      classify: 'folders',
      cTime,
      workspaceId,
      icon,
      originalData: folder,
      folders,
      files,
    }
    await this.moveIn([entry], ids)
  }

  async restore(entries: TrashEntry[]) {
    this.#requireOpen()
    const { files, trash, folders } = this.lists
    const restored = this.#stored(entries)
    if (!restored.length) return
    const restoredIds = new Set(restored.map(({ id }) => id))
    const restoredFolders = restored.flatMap((entry) => entry.folders ?? [])
    const folderIds = new Set([...folders.value, ...restoredFolders].map(({ folderId }) => folderId))
    // The entry that is restored last comes first, as if each had been restored on its own.
    const documents = restored
      .toReversed()
      .flatMap(documentsOf)
      .map((file) => inKnownFolder(file, folderIds))
    const steps = [
      moveStep(files, (list) => {
        const live = new Set(list.map(({ fileId }) => fileId))
        return [...documents.filter(({ fileId }) => !live.has(fileId)), ...list]
      }),
      moveStep(trash, (list) => list.filter(({ id }) => !restoredIds.has(id))),
    ]
    if (restoredFolders.length) steps.push(moveStep(folders, (list) => withRestored(list, restoredFolders)))
    await this.#move(steps)
  }

  /**
   * An interrupted move leaves records both in the library and in the trash. They are removed from the trash, so that
   * emptying it cannot delete them, and a folder that is only partly in the library is restored as a whole. This
   * happens only at the first load of a workspace: later, records in both lists are being moved by another computer.
   */
  #resolveDuplicates() {
    const { files, trash, folders } = this.lists
    if (this.#areDuplicatesResolved || ![files, trash, folders].every((list) => list.isOpen)) return
    this.#areDuplicatesResolved = true
    this.#restoredDuplicates = this.#inLibrary(trash.value)
    // Nothing waits for this write. `SessionNotice` shows when it fails.
    markHandled(this.restore(this.#restoredDuplicates))
  }

  /**
   * Earlier versions, and programs that synchronise folders, store the lists of a move one by one. If such a move was half
   * stored at the first load, its documents leave the library later, and would then be in no list. Those that another
   * computer has deleted for good leave it too, but have no files any more.
   */
  async #returnLateMoves() {
    const { files, trash, folders } = this.lists
    if (!this.#restoredDuplicates.length || ![files, trash, folders].every((list) => list.isOpen)) return
    const live = this.#inLibrary(this.#restoredDuplicates)
    const gone = without(this.#restoredDuplicates, live)
    this.#restoredDuplicates = live
    const listed = new Set([...files.value, ...trash.value.flatMap(documentsOf)].map(({ fileId }) => fileId))
    const late: TrashEntry[] = []
    for (const entry of gone) {
      const unlisted = documentsOf(entry).filter(({ fileId }) => !listed.has(fileId))
      const lost = await this.#withFiles(unlisted)
      if (lost.length) late.push(isFolderEntry(entry) ? { ...entry, files: lost } : entry)
    }
    const folderIds = late.flatMap((entry) => entry.folders ?? []).map(({ folderId }) => folderId)
    if (late.length) markHandled(this.moveIn(late, new Set(folderIds)))
  }

  async #withFiles(documents: LibraryFileRecord[]): Promise<LibraryFileRecord[]> {
    const exist = await Promise.all(documents.map((document) => this.host.file.fileExist(document)))
    return documents.filter((_, index) => exist[index])
  }

  /** Returns the entries of which the library has the document, the folder, or a part of the folder's content. */
  #inLibrary(entries: TrashEntry[]): TrashEntry[] {
    const { files, folders } = this.lists
    const liveFiles = new Map(files.value.map((file) => [file.fileId, file]))
    const liveFolders = new Set(folders.value.map(({ folderId }) => folderId))
    const isInPlace = ({ fileId, folderId }: LibraryFileRecord) =>
      liveFiles.get(fileId)?.folderId === folderId
    return entries.filter((entry) => {
      if (!isFolderEntry(entry)) return liveFiles.has(entry.id)
      return liveFolders.has(entry.id) || documentsOf(entry).some((file) => file.folderId && isInPlace(file))
    })
  }

  /** Deletes for good. Returns whether all files are gone from the disk. */
  async erase(entries: TrashEntry[]): Promise<boolean> {
    this.#requireOpen()
    const { files, trash, folders } = this.lists
    if (!trash.value.length) return true
    // The host deletes no files of documents that are still in its stored list, so running moves must end first.
    if (this.#moves.size) await Promise.allSettled(this.#moves)
    if (trash.failure) await this.session.flush()
    if (trash.failure) throw trash.failure
    const erased = this.#stored(entries)
    this.#restoredDuplicates = without(this.#restoredDuplicates, erased)
    const liveFolders = new Set(folders.value.map(({ folderId }) => folderId))
    const folderIds = erased
      .flatMap((entry) => entry.folders ?? [])
      .map(({ folderId }) => folderId)
      .filter((folderId) => !liveFolders.has(folderId))
    if (folderIds.length) await this.#moveOutOf(new Set(folderIds))

    let isErased = true
    await this.session.change(
      trash,
      (list) => without(list, erased),
      async (list) => {
        const live = new Set(files.value.map(({ path }) => path))
        const documents = erased.flatMap(documentsOf).filter(({ path }) => path && !live.has(path))
        isErased = await this.host.file.saveTrash(list, documents)
      },
    )
    return isErased
  }

  /** Deletes folders with their whole content from the disk. */
  eraseFolders(folderIds: string[]) {
    return this.session.whileHostWrites(async () => {
      const answers = []
      for (const folderId of folderIds) answers.push(await this.host.workspace.deleteFolder(folderId))
      return answers
    })
  }

  /**
   * Moves documents and folders to the top level that are in the library, but name a folder that is deleted for good:
   * they were restored before it, or moved into it late.
   */
  async #moveOutOf(folderIds: ReadonlySet<string>) {
    const { files, folders } = this.lists
    if (files.value.some(({ folderId }) => folderId && folderIds.has(folderId))) {
      await this.session.change(files, (list) =>
        list.map((file) =>
          file.folderId && folderIds.has(file.folderId) ? { ...file, folderId: '' } : file,
        ),
      )
    }
    if (folders.value.some(({ pid }) => folderIds.has(pid))) {
      await this.session.change(folders, (list) =>
        list.map((folder) => (folderIds.has(folder.pid) ? { ...folder, pid: '' } : folder)),
      )
    }
  }

  #move(steps: MoveStep[]): Promise<void> {
    const moving = this.session.move(steps, this.#saveTogether).finally(() => this.#moves.delete(moving))
    this.#moves.add(moving)
    return moving
  }

  readonly #saveTogether: SaveTogether = async (values) => {
    const names = ['files', 'folders', 'trash'] as const
    const lists = [...values].map(([list, value]) => [names.find((name) => this.lists[name] === list), value])
    const erased = new Set(await this.host.file.saveLibraryIndex(Object.fromEntries(lists)))
    if (erased.size) this.#dropErased(erased)
  }

  #dropErased(fileIds: ReadonlySet<string>) {
    const { files } = this.lists
    const names = files.value.filter(({ fileId }) => fileIds.has(fileId)).map(({ name }) => name)
    markHandled(this.session.change(files, (list) => list.filter(({ fileId }) => !fileIds.has(fileId))))
    toast.error(
      storeMessage('sivu5448', '已在另一台电脑上彻底删除，无法恢复'),
      shorten(names.join(', '), MAX_NAMES_CHARS),
    )
  }

  /** Returns the entries as they are stored in the trash, without those that are no longer there. */
  #stored(entries: TrashEntry[]): TrashEntry[] {
    const stored = new Map(this.lists.trash.value.map((entry) => [entry.id, entry]))
    return entries.flatMap(({ id }) => stored.get(id) ?? [])
  }

  #requireOpen() {
    const { files, trash, folders } = this.lists
    const closed = [files, trash, folders].find((list) => !list.isOpen)
    if (closed) throw notLoaded(closed)
  }
}

/** Creates the trash entry of a document. */
export function toTrashEntry(file: LibraryFileRecord): TrashEntry {
  const { fileId: id, classify, name, cTime, workspaceId = '', coverUrl: icon, tags } = file
  return {
    id,
    classify,
    name: name || storeMessage('sivu106', '未命名'),
    cTime: cTime ?? 0,
    workspaceId,
    icon,
    tags,
    originalData: file,
  }
}

/** Adds the restored folders in front. A folder whose parent is gone moves to the top level. */
function withRestored(folders: FolderRecord[], restored: FolderRecord[]): FolderRecord[] {
  const ids = new Set([...folders, ...restored].map(({ folderId }) => folderId))
  const live = new Set(folders.map(({ folderId }) => folderId))
  const back = restored
    .filter(({ folderId }) => !live.has(folderId))
    .map((folder) => (folder.pid && !ids.has(folder.pid) ? { ...folder, pid: '' } : folder))
  return [...back, ...folders]
}

const isFolderEntry = ({ classify }: TrashEntry) => classify === 'folders'

const documentsOf = (entry: TrashEntry): LibraryFileRecord[] =>
  isFolderEntry(entry) ? (entry.files ?? []) : [entry.originalData as LibraryFileRecord]

const inKnownFolder = (file: LibraryFileRecord, folderIds: Set<string>) =>
  file.folderId && !folderIds.has(file.folderId) ? { ...file, folderId: '' } : file

function without(list: TrashEntry[], entries: TrashEntry[]): TrashEntry[] {
  const ids = new Set(entries.map(({ id }) => id))
  return list.filter(({ id }) => !ids.has(id))
}
