import type { FolderRecord } from './types'

interface RemovedFolders {
  /** What remains, and what was taken out, both in the order of the list. */
  data: FolderRecord[]
  removeData: FolderRecord[]
  ids: Set<string>
  /** The deepest level below the folder; 0 when it has no folders. */
  removeLevel: number
}

/** Takes a folder's whole subtree out of the list; the folder itself only when asked to. */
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
