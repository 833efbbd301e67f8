import type { FolderRecord } from '../../common/types'

/** The folders in each folder by its id, in the order of the list. Those at the top level are in the empty id. */
export function subfoldersById(folders: FolderRecord[]): Map<string, FolderRecord[]> {
  const subfolders = new Map<string, FolderRecord[]>([['', []]])
  for (const folder of folders) {
    const siblings = subfolders.get(folder.pid ?? '')
    if (siblings) siblings.push(folder)
    else subfolders.set(folder.pid, [folder])
  }
  return subfolders
}
