// The actions for documents, wherever they are listed: on cards, in tables and in the sidebar.
import { useMemo } from 'react'
import { readerAddress } from '../../common/addresses'
import { host, type Sivu } from '../../common/host'
import { useStores } from '../../common/inject'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { toast } from '../../kit'
import { navigateToReader } from '../../navigation'
import { type DataStore, toTrashEntry, type WorkspaceStore } from '../stores'

/**
 * Both stores come from `useStores` in the window, while the tests pass the ones they build
 * themselves.
 */
interface DocumentStores {
  dataStore: DataStore
  workspaceStore: WorkspaceStore
}

/**
 * Keeps no state of its own: the library changes go through the data store, and copying and
 * opening folders go to the host. The actions are arrow functions in fields, so a component can
 * take one out, as `DocumentFailure` does with `openFolder`, and `this` still holds.
 */
export class DocumentActions {
  readonly #data: DataStore
  readonly #workspaces: WorkspaceStore

  constructor(
    { dataStore, workspaceStore }: DocumentStores,
    private readonly sivu: Pick<Sivu, 'copyToClipboard' | 'openFolderDialog'> = host,
  ) {
    this.#data = dataStore
    this.#workspaces = workspaceStore
  }

  /**
   * The error shows only when `navigateToReader` resolves to a falsy value; a rejection goes on to
   * the caller.
   */
  open = async (file: LibraryFileRecord) => {
    if (await navigateToReader(file)) return
    toast.error(storeMessage('sivu13', '文件不存在'), storeMessage('sivu14', '请检查文件是否存在'))
  }

  /**
   * The old `favorateTime` is taken out of the record first, so unmarking passes a record without
   * that key, and marking again sets a new time.
   */
  toggleFavourite = ({ favorateTime: _, ...file }: LibraryFileRecord) =>
    this.#data.updateFile(
      file.isFavorate
        ? { ...file, isFavorate: false }
        : { ...file, isFavorate: true, favorateTime: Date.now() },
    )

  /**
   * Unlike `toggleFavourite`, this passes only the changed field and the id, so an outdated `file`
   * cannot bring back old values of other fields.
   */
  rename = ({ fileId }: LibraryFileRecord, name: string) => this.#data.updateFileData({ name }, fileId)

  setTags = ({ fileId }: LibraryFileRecord, tags: string[]) => this.#data.updateFileData({ tags }, fileId)

  /** An empty `folderId` moves the documents to the top level. */
  moveToFolder = (files: LibraryFileRecord[], folderId: string) =>
    this.#data.updateFileData({ folderId }, idsOf(files))

  copyLink = async (file: LibraryFileRecord) => {
    // Awaited first, so that success is not reported when copying rejects.
    await this.sivu.copyToClipboard(linkTo(file))
    toast({ description: storeMessage('sivu3', '复制成功'), variant: 'success' })
  }

  /** Shows where the document lies on the disk. */
  openFolder = ({ workspaceId = '', path }: LibraryFileRecord) =>
    this.sivu.openFolderDialog([this.#workspaces.getFullPath(workspaceId, path), '..'])

  /**
   * All entries go into a single `deleteFile` call, so the index is saved once for a whole
   * selection.
   */
  moveToTrash = (...files: LibraryFileRecord[]) => this.#data.deleteFile(files.map(toTrashEntry))
}

export function useDocumentActions(): DocumentActions {
  const stores = useStores()
  // The instance stays the same as long as `stores` does, so its functions are stable between
  // renders.
  return useMemo(() => new DocumentActions(stores), [stores])
}

/** Returns a link that opens the document from outside the application, in its workspace. */
const linkTo = ({ workspaceId, ...file }: LibraryFileRecord) =>
  `sivu://#${readerAddress(file)}?workspaceId=${workspaceId}&fileId=${encodeURIComponent(file.fileId)}`

const idsOf = (files: LibraryFileRecord[]) => files.map(({ fileId }) => fileId)
