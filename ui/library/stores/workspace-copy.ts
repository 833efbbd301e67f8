// A copy of the workspaces and folders in the local storage. After a start the window shows it until the host has
// answered.
import type { FolderRecord, WorkspaceRecord } from '../../common/types'

export interface WorkspaceCopy {
  spaceList: WorkspaceRecord[]
  curWorkspace?: WorkspaceRecord
  allFolderList: FolderRecord[]
  selectFolderType: string
}

const KEY = 'workspaceStore'
const MAX_AGE_MS = 86_400_000 // a day

export function writeCopy(copy: WorkspaceCopy) {
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...copy, expiresAt: Date.now() + MAX_AGE_MS }))
  } catch (error) {
    console.warn('The workspaces are not remembered:', error) // the storage is full
  }
}

export function readCopy(): WorkspaceCopy | undefined {
  try {
    const { expiresAt, ...copy } = JSON.parse(localStorage.getItem(KEY) ?? '{}')
    if (expiresAt > Date.now()) return copy
  } catch (error) {
    console.warn('The remembered workspaces cannot be read:', error)
  }
  localStorage.removeItem(KEY)
  return undefined
}
