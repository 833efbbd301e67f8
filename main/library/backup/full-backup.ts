// Copies everything that a restore needs: whole libraries, the settings and the plugins' configuration.
import { join } from 'node:path'
import { partition } from 'es-toolkit'
import type { BackupResult, WorkspaceRecord } from '../../../bridge/records'
import { ensureFolder, getAppPaths, pathExists, settingsPath, settled } from '../../host'
import { isLibraryList } from '../lists/library-lists'
import { runLibraryJob } from '../workspaces/library-jobs'
import { UNPACKED_PACKAGES } from '../workspaces/workspace-package'
import { PLUGIN_DATA, SIVU_DATA } from './backup-names'
import { refuseOverlap, withBackupTarget, workspaceFolder } from './backup-target'
import {
  copyFiles,
  createFolders,
  type Filter,
  findChanges,
  isSameFile,
  libraryContent,
  PRIVATE_FILE,
  PRIVATE_FOLDER,
  pluginConfigFiles,
  setRights,
  statsOf,
} from './folder-copy'
import { WorkspaceTally } from './workspace-tally'

/** The user may change the library all the time, but the backup has to end. */
const MAX_PASSES = 3

export const backupAll = (workspaces: WorkspaceRecord[]): Promise<BackupResult> =>
  withBackupTarget(workspaces, async (target) => {
    const { sivuData, aiPlugin } = getAppPaths()
    await refuseOverlap(sivuData.path, join(target, SIVU_DATA))
    const tally = new WorkspaceTally(workspaces.length)

    for (const workspace of workspaces) {
      const library = workspace.path.trim()
      const backUp = () => copyLibrary(library, workspaceFolder(target, workspace, workspaces))
      if (await pathExists(library))
        await tally.process(`Failed to backup workspace: ${workspace.path}`, () =>
          runLibraryJob(library, 'backup', backUp),
        )
      else tally.skip(`Workspace path not found: ${workspace.path}`)
    }

    await settled(settingsPath())
    await copyFolder(sivuData.path, join(target, SIVU_DATA), (_, path) => path !== UNPACKED_PACKAGES)
    await tally.attempt('Failed to backup plugin config files', async () => {
      await ensureFolder(join(target, PLUGIN_DATA))
      if (aiPlugin.exist) await copyFolder(aiPlugin.path, join(target, PLUGIN_DATA), pluginConfigFiles)
    })

    return tally.toResult({
      none: 'backup.error.no_workspaces_backed_up',
      partial: 'backup.success.partial_workspaces_completed',
      all: 'backup.success.all_workspaces_completed',
    })
  })

/** Copies the lists in the root last, so that they name no document that the copy lacks. */
async function copyLibrary(library: string, copy: string) {
  await refuseOverlap(library, copy)
  const index = join(library, 'file.json')
  for (let pass = 1; ; pass++) {
    const before = await statsOf(index)
    const { newFolders, files } = await findChanges(library, copy, libraryContent)
    const [lists, documents] = partition(files, ({ path }) => isLibraryList(path))
    await createPrivateFolders(copy, newFolders)
    await copyFiles(library, copy, documents, PRIVATE_FILE)
    const after = await statsOf(index)
    const mayListNewDocuments = after && !(before && isSameFile(before, after))
    if (!mayListNewDocuments || pass === MAX_PASSES) return copyFiles(library, copy, lists, PRIVATE_FILE)
  }
}

async function copyFolder(source: string, copy: string, filter: Filter) {
  const { newFolders, files } = await findChanges(source, copy, filter)
  await createPrivateFolders(copy, newFolders)
  await copyFiles(source, copy, files, PRIVATE_FILE)
}

/**
 * Only the owner may read a backup, because it holds keys and passwords. The folders of older backups were open to all
 * users, so their rights are set too.
 */
async function createPrivateFolders(copy: string, newFolders: string[]) {
  await createFolders(copy, newFolders)
  for (const folder of new Set(['', ...newFolders])) await setRights(join(copy, folder), PRIVATE_FOLDER)
}
