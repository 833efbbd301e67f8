import type { FolderRecord } from './types'

interface RemovedFolders {
  /** The folders that remain. This list and `removeData` keep the original order. */
  data: FolderRecord[]
  removeData: FolderRecord[]
  ids: Set<string>
  /** The deepest level below the folder; 0 when it has no folders. */
  removeLevel: number
}

/** Removes all folders below a folder from the list, and with `includeSelf` the folder itself. */
export function removeFolder(folders: FolderRecord[], folderId: string, includeSelf = false): RemovedFolders {
  const below = new Set<FolderRecord>()
  const visit = (id: string) => {
    for (const child of folders) {
      if (child.pid !== id || below.has(child)) continue
      below.add(child)
      visit(child.folderId)
    }
  }
  visit(folderId)

  const ids = new Set([...below].map((folder) => folder.folderId))
  if (includeSelf) ids.add(folderId)
  return {
    data: folders.filter((folder) => !ids.has(folder.folderId)),
    removeData: folders.filter((folder) => ids.has(folder.folderId)),
    ids,
    removeLevel: Math.max(0, ...[...below].map((folder) => folder.level)),
  }
}
