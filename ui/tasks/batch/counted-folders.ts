import { countBy, groupBy, sumBy } from 'es-toolkit'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'

export interface CountedFolder {
  folder: FolderRecord
  /** Of the files in it and in the folders below it. */
  count: number
  children: CountedFolder[]
}

/** The folders that hold some of the files, and whose name or a descendant's contains the search text. */
export function countedFolders(
  folders: FolderRecord[],
  files: LibraryFileRecord[],
  search: string,
): CountedFolder[] {
  const counts = countBy(files, ({ folderId = '' }) => folderId)
  const byParent = groupBy(folders, ({ pid }) => pid ?? '')
  const count = (parentId: string): CountedFolder[] =>
    (byParent[parentId] ?? []).flatMap((folder) => {
      const children = count(folder.folderId)
      const total = (counts[folder.folderId] ?? 0) + sumBy(children, (child) => child.count)
      return total ? [{ folder, count: total, children }] : []
    })
  return matching(count(''), search.trim().toLowerCase())
}

export const folderIdsOf = (folders: CountedFolder[]): string[] =>
  folders.flatMap(({ folder, children }) => [folder.folderId, ...folderIdsOf(children)])

const matching = (folders: CountedFolder[], search: string): CountedFolder[] =>
  folders
    .map((counted) => ({ ...counted, children: matching(counted.children, search) }))
    .filter(({ folder, children }) => children.length || folder.name.toLowerCase().includes(search))
