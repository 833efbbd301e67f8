// What moves between the library and its trash, and out of both for good. Documents lie in one list and the trash in
// another, so nothing moves unless both can be stored.
import { readerAddress } from '../../common/addresses'
import { eventBus } from '../../common/events'
import { removeFolder } from '../../common/folders'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { FolderRecord, LibraryFileRecord, TrashEntry } from '../../common/types'
import { addition, removal } from '../list-move'
import type { WorkspaceSession } from '../session'
import { markHandled, notLoaded } from '../workspace-list'
import type { LibraryLists } from './library-lists'

export class LibraryTrash {
  readonly #moves = new Set<Promise<void>>()
  #areDoublesSettled = false

  constructor(
    private readonly host: Sivu,
    private readonly session: WorkspaceSession,
    private readonly lists: LibraryLists,
  ) {
    session.register({
      reload: () => this.#settleDoubles(),
      leave: () => {
        this.#areDoublesSettled = false
      },
    })
  }

  /** `folderIds` are the folders that a folder entry takes along. */
  async moveIn(entries: TrashEntry[], folderIds: ReadonlySet<string> = new Set()) {
    this.#requireOpen()
    const { files, trash, folders } = this.lists
    const ids = new Set(entries.filter((entry) => !isFolderEntry(entry)).map(({ id }) => id))
    const takesFolders = entries.some(isFolderEntry)
    const isTaken = ({ fileId, folderId }: LibraryFileRecord) =>
      ids.has(fileId) || (takesFolders && !!folderId && folderIds.has(folderId))

    const closed = files.value.filter(({ fileId }) => ids.has(fileId)).map(readerAddress)
    const removals = [removal(files, 'fileId', isTaken)]
    if (takesFolders) removals.push(removal(folders, 'folderId', ({ folderId }) => folderIds.has(folderId)))
    const moving = this.#move([addition(trash, (list) => [...entries, ...without(list, entries)])], removals)
    if (closed.length) eventBus.emit('need:change:tab', closed)
    await moving
  }

  /** The folder with all folders and documents in it, as one entry. */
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
    // The last one that is restored stands first, as if each had been added on its own.
    const documents = restored
      .toReversed()
      .flatMap(documentsOf)
      .map((file) => inKnownFolder(file, folderIds))
    await this.#move(
      [
        addition(files, (list) => {
          const live = new Set(list.map(({ fileId }) => fileId))
          return [...documents.filter(({ fileId }) => !live.has(fileId)), ...list]
        }),
        addition(folders, (list) => withRestored(list, restoredFolders)),
      ],
      [removal(trash, 'id', ({ id }) => restoredIds.has(id))],
    )
  }

  /**
   * A move that was interrupted leaves its records both in the library and in the trash. They stay in the library, where
   * emptying the trash cannot cost them; a folder of which only a part is there comes back whole. This happens only
   * at the first load of a workspace: records that are in both places later are being moved by another computer.
   */
  #settleDoubles() {
    const { files, trash, folders } = this.lists
    if (this.#areDoublesSettled || ![files, trash, folders].every((list) => list.isOpen)) return
    this.#areDoublesSettled = true
    const liveFiles = new Map(files.value.map((file) => [file.fileId, file]))
    const liveFolders = new Set(folders.value.map(({ folderId }) => folderId))
    const isLive = (entry: TrashEntry) => {
      if (!isFolderEntry(entry)) return liveFiles.has(entry.id)
      const isInPlace = ({ fileId, folderId }: LibraryFileRecord) =>
        liveFiles.get(fileId)?.folderId === folderId
      return liveFolders.has(entry.id) || documentsOf(entry).some((file) => file.folderId && isInPlace(file))
    }
    // The window need not wait for the write; a failure shows in its notice.
    markHandled(this.restore(trash.value.filter(isLive)))
  }

  /** Deletes for good. Returns whether all files are gone from the disk. */
  async erase(entries: TrashEntry[]): Promise<boolean> {
    this.#requireOpen()
    const { files, trash, folders } = this.lists
    if (!trash.value.length) return true
    // The host keeps the files of a document that its stored list still names.
    if (this.#moves.size) await Promise.allSettled(this.#moves)
    const erased = this.#stored(entries)
    const liveFolders = new Set(folders.value.map(({ folderId }) => folderId))
    const folderIds = erased
      .flatMap((entry) => entry.folders ?? [])
      .map(({ folderId }) => folderId)
      .filter((folderId) => !liveFolders.has(folderId))
    if (folderIds.length) await this.#eraseTrashedFolders(folderIds)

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

  /** Folders with all that is in them, deleted from the disk. */
  eraseFolders(folderIds: string[]) {
    return this.session.whileHostWrites(async () => {
      const answers = []
      for (const folderId of folderIds) answers.push(await this.host.workspace.deleteFolder(folderId))
      return answers
    })
  }

  /**
   * The host deletes every document and folder inside the erased folder. What was brought back from a folder in the
   * trash, or came into it late, names it too and has to leave it first.
   */
  async #eraseTrashedFolders(folderIds: string[]) {
    const { files, folders } = this.lists
    const ids = new Set(folderIds)
    if (files.value.some(({ folderId }) => folderId && ids.has(folderId))) {
      await this.session.change(files, (list) =>
        list.map((file) => (file.folderId && ids.has(file.folderId) ? { ...file, folderId: '' } : file)),
      )
    }
    if (folders.value.some(({ pid }) => ids.has(pid))) {
      await this.session.change(folders, (list) =>
        list.map((folder) => (ids.has(folder.pid) ? { ...folder, pid: '' } : folder)),
      )
    }
    await this.eraseFolders(folderIds)
  }

  #move(...steps: Parameters<WorkspaceSession['move']>): Promise<void> {
    const moving = this.session.move(...steps).finally(() => this.#moves.delete(moving))
    this.#moves.add(moving)
    return moving
  }

  /** The entries as they lie in the trash; those that don't are left alone. */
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

/** The entry of a document, for the lists that throw it away. */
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

/** Folders come back in front of the others. One whose parent is gone moves to the top. */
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
