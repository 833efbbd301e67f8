// The folders of the user's data. Those that have gone missing come back at each start.
import { dirname } from 'node:path'
import type { WorkspaceRecord } from '../../../bridge/records'
import { appLogger } from '../diagnostics/logger'
import { defaultLibraryPath, getAppPaths, workspaceListPath } from '../paths'
import { ensureFolder, readJson, writeJson } from '../store/json-file'
import { createUuid } from '../uuid'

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
  }
  await initWorkspaceList(folders.library.path)
}

async function initWorkspaceList(library: string) {
  const path = workspaceListPath()
  await ensureFolder(dirname(path))
  if (!(await readWorkspaces(path))) await writeJson(path, [createDefaultWorkspace(library)])
}

/** Undefined for a damaged list too. It is kept aside, and the libraries that it named can be added again. */
const readWorkspaces = (path: string) =>
  readJson<WorkspaceRecord[] | undefined>(path, undefined).catch((error) => {
    if (!(error instanceof SyntaxError)) throw error
    appLogger.error(`${path} is damaged and was kept aside`)
    return undefined
  })

export const createDefaultWorkspace = (path: string): WorkspaceRecord => ({
  workspaceId: createUuid(),
  name: 'SIVU AI',
  path,
  icon: '',
  describe: 'default workspace',
  isCurrent: true,
})
