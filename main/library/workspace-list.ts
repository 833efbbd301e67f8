// The list of workspaces: which libraries there are, and which one is current.
import { randomUUID } from 'node:crypto'
import { dirname } from 'node:path'
import type { WorkspaceRecord } from '../../bridge/records'
import { ensureFolder, getAppPaths, pathExists, readJson, updateJson, workspaceListPath } from '../host'

export const createDefaultWorkspace = (path: string): WorkspaceRecord => ({
  workspaceId: randomUUID(),
  name: 'SIVU AI',
  path,
  icon: '',
  describe: 'default workspace',
  isCurrent: true,
})

const defaultWorkspace = () => createDefaultWorkspace(getAppPaths().library.path)

/** Workspaces whose library folder is there. */
export const listWorkspaces = async (): Promise<WorkspaceRecord[]> =>
  withFolder(await readJson(workspaceListPath(), [defaultWorkspace()]))

/** Workspaces whose folder is missing stay in the file: it may lie on a drive that comes back. */
export async function withFolder(workspaces: WorkspaceRecord[]): Promise<WorkspaceRecord[]> {
  const exist = await Promise.all(workspaces.map(({ path }) => pathExists(path)))
  return workspaces.filter((_, index) => exist[index])
}

/** Without a current workspace: a record for the default library, which is stored nowhere. */
export const getCurrentWorkspaceRecord = async (): Promise<WorkspaceRecord> =>
  (await listWorkspaces()).find((workspace) => workspace.isCurrent) ?? defaultWorkspace()

type ListChange = (workspaces: WorkspaceRecord[]) => WorkspaceRecord[] | Promise<WorkspaceRecord[]>

/** Reads, changes and writes in one step; answers the new list. The change sees workspaces without a folder too. */
export async function updateWorkspaceList(change: ListChange): Promise<WorkspaceRecord[]> {
  await ensureFolder(dirname(workspaceListPath()))
  const workspaces = await updateJson(workspaceListPath(), [defaultWorkspace()], change)
  for (const listener of listeners) listener(workspaces)
  return workspaces
}

const listeners = new Set<(workspaces: WorkspaceRecord[]) => void>()

export function onWorkspaceListChange(listener: (workspaces: WorkspaceRecord[]) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
