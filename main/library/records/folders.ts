// The tree of folders in which the user groups documents. It exists only as a list: there are no such folders on disk.
import { rename } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import type { FolderRecord, LibraryFileRecord } from '../../../bridge/records'
import { createUuid, entryOf, type Handlers, loadJson, pathExists } from '../../host'
import { requireErasable } from '../disk/erase'
import { type ErasedDocument, eraseDocuments, noteErased } from '../disk/erased-documents'
import { readLibraryFileIndex, readLibraryList, requireAbsolute, updateLibraryFileIndex } from '../disk/files'
import { requireLibraryFolder } from '../disk/library-presence'
import { listSchema } from '../disk/record-schemas'
import { usableRecords } from '../disk/usable-records'
import { changeShared } from '../lists/shared-files'
import { currentWorkspace, findCurrentWorkspace, readWorkspaces } from '../workspaces/workspace-list'
import { readListIn, writeList } from './lists'

export const folderRequests = {
  'workspace.getFolderData': async (workspace) => readFolderData(workspace ?? (await currentWorkspace())),
  'workspace.updateFolder': async () => readFolderData(await currentWorkspace()),
  'workspace.saveFolderData': async (list) => {
    const workspace = findCurrentWorkspace()
    if (!workspace) return undefined
    await writeList(FOLDER_LIST, list, workspace.path)
    return true
  },
  'workspace.saveFolder': addFolder,
  'workspace.deleteFolder': deleteFolder,
  'workspace.renameFolder': renameOnDisk,
} satisfies Handlers

const FOLDER_LIST = 'folder.json'

const readFolderData = async (workspace?: { path: string }): Promise<FolderRecord[]> =>
  workspace ? readListIn(workspace.path, FOLDER_LIST) : []

function updateFolders(library: string, change: (folders: FolderRecord[]) => FolderRecord[]) {
  const path = join(library, FOLDER_LIST)
  const load = () => loadJson<FolderRecord[]>(path, [])
  return changeShared({ library, path: FOLDER_LIST }, load, async (stored) => {
    await requireLibraryFolder(library)
    return change(await usableRecords(path, stored, listSchema(FOLDER_LIST)))
  })
}

/** The new folder has no name: the window gives it one. */
async function addFolder(parentId?: string): Promise<FolderRecord | undefined> {
  const workspace = findCurrentWorkspace()
  if (!workspace) return undefined
  const folder: FolderRecord = {
    folderId: createUuid(),
    pid: '',
    name: '',
    level: 0,
    worspacePath: workspace.path,
    workspaceId: workspace.workspaceId,
    cTime: Date.now(),
  }
  await updateFolders(workspace.path, (folders) => {
    const parent = parentId ? folders.find((one) => one.folderId === parentId) : undefined
    if (parent) Object.assign(folder, { pid: parent.folderId, level: parent.level + 1 })
    return [folder, ...folders]
  })
  return folder
}

/** Deletes a folder with all folders and documents in it. */
async function deleteFolder(folderId: string) {
  const workspace = findCurrentWorkspace()
  if (!workspace || !folderId) return { succuss: false as const, message: 'folder not exist' }
  const { path: library, workspaceId } = workspace
  const { ids } = removeFolderSubtree(await readLibraryList(library, FOLDER_LIST), folderId)
  // Both lists are written before any file is deleted. A crash could otherwise leave documents in a folder that no
  // longer exists, where the user wouldn't find them.
  const erased = await unlistDocuments(library, workspaceId, ids)
  const folderData = await updateFolders(library, (folders) => removeFolderSubtree(folders, folderId).data)
  await eraseDocuments(erased)
  return { succuss: true as const, folderData, ids: [...ids] }
}

async function unlistDocuments(library: string, workspaceId: string, folderIds: Set<string>) {
  const isRemoved = ({ folderId }: LibraryFileRecord) => folderIds.has(folderId ?? '')
  let erased: ErasedDocument[] = []
  // Most folders that are deleted for good are empty, and rewriting a long list of documents takes time.
  if (!(await readLibraryFileIndex(workspaceId)).some(isRemoved)) return erased
  await updateLibraryFileIndex(library, (records) => {
    const removed = records.filter((record) => isRemoved(record) && record.path)
    erased = noteErased(removed.map(({ path, fileId }) => ({ path, fileId, workspaceId })))
    return records.filter((record) => !isRemoved(record))
  })
  return erased
}

/** `ids` always includes `folderId`, even when the list has no such folder. */
function removeFolderSubtree(folders: FolderRecord[], folderId: string) {
  const ids = new Set([folderId])
  for (const id of ids) {
    for (const folder of folders) if (folder.pid === id) ids.add(folder.folderId)
  }
  return { data: folders.filter((folder) => !ids.has(folder.folderId)), ids }
}

/** Renames a real folder on disk. */
async function renameOnDisk(path: string, name: string): Promise<string> {
  const target = entryOf(dirname(requireAbsolute(path)), name)
  const libraries = (await readWorkspaces()).map((workspace) => workspace.path)
  await requireErasable(path, libraries)
  const isOtherCase = name.toLowerCase() === basename(path).toLowerCase()
  if (!isOtherCase && (await pathExists(target))) throw new CodedError('nameTaken', { name })
  await rename(path, target)
  return target
}
