// Turns the stored lists of folders and files into trees. Outside this folder, only tests use them so far.
import type { FolderRecord, LibraryFileRecord } from '../../common/types'

export interface FolderNode extends FolderRecord {
  children?: FolderNode[]
  fileList?: LibraryFileRecord[]
}

/** Returns the folders of the top level with their direct subfolders. Deeper folders are left out. */
export function buildFolderTree(folders: FolderRecord[], files: LibraryFileRecord[]): FolderNode[] {
  const nodes = new Map(folders.map((folder) => [folder.folderId, { ...folder } as FolderNode]))
  for (const file of files) {
    const node = file.folderId ? nodes.get(file.folderId) : undefined
    if (!node) continue
    node.fileList ??= []
    node.fileList.push({ ...file })
  }
  const roots = [...nodes.values()].filter(({ pid }) => !pid)
  for (const root of roots) root.children = []
  for (const node of nodes.values()) if (node.pid) nodes.get(node.pid)?.children?.push(node)
  return roots
}

export interface TreeItem {
  id: string
  name: string
  type: 'folder' | 'file'
  workspaceId?: string
  children?: TreeItem[]
  path?: string
  fileData?: LibraryFileRecord
}

interface FolderSource {
  getFolder(folderId: string): FolderRecord | undefined
}

/** Returns the folders with their files, then the files without a folder. Folders are not nested. */
export function convertFilesToTree(files: LibraryFileRecord[], folders: FolderSource): TreeItem[] {
  const folderItems = new Map<string, Required<Pick<TreeItem, 'children'>> & TreeItem>()
  const top: TreeItem[] = []
  for (const file of files) {
    const { fileId, name, path, workspaceId, folderId } = file
    const item: TreeItem = {
      id: fileId,
      name: name ?? '',
      type: 'file',
      path: path ?? '',
      workspaceId,
      fileData: file,
    }
    if (!folderId) {
      top.push(item)
      continue
    }
    const folder = folderItems.get(folderId)
    if (folder) folder.children.push(item)
    else {
      const folderName = folders.getFolder(folderId)?.name ?? ''
      folderItems.set(folderId, {
        id: folderId,
        name: folderName,
        type: 'folder',
        children: [item],
        workspaceId,
      })
    }
  }
  for (const { children } of folderItems.values()) children.sort(byName)
  return [...[...folderItems.values()].sort(byName), ...top.sort(byName)]
}

const { compare } = new Intl.Collator()
const byName = (a: TreeItem, b: TreeItem) => compare(a.name, b.name)
