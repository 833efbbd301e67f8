// Stores the list of workspaces, which names all libraries and the current one.
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { Emitter } from '../../../base/emitter'
import type { WorkspaceFallback, WorkspaceRecord } from '../../../bridge/records'
import {
  createDefaultWorkspace,
  defaultLibraryPath,
  ensureFolder,
  getAppPaths,
  getWorkspaceLibraryPath,
  parseWorkspaceList,
  putAside,
  readWorkspaceList,
  readWorkspaceRecords,
  settled,
  storeLastGood,
  updateJson,
  workspaceListPath,
} from '../../host'
import { isLibraryThere, isLibraryThereSync } from '../disk/library-presence'

const defaultWorkspace = () => createDefaultWorkspace(getAppPaths().library.path)

/** Returns all stored workspaces, also those whose folder is missing. */
export async function readWorkspaces(): Promise<WorkspaceRecord[]> {
  await settled(workspaceListPath())
  return loadWorkspaces()
}

const loadWorkspaces = () => (existsSync(workspaceListPath()) ? parseWorkspaceList() : [defaultWorkspace()])

/** Returns the workspaces whose library folder exists. */
export const listWorkspaces = async (): Promise<WorkspaceRecord[]> => withFolder(await readWorkspaces())

/** Returns only workspaces whose folder exists. The others stay in the file, because their drive may come back. */
export async function withFolder(workspaces: WorkspaceRecord[]): Promise<WorkspaceRecord[]> {
  const exist = await Promise.all(workspaces.map(({ path }) => isLibraryThere(path)))
  return workspaces.filter((_, index) => exist[index])
}

/**
 * Returns the current workspace even when its folder is missing, so that no other library is taken for it. When no
 * workspace is current, returns a record for the default library that is stored nowhere.
 */
export const getCurrentWorkspaceRecord = async (): Promise<WorkspaceRecord> =>
  (await readWorkspaces()).find((workspace) => workspace.isCurrent) ?? defaultWorkspace()

/** Returns the current workspace as it is stored, even when its folder is missing. */
export const findCurrentWorkspace = (): WorkspaceRecord | undefined =>
  loadWorkspaces().find((workspace) => workspace.isCurrent)

/**
 * Returns whether the path is a library's folder. The window names libraries by their folders, and must not be able to
 * pass any other.
 */
export const isLibrary = (path: string): boolean =>
  path === defaultLibraryPath() || readWorkspaceList().some((workspace) => workspace.path === path)

type ListChange = (workspaces: WorkspaceRecord[]) => WorkspaceRecord[] | Promise<WorkspaceRecord[]>

/**
 * Reads, changes and writes in one step, and returns the new list. `change` also gets the workspaces whose folder is
 * missing.
 */
export async function updateWorkspaceList(change: ListChange): Promise<WorkspaceRecord[]> {
  const path = workspaceListPath()
  const changeList = async (list: WorkspaceRecord[]) => {
    await ensureFolder(dirname(path))
    return change(list)
  }
  const workspaces = await updateJson<WorkspaceRecord[]>(path, [], changeList, 0, async () => {
    if (existsSync(path) && !readWorkspaceRecords(path)) await putAside(path)
    return loadWorkspaces()
  })
  await storeLastGood(workspaces)
  events.emit('change', workspaces)
  return workspaces
}

/** Returns the list with this workspace as the only current one. */
export const withCurrent = (workspaces: WorkspaceRecord[], workspaceId: string): WorkspaceRecord[] =>
  workspaces.map((workspace) => ({ ...workspace, isCurrent: workspace.workspaceId === workspaceId }))

/**
 * Makes another library current when the current one is missing, as on an unplugged drive. Only the start of the host
 * does this: a window that already shows the lists of the missing library would store them in the other one.
 */
export async function switchFromMissingLibrary(): Promise<void> {
  if (isLibraryThereSync(getWorkspaceLibraryPath())) return
  const missing = findCurrentWorkspace()
  const next = readWorkspaceList().find(({ path }) => isLibraryThereSync(path))
  if (!next) return
  // The change is queued before anything is awaited, so that all later reads wait for it.
  await updateWorkspaceList((workspaces) => withCurrent(workspaces, next.workspaceId))
  startFallback = missing && { missing, opened: next }
}

let startFallback: WorkspaceFallback | undefined

/**
 * Returns the result of `switchFromMissingLibrary`, once. The window asks for it, because it doesn't exist yet when the
 * switch happens and can't be notified.
 */
export function takeStartFallback(): WorkspaceFallback | undefined {
  const fallback = startFallback
  startFallback = undefined
  return fallback
}

/** Returns the current library after all pending changes, which may make another workspace current. */
export async function currentLibrary(): Promise<string> {
  await settled(workspaceListPath())
  return getWorkspaceLibraryPath()
}

export async function currentWorkspace(): Promise<WorkspaceRecord | undefined> {
  await settled(workspaceListPath())
  return findCurrentWorkspace()
}

const events = new Emitter<{ change: WorkspaceRecord[] }>()

/** Returns a function that removes the listener. */
export const onWorkspaceListChange = (listener: (workspaces: WorkspaceRecord[]) => void) =>
  events.on('change', listener)
