// The folders of the user's data. Those that have gone missing come back at each start.
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type { WorkspaceListRepair, WorkspaceRecord } from '../../../bridge/records'
import { appLogger } from '../diagnostics/logger'
import { defaultLibraryPath, getAppPaths, lastGoodWorkspaceListPath, workspaceListPath } from '../paths'
import { ensureFolder, putAside, writeJson } from '../store/json-file'
import { forgetUsedLibrary } from '../used-libraries'
import { createUuid } from '../uuid'
import { readWorkspaceRecords } from '../workspace-records'

/** Fails when a folder cannot be created: without its folders the application cannot work. */
export async function initAppFolders() {
  try {
    await createMissingFolders()
  } catch (error) {
    appLogger.error('createAppFolder', error)
    throw error
  }
}

async function createMissingFolders() {
  const { basePath: _, ...folders } = getAppPaths()
  for (const [name, { path, exist }] of Object.entries(folders)) {
    // Any other library may lie on a drive that is not mounted; an empty folder in its place would pass for it.
    if (exist || (name === 'library' && path !== defaultLibraryPath())) continue
    console.log(`create ${name} folder`, path)
    await ensureFolder(path)
    if (name === 'library') await forgetUsedLibrary(path)
  }
  await initWorkspaceList(folders.library.path)
}

/** Without a good list, the default library gets one; others can be added again. */
async function initWorkspaceList(library: string) {
  const path = workspaceListPath()
  await ensureFolder(dirname(path))
  const stored = readWorkspaceRecords(path)
  if (stored?.length) return storeLastGood(stored)
  const lastGood = readWorkspaceRecords(lastGoodWorkspaceListPath())
  if (existsSync(path)) {
    listRepair = { copy: await putAside(path), hasLastGood: Boolean(lastGood?.length) }
    appLogger.error(`${path} is damaged and was kept aside`)
  }
  await storeWorkspaceList(lastGood?.length ? lastGood : [createDefaultWorkspace(library)])
}

export async function storeWorkspaceList(workspaces: WorkspaceRecord[]) {
  await writeJson(workspaceListPath(), workspaces)
  await storeLastGood(workspaces)
}

export const storeLastGood = (workspaces: WorkspaceRecord[]) =>
  writeJson(lastGoodWorkspaceListPath(), workspaces)

let listRepair: WorkspaceListRepair | undefined

/** Returns what the start did about a damaged list of workspaces, once: no page existed then that a push could reach. */
export function takeWorkspaceListRepair(): WorkspaceListRepair | undefined {
  const repair = listRepair
  listRepair = undefined
  return repair
}

export const createDefaultWorkspace = (path: string): WorkspaceRecord => ({
  workspaceId: createUuid(),
  name: 'SIVU AI',
  path,
  icon: '',
  describe: 'default workspace',
  isCurrent: true,
})
