// The rows of the trees that show folders and documents.
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import type { TreeRow } from '../../kit'
import { subfoldersById } from './subfolders'

export type EntryRow = FolderRow | FileRow

interface FolderRow extends TreeRow {
  folder: FolderRecord
  file?: undefined
}

interface FileRow extends TreeRow {
  file: LibraryFileRecord
  folder?: undefined
}

interface Library {
  folders: FolderRecord[]
  files: LibraryFileRecord[]
}

/**
 * Returns the folders with the content of the open ones, then the documents that lie in no folder. `limit` counts only
 * rows of the top level.
 */
export function treeRows(
  { folders, files }: Library,
  openIds: ReadonlySet<string>,
  limit = Infinity,
): EntryRow[] {
  const subfolders = subfoldersById(folders)
  const documents = documentsByFolder(files)

  const toRows = (folder: FolderRecord, level: number): EntryRow[] => {
    // Trees show two levels of folders. Deeper ones are found by searching.
    const foldersBelow = level === 1 ? (subfolders.get(folder.folderId) ?? []) : []
    const filesBelow = documents.get(folder.folderId) ?? []
    if (!foldersBelow.length && !filesBelow.length) return [folderRow(folder, level)]
    const isOpen = openIds.has(folder.folderId)
    const row = { ...folderRow(folder, level), isOpen }
    if (!isOpen) return [row]
    return [
      row,
      ...foldersBelow.flatMap((subfolder) => toRows(subfolder, level + 1)),
      ...filesBelow.map((file) => fileRow(file, level + 1)),
    ]
  }

  const topFolders = (subfolders.get('') ?? []).slice(0, limit)
  const topFiles = (documents.get('') ?? []).slice(0, limit - topFolders.length)
  return [...topFolders.flatMap((folder) => toRows(folder, 1)), ...topFiles.map((file) => fileRow(file))]
}

export const countTopLevel = ({ folders, files }: Library) =>
  folders.filter(({ pid }) => !pid).length + files.filter(({ folderId }) => !folderId).length

/** Returns the favourites, the one that was marked last first. */
export function favouriteRows({ folders, files }: Library): EntryRow[] {
  const favourites = [
    ...folders.filter(({ isFavorate }) => isFavorate).map((folder) => folderRow(folder)),
    ...files.filter(({ isFavorate }) => isFavorate).map((file) => fileRow(file)),
  ]
  const timeOf = ({ folder, file }: EntryRow) => (folder ?? file).favorateTime ?? 0
  return favourites.sort((a, b) => timeOf(b) - timeOf(a))
}

function documentsByFolder(files: LibraryFileRecord[]) {
  const documents = new Map<string, LibraryFileRecord[]>()
  for (const file of files) {
    const folderId = file.folderId ?? ''
    const siblings = documents.get(folderId)
    if (siblings) siblings.push(file)
    else documents.set(folderId, [file])
  }
  return documents
}

const folderRow = (folder: FolderRecord, level = 1): FolderRow => ({
  id: folder.folderId,
  name: folder.name,
  level,
  folder,
})

const fileRow = (file: LibraryFileRecord, level = 1): FileRow => ({
  id: file.fileId,
  name: file.name ?? '',
  level,
  file,
})
