// Filters for the documents that a page lists.
import { toSearchText } from '../../../base/search-text'
import type { Classify, FolderRecord, LibraryFileRecord } from '../../common/types'

/** The filters of the list view and the state of its controls. The page keeps them while it shows the cards. */
export interface DocumentFilters {
  search: string
  kind: Classify | 'all'
  /** A document needs only one of these tags. */
  tags: string[]
  /** The top level has an empty id. */
  folder?: Pick<FolderRecord, 'folderId' | 'name'>
  isFilterRowOpen: boolean
  isSearchOpen: boolean
}

export const noFilters: DocumentFilters = {
  search: '',
  kind: 'all',
  tags: [],
  isFilterRowOpen: false,
  isSearchOpen: false,
}

/** Returns the documents of a folder and of its direct subfolders, or all documents when there is no `folderId`. */
export function documentsIn(files: LibraryFileRecord[], folders: FolderRecord[], folderId?: string) {
  if (!folderId) return files
  const ids = new Set([folderId])
  for (const folder of folders) if (folder.pid === folderId) ids.add(folder.folderId)
  return files.filter((file) => file.folderId && ids.has(file.folderId))
}

export function filterDocuments(files: LibraryFileRecord[], filters: DocumentFilters): LibraryFileRecord[] {
  const { kind, folder } = filters
  const search = toSearchText(filters.search)
  const tags = new Set(filters.tags)
  return files.filter(
    (file) =>
      (!search || toSearchText(file.name ?? '').includes(search)) &&
      (kind === 'all' || file.classify === kind) &&
      (!tags.size || file.tags?.some((tag) => tags.has(tag))) &&
      (!folder || (file.folderId ?? '') === folder.folderId),
  )
}
