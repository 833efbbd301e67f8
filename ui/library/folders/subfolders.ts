import type { FolderRecord } from '../../common/types'

/** Maps the id of each folder to its subfolders, in the order of the list. The empty id holds the top level. */
export function subfoldersById(folders: FolderRecord[]): Map<string, FolderRecord[]> {
  const subfolders = new Map<string, FolderRecord[]>([['', []]])
  for (const folder of folders) {
    const siblings = subfolders.get(folder.pid ?? '')
    if (siblings) siblings.push(folder)
    else subfolders.set(folder.pid, [folder])
  }
  return subfolders
}
