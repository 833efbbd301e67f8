// Each workspace is a library folder on disk, and one of them is current.
import { readdir, readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { countBy } from 'es-toolkit'
import { isRecord, textOf } from '../../../base/values'
import type { WorkspaceRecord } from '../../../bridge/records'
import {
  appLogger,
  createDefaultWorkspace,
  defaultLibraryPath,
  ensureFolder,
  entryOf,
  type Handlers,
  isStrictlyInside,
  parseJson,
  pathExists,
  takeWorkspaceListRepair,
} from '../../host'
import { eraseLibrary } from '../disk/erase'
import { readFileIndexIn, requireAbsolute } from '../disk/files'
import { forgetLibrary } from '../lists/shared-files'
import { dropLedgers } from '../sync/state-files'
import { runLibraryJob } from './library-jobs'
import {
  getCurrentWorkspaceRecord,
  listWorkspaces,
  readWorkspaces,
  takeStartFallback,
  updateWorkspaceList,
  withCurrent,
  withFolder,
} from './workspace-list'

export const workspaceListRequests = {
  'workspace.getWorkspace': listWorkspaces,
  'workspace.getCurrentWorkspace': getCurrentWorkspaceRecord,
  'workspace.takeStartFallback': takeStartFallback,
  'workspace.takeListRepair': takeWorkspaceListRepair,
  'workspace.saveWorkspace': saveWorkspace,
  'workspace.deleteWorkspace': deleteWorkspace,
  'workspace.checkSubFolder': (parent, path, countEqual = false) =>
    parent === path ? countEqual : isStrictlyInside(parent, path),
} satisfies Handlers

async function saveWorkspace(workspace: WorkspaceRecord) {
  const { workspaceId, isCurrent } = workspace
  if (!workspaceId?.trim()) throw new Error('A workspace needs an id')
  let existWorkspace: WorkspaceRecord | undefined
  const workspaceData = await updateWorkspaceList(async (workspaces) => {
    const position = workspaces.findIndex((one) => one.workspaceId === workspaceId)
    if (position === -1) {
      const path = await newLibraryPath(workspace)
      existWorkspace = workspaces.find((one) => one.path === path)
      if (existWorkspace) return workspaces
      const isAdded = (await readdir(path).catch(() => [])).length > 0
      await ensureLibraryFolder(path)
      const id = await findCarriedId(path, workspaces)
      workspaces.push({ ...workspace, path, workspaceId: id ?? workspaceId, ...(isAdded && { isAdded }) })
      return isCurrent ? withCurrent(workspaces, id ?? workspaceId) : workspaces
    }
    workspaces[position] = workspace
    return isCurrent ? withCurrent(workspaces, workspaceId) : workspaces
  })
  return existWorkspace
    ? { success: false as const, message: 'workspace already exist', existWorkspace }
    : { success: true as const, workspaceData }
}

/**
 * The record of a new workspace has the path of the folder in which its library will be created, or of an existing
 * library, as from another computer.
 */
async function newLibraryPath({ path, name }: WorkspaceRecord): Promise<string> {
  const chosen = resolve(requireAbsolute(path))
  const isLibrary = chosen.endsWith('.library') || (await listsDocuments(chosen))
  return isLibrary ? chosen : `${entryOf(chosen, name)}.library`
}

/** Other programs have a "file.json" too. Their folder must not become a library, which is deleted with its workspace. */
async function listsDocuments(folder: string): Promise<boolean> {
  const list = await readFile(join(folder, 'file.json'))
    .then(parseJson)
    .catch(() => undefined)
  return Array.isArray(list) && (!list.length || list.some((record) => isRecord(record) && record.fileId))
}

/** Returns the workspace id that most documents of an existing library carry, unless another workspace has it. */
async function findCarriedId(library: string, workspaces: WorkspaceRecord[]): Promise<string | undefined> {
  const index = await readFileIndexIn(library).catch((error) => {
    appLogger.warn('The documents of an added library cannot be read:', error)
    return []
  })
  const counts = countBy(index, ({ workspaceId }) => textOf(workspaceId))
  const [id] = Object.entries(counts).toSorted(([, a], [, b]) => b - a)[0] ?? []
  return id && workspaces.every(({ workspaceId }) => workspaceId !== id) ? id : undefined
}

/** Returns the workspaces that remain, or false after any failure. */
async function deleteWorkspace(workspace: WorkspaceRecord): Promise<WorkspaceRecord[] | false> {
  try {
    const workspaces = await readWorkspaces()
    const deleted = findWorkspace(workspaces, workspace)
    if (deleted?.path !== workspace.path) throw new Error(`"${workspace.path}" is no workspace's library`)
    const others = workspaces.filter((one) => one !== deleted)
    const otherLibraries = others.map(({ path }) => path)
    await runLibraryJob(deleted.path, 'deletion', async () => {
      // If only some documents can be deleted, a sync with a ledger would delete them on the server too.
      await dropLedgers(deleted.path)
      await eraseLibrary(deleted.path, otherLibraries)
    })
    await forgetLibrary(deleted.path)
    return await updateWorkspaceList((list) => withoutWorkspace(list, workspace))
  } catch (error) {
    appLogger.error('Failed to delete a workspace:', error)
    return false
  }
}

/** The default workspace gets a new id on each read until the list is stored, so it may only be found by its path. */
const findWorkspace = (workspaces: WorkspaceRecord[], { workspaceId, path }: WorkspaceRecord) =>
  workspaces.find((one) => one.workspaceId === workspaceId) ?? workspaces.find((one) => one.path === path)

async function withoutWorkspace(workspaces: WorkspaceRecord[], workspace: WorkspaceRecord) {
  const deleted = findWorkspace(workspaces, workspace)
  const rest = workspaces.filter((one) => one !== deleted)
  if (rest.some((one) => one.isCurrent)) return rest
  const [next] = await withFolder(rest)
  if (next) return withCurrent(rest, next.workspaceId)
  await ensureLibraryFolder(defaultLibraryPath())
  const listed = rest.find(({ path }) => path === defaultLibraryPath())
  if (listed) return withCurrent(rest, listed.workspaceId)
  return [...rest, createDefaultWorkspace(defaultLibraryPath())]
}

async function ensureLibraryFolder(path: string) {
  if (!(await pathExists(path))) await forgetLibrary(path)
  await ensureFolder(path)
}
