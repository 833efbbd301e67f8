import { countBy, groupBy, sumBy } from 'es-toolkit'
import { toSearchText } from '../../../base/search-text'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'

export interface CountedFolder {
  folder: FolderRecord
  /** The number of files in the folder and in all folders below it. */
  count: number
  children: CountedFolder[]
}

/** Returns the folders with some of the files, if their name or the name of a folder below contains the search text. */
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
  return matching(count(''), toSearchText(search.trim()))
}

export const folderIdsOf = (folders: CountedFolder[]): string[] =>
  folders.flatMap(({ folder, children }) => [folder.folderId, ...folderIdsOf(children)])

const matching = (folders: CountedFolder[], search: string): CountedFolder[] =>
  folders
    .map((counted) => ({ ...counted, children: matching(counted.children, search) }))
    .filter(({ folder, children }) => children.length || toSearchText(folder.name).includes(search))
