// Creates the missing folders of the user's data at each start.
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type { WorkspaceListRepair, WorkspaceRecord } from '../../../bridge/records'
import { appLogger } from '../diagnostics/logger'
import { defaultLibraryPath, getAppPaths, lastGoodWorkspaceListPath, workspaceListPath } from '../paths'
import { ensureFolder, putAside, writeJson } from '../store/json-file'
import { forgetUsedLibrary } from '../used-libraries'
import { createUuid } from '../uuid'
import { readWorkspaceRecords } from '../workspace-records'

/** Throws when a folder can't be created, because the application can't work without it. */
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
    // Another library may be on a drive that isn't mounted. An empty folder in its place would look like that library.
    if (exist || (name === 'library' && path !== defaultLibraryPath())) continue
    console.log(`create ${name} folder`, path)
    await ensureFolder(path)
    if (name === 'library') await forgetUsedLibrary(path)
  }
  await initWorkspaceList(folders.library.path)
}

/** Replaces a missing or damaged list by its last good copy, or else by a list with only the default library. */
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

async function storeWorkspaceList(workspaces: WorkspaceRecord[]) {
  await writeJson(workspaceListPath(), workspaces)
  await storeLastGood(workspaces)
}

export const storeLastGood = (workspaces: WorkspaceRecord[]) =>
  writeJson(lastGoodWorkspaceListPath(), workspaces)

let listRepair: WorkspaceListRepair | undefined

/**
 * Returns how the start repaired a damaged list, but only once. The page asks, because it loads too late for a push.
 */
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
