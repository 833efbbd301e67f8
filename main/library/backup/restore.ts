// Brings a full backup back to the paths that it has recorded. No file and no workspace is removed.
import { readFile } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { messageOf } from '../../../base/values'
import type { BackupResult, WorkspaceRecord } from '../../../bridge/records'
import { getAppPaths, isStrictlyInside, parseJson, pathExists, readWorkspaceList } from '../../host'
import { isLibraryList, libraryLists } from '../disk/files'
import { dropLedgers } from '../sync/state-files'
import { runLibraryJob } from '../workspaces/library-jobs'
import { isLibrary, updateWorkspaceList, withFolder } from '../workspaces/workspace-list'
import { listBackup, readBackupWorkspaces } from './backup-folder'
import { PLUGIN_DATA, SIVU_DATA, workspaceOfFolder } from './backup-names'
import { libraryContent } from './folder-copy'
import { restoreFolder } from './restore-folder'
import { restorePluginData, restoreSivuData } from './restore-user-data'
import { WorkspaceTally } from './workspace-tally'

export async function restoreBackup(backup: string): Promise<BackupResult> {
  try {
    if (!(await pathExists(backup))) return { success: false, message: 'backup.error.path_not_found' }
    return await restoreAll(backup)
  } catch (error) {
    return { success: false, message: 'backup.error.restore_failed', error: messageOf(error) }
  }
}

async function restoreAll(backup: string): Promise<BackupResult> {
  const { workspaceFolders, hasPluginData } = await listBackup(backup)
  if (!workspaceFolders.length) return { success: false, message: 'backup.error.no_valid_backup' }
  const tally = new WorkspaceTally(workspaceFolders.length)
  const listed = await tally.attempt('Failed to read backup workspace.json', () =>
    readBackupWorkspaces(backup),
  )

  const present = await withFolder(readWorkspaceList())
  const restored: WorkspaceRecord[] = []
  for (const folder of workspaceFolders) {
    const recorded = workspaceOfFolder(folder, listed ?? [], workspaceFolders)
    if (!recorded) {
      tally.skip(`Workspace not found in backup workspace.json: ${folder}`)
      continue
    }
    const entry = atPresentPath(recorded, present)
    const restore = () => restoreLibrary(join(backup, folder), entry.path)
    if (await tally.process(`Failed to restore workspace: ${folder}`, restore)) restored.push(entry)
  }

  if (restored.length) {
    await tally.attempt('Failed to merge workspace.json', () =>
      updateWorkspaceList((workspaces) => mergeWorkspaces(workspaces, restored)),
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

/** A workspace that has moved is restored where it is now: documents find their library by its id, so two can't share one. */
function atPresentPath(recorded: WorkspaceRecord, present: WorkspaceRecord[]): WorkspaceRecord {
  const { path } = present.find(({ workspaceId }) => workspaceId === recorded.workspaceId) ?? recorded
  return { ...recorded, path }
}

async function restoreLibrary(source: string, library: string) {
  if (!isLibrary(library) && !mayBecomeLibrary(library)) throw new Error(`"${library}" is no library folder`)
  await runLibraryJob(library, 'restore', () =>
    restoreFolder({
      source,
      target: library,
      root: library,
      filter: libraryContent,
      async beforeMoving(staging, files) {
        for (const name of files.filter(isLibraryList)) await checkList(staging, name)
        // Before the files move, because a kill may come at any time. A sync without a ledger loses nothing.
        await dropLedgers(library)
      },
    }),
  )
}

/** Folders inside the plugin folder are loaded as code. */
const mayBecomeLibrary = (path: string) =>
  isAbsolute(path) && path.endsWith('.library') && !isStrictlyInside(getAppPaths().aiPlugin.path, path)

/** Not through `readJson`, which would put a damaged list aside. */
async function checkList(folder: string, name: string) {
  const bytes = await readFile(join(folder, name))
  try {
    const content = await parseJson(bytes)
    if (libraryLists[name] && content !== null && !Array.isArray(content)) throw new Error('It holds no list')
  } catch (cause) {
    throw new Error(`${name} is damaged: ${messageOf(cause)}`, { cause })
  }
}

async function mergeWorkspaces(local: WorkspaceRecord[], restored: WorkspaceRecord[]) {
  // An entry whose drive is unplugged stays, unless that workspace has just come back in another place.
  const present = await withFolder(local)
  const merged = local.filter(
    (one) => present.includes(one) || !restored.some(({ workspaceId }) => workspaceId === one.workspaceId),
  )
  for (const entry of restored) {
    const same = merged.find(({ path }) => path === entry.path)
    if (same) merged[merged.indexOf(same)] = { ...entry, isCurrent: same.isCurrent }
    else merged.push(entry)
  }
  const hasCurrent = merged.some(({ isCurrent }) => isCurrent)
  return hasCurrent ? merged : merged.map((one, index) => ({ ...one, isCurrent: index === 0 }))
}
