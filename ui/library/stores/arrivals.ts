// Adds new documents to the list of the workspace in whose folder the host has stored them. The user may have switched
// to another workspace meanwhile.
import { when } from 'mobx'
import { bytesToMegabytes } from '../../common/formats'
import type { Sivu } from '../../common/host'
import type { LibraryFileRecord, Time, WorkspaceRecord } from '../../common/types'
import type { WorkspaceSession } from '../session'
import type { LibraryLists } from './library-lists'

export class Arrivals {
  /** The last change of another workspace's list. They run one after the other: each reads and writes a whole list. */
  #otherChanges: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly host: Sivu,
    private readonly session: WorkspaceSession,
    private readonly lists: LibraryLists,
  ) {
    // A workspace must not be loaded while a document is being added to its list on the disk.
    session.register({ flush: () => this.#otherChanges })
  }

  /** Adds the documents in front, with one write; resolves when they are stored. */
  async add(records: LibraryFileRecord[], workspace: WorkspaceRecord): Promise<void> {
    if (!records.length) return
    while (this.#isSwitching()) await when(() => !this.#isSwitching())
    const { files, workspaces } = this.lists
    if (workspaces.value.current?.workspaceId === workspace.workspaceId)
      return this.session.change(files, (list) => withFirst(list, records))
    return this.#addToOther(records, workspace)
  }

  #addToOther(records: LibraryFileRecord[], { workspaceId, path }: WorkspaceRecord): Promise<void> {
    const adding = this.#otherChanges.then(async () => {
      const list = await this.host.file.getData(workspaceId)
      await this.host.file.updateData(withFirst(list, records), path)
    })
    this.#otherChanges = adding.catch(() => {})
    return adding
  }

  #isSwitching() {
    const { isOpen, failure } = this.lists.files
    return !isOpen && !failure
  }
}

/** Returns the record with the fields that only the list of documents has. */
export function toListed(
  file: LibraryFileRecord,
  folderId: string,
  { workspaceId }: WorkspaceRecord,
): LibraryFileRecord {
  const { size, stat, cTime = Date.now() } = file
  return {
    ...file,
    workspaceId,
    folderId,
    cTime,
    ...(size && { byteSize: bytesToMegabytes(size) }),
    ...(stat && { bTime: stat.birthtimeMs as Time, mTime: stat.mtimeMs as Time }),
  }
}

/** Returns the list with the records in front. A document that is already listed is updated in its place. */
export function withFirst(list: LibraryFileRecord[], records: LibraryFileRecord[]): LibraryFileRecord[] {
  const added = new Map(records.map((record) => [record.fileId, record]))
  const known = list.map((file) => {
    const record = added.get(file.fileId)
    return record && added.delete(file.fileId) ? { ...file, ...record } : file
  })
  return [...added.values(), ...known]
}
