// The list of workspaces: which libraries there are, and which one is current.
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

/** All that are stored. */
export async function readWorkspaces(): Promise<WorkspaceRecord[]> {
  await settled(workspaceListPath())
  return loadWorkspaces()
}

const loadWorkspaces = () => (existsSync(workspaceListPath()) ? parseWorkspaceList() : [defaultWorkspace()])

/** Workspaces whose library folder is there. */
export const listWorkspaces = async (): Promise<WorkspaceRecord[]> => withFolder(await readWorkspaces())

/** Workspaces whose folder is missing stay in the file: it may lie on a drive that comes back. */
export async function withFolder(workspaces: WorkspaceRecord[]): Promise<WorkspaceRecord[]> {
  const exist = await Promise.all(workspaces.map(({ path }) => isLibraryThere(path)))
  return workspaces.filter((_, index) => exist[index])
}

/**
 * Also when its folder is missing: no other library may pass for it. Without a current workspace, a record for the
 * default library, which is stored nowhere.
 */
export const getCurrentWorkspaceRecord = async (): Promise<WorkspaceRecord> =>
  (await readWorkspaces()).find((workspace) => workspace.isCurrent) ?? defaultWorkspace()

/** As it is stored, whether its folder is there or not. */
export const findCurrentWorkspace = (): WorkspaceRecord | undefined =>
  loadWorkspaces().find((workspace) => workspace.isCurrent)

/** Pages name libraries by their folder; no other folder is taken for one. */
export const isLibrary = (path: string): boolean =>
  path === defaultLibraryPath() || readWorkspaceList().some((workspace) => workspace.path === path)

type ListChange = (workspaces: WorkspaceRecord[]) => WorkspaceRecord[] | Promise<WorkspaceRecord[]>

/** Reads, changes and writes in one step; returns the new list. The change sees workspaces without a folder too. */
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

/** Exactly this one is current afterwards. */
export const withCurrent = (workspaces: WorkspaceRecord[], workspaceId: string): WorkspaceRecord[] =>
  workspaces.map((workspace) => ({ ...workspace, isCurrent: workspace.workspaceId === workspaceId }))

/**
 * When the current library is missing, as on an unplugged drive, the next one becomes current. Only the host's start
 * does this: a window that shows lists of the missing library would store them in the other one.
 */
export async function leaveMissingLibrary(): Promise<void> {
  if (isLibraryThereSync(getWorkspaceLibraryPath())) return
  const missing = findCurrentWorkspace()
  const next = readWorkspaceList().find(({ path }) => isLibraryThereSync(path))
  if (!next) return
  // Asked for at once, so that the reads that come after this one wait for it.
  await updateWorkspaceList((workspaces) => withCurrent(workspaces, next.workspaceId))
  startFallback = missing && { missing, opened: next }
}

let startFallback: WorkspaceFallback | undefined

/** Returns what `leaveMissingLibrary` has done, once: no page exists yet that a push could reach. */
export function takeStartFallback(): WorkspaceFallback | undefined {
  const fallback = startFallback
  startFallback = undefined
  return fallback
}

/** For reads: another workspace may be about to become the current one. */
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
