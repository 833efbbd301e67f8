// Restores a full backup to the recorded paths. It removes no file and no workspace.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../base/values'
import type { BackupResult, ChosenFolders, WorkspaceRecord } from '../../../bridge/records'
import { defaultLibraryPath, parseJson, pathExists, readWorkspaceList } from '../../host'
import { isPlaceForChosenLibrary } from '../foreign/library-place'
import { isLastGoodCopy } from '../lists/last-good'
import { isLibraryList, libraryLists, listNameOf } from '../lists/library-lists'
import { dropLedgers } from '../sync/state-files'
import { runLibraryJob } from '../workspaces/library-jobs'
import { isLibrary, updateWorkspaceList, withCurrent, withFolder } from '../workspaces/workspace-list'
import { listBackup, readBackupWorkspaces } from './backup-folder'
import { PLUGIN_DATA, SIVU_DATA, workspaceOfFolder } from './backup-names'
import { libraryContent } from './folder-copy'
import { restoreFolder } from './restore-folder'
import { findPlace, isDefaultLibraryUnused } from './restore-places'
import { restorePluginData, restoreSivuData } from './restore-user-data'
import { WorkspaceTally } from './workspace-tally'

export async function restoreBackup(backup: string, chosen?: ChosenFolders): Promise<BackupResult> {
  try {
    if (!(await pathExists(backup))) return { success: false, message: 'backup.error.path_not_found' }
    return await restoreAll(backup, chosen)
  } catch (error) {
    return { success: false, message: 'backup.error.restore_failed', error: messageOf(error) }
  }
}

async function restoreAll(backup: string, chosen?: ChosenFolders): Promise<BackupResult> {
  const { workspaceFolders, hasPluginData } = await listBackup(backup)
  if (!workspaceFolders.length) return { success: false, message: 'backup.error.no_valid_backup' }
  const tally = new WorkspaceTally(workspaceFolders.length)
  const listed = await tally.attempt('Failed to read backup workspace.json', () =>
    readBackupWorkspaces(backup),
  )

  const workspaces = { backedUp: listed ?? [], local: readWorkspaceList() }
  const isFirstUse = await isDefaultLibraryUnused()
  const restored: WorkspaceRecord[] = []
  for (const folder of workspaceFolders) {
    const recorded = workspaceOfFolder(folder, workspaces.backedUp, workspaceFolders)
    if (!recorded) {
      tally.skip(`Workspace not found in backup workspace.json: ${folder}`)
      continue
    }
    await tally.process(`Failed to restore workspace: ${folder}`, async () => {
      const { path, missingPath } = await findPlace(recorded, folder, workspaces, chosen)
      if (missingPath) throw new Error(`"${missingPath}" is missing. Is its drive connected?`)
      if (!path) throw new Error(`"${recorded.path}" is no place for a library`)
      await restoreLibrary(join(backup, folder), path)
      restored.push({ ...recorded, path })
    })
  }

  if (restored.length) {
    await tally.attempt('Failed to merge workspace.json', () =>
      updateWorkspaceList((local) => mergeWorkspaces(local, restored, isFirstUse)),
    )
    await tally.attempt('Failed to restore SivuData', () => restoreSivuData(join(backup, SIVU_DATA)))
    if (hasPluginData)
      await tally.attempt('Failed to restore PluginData', () => restorePluginData(join(backup, PLUGIN_DATA)))
  }
  return tally.toResult({
    none: 'backup.error.no_workspaces_restored',
    partial: 'backup.success.partial_restore_completed',
    all: 'backup.success.all_workspaces_restored',
  })
}

async function restoreLibrary(source: string, library: string) {
  await runLibraryJob(library, 'restore', () =>
    restoreFolder({
      source,
      target: library,
      root: library,
      // A repair would use the copies without a check. This computer makes its own.
      filter: (entry, path) => libraryContent(entry, path) && !isLastGoodCopy(entry.name),
      async beforeMoving(staging, files) {
        // A link may have taken the place of a folder since the path was checked.
        if (!isLibrary(library) && !(await isPlaceForChosenLibrary(library)))
          throw new Error(`"${library}" is no place for a library`)
        for (const name of files.filter(isLibraryList)) await checkList(staging, name)
        // The ledgers must go before the files are moved, because the host may be killed at any time. A sync without a
        // ledger loses nothing.
        await dropLedgers(library)
      },
    }),
  )
}

/** Throws for a damaged list. `readJson` isn't used, because it would put the list aside. */
async function checkList(folder: string, name: string) {
  const bytes = await readFile(join(folder, name))
  try {
    const content = await parseJson(bytes)
    if (libraryLists[listNameOf(name) ?? ''] && content !== null && !Array.isArray(content))
      throw new Error('It holds no list')
  } catch (cause) {
    throw new Error(`${name} is damaged: ${messageOf(cause)}`, { cause })
  }
}

/** `isFirstUse` tells whether the default library had no content before the restore. */
async function mergeWorkspaces(local: WorkspaceRecord[], restored: WorkspaceRecord[], isFirstUse: boolean) {
  // A workspace on an unplugged drive stays listed, unless it has just been restored to another place.
  const present = await withFolder(local)
  const merged = local.filter(
    (one) => present.includes(one) || !restored.some(({ workspaceId }) => workspaceId === one.workspaceId),
  )
  for (const entry of restored) {
    const same = merged.find(({ path }) => path === entry.path)
    // A backup must not change the server with which this computer syncs a library.
    const webdavConfig = same?.webdavConfig ?? entry.webdavConfig
    if (same)
      merged[merged.indexOf(same)] = {
        ...entry,
        ...(webdavConfig && { webdavConfig }),
        ...(same.isAdded && { isAdded: true }),
      }
    else merged.push(entry)
  }

  const shown = local.find(({ isCurrent }) => isCurrent)
  const stillShown = merged.find((one) => one.workspaceId === shown?.workspaceId || one.path === shown?.path)
  const backupsCurrent = restored.find(({ isCurrent }) => isCurrent)
  // On a new computer, the user would otherwise see the empty default library instead of the restored documents.
  const isNothingShown = isFirstUse && shown?.path === defaultLibraryPath()
  const current = isNothingShown
    ? (backupsCurrent ?? restored[0])
    : (stillShown ?? backupsCurrent ?? merged[0])
  return withCurrent(merged, current?.workspaceId ?? '')
}
