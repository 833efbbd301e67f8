// Finds the folder that the settings name for backups, and the place of each workspace in it.
import { existsSync } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { BackupResult, WorkspaceRecord } from '../../../bridge/records'
import { isStrictlyInside, pathExists, readSetting, readWorkspaceList } from '../../host'
import { type NamedWorkspace, workspaceFolderName } from './backup-names'

/** Runs a backup, unless its folder is missing or there are no workspaces. */
export async function withBackupTarget(
  workspaces: WorkspaceRecord[],
  backUp: (target: string) => Promise<BackupResult>,
): Promise<BackupResult> {
  const target = readSetting('backup')?.targetPath
  if (!target || !(await pathExists(target)))
    return { success: false, message: 'backup.error.path_not_found' }
  if (!workspaces.length) return { success: false, message: 'backup.error.no_workspaces' }
  return backUp(target)
}

/**
 * Returns the workspace's folder in the backup. All stored workspaces count when names are given out, including those
 * on unplugged drives.
 */
export function workspaceFolder(
  target: string,
  workspace: NamedWorkspace,
  given: readonly NamedWorkspace[],
  suffix = '',
): string {
  const pathOf = (name: string) => join(target, name + suffix)
  const all = [...readWorkspaceList(), ...given]
  return pathOf(workspaceFolderName(workspace, all, (name) => existsSync(pathOf(name))))
}

/** Throws when one folder lies inside the other. A copy inside its own source would be copied again by each backup. */
export async function refuseOverlap(source: string, copy: string) {
  const from = await realpath(source)
  const to = (await pathExists(copy))
    ? await realpath(copy)
    : join(await realpath(dirname(copy)), basename(copy))
  if (from === to || isStrictlyInside(from, to))
    throw new Error(`The backup folder lies inside "${source}", which is to be copied`)
  if (isStrictlyInside(to, from)) throw new Error(`"${source}" lies inside the folder of its own backup`)
}
