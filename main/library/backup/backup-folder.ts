// Reads a backup folder. It may come from a stranger, so nothing in it is trusted.
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { messageOf } from '../../../base/values'
import type { BackupTypeInfo, ChosenFolders, WorkspaceRecord } from '../../../bridge/records'
import { parseSettings, pathExists, readSetting } from '../../host'
import { findNewAddresses, hasServices, hostOf } from '../foreign/foreign-services'
import { restoredSettings } from '../foreign/foreign-settings'
import { listWorkspaces, readWorkspaces } from '../workspaces/workspace-list'
import { isWorkspaceFolderName, PLUGIN_DATA, SIVU_DATA, workspaceOfFolder } from './backup-names'
import { findPlace } from './restore-places'
import { readServiceFile, SERVICE_FILE } from './restore-user-data'

/**
 * Id, name and path are required, and the id must not be blank. The other listed fields fall back
 * to a default when they are missing or of the wrong type, and unknown fields are kept.
 */
const workspaceSchema = z.looseObject({
  workspaceId: z.string().refine((id) => id.trim()),
  name: z.string(),
  path: z.string(),
  icon: z.string().catch(''),
  describe: z.string().catch(''),
  isCurrent: z.boolean().catch(false),
})

/**
 * Describes a backup before it is restored, without writing anything here. Failures become an
 * answer with success set to false, so callers needn't catch them.
 */
export async function checkBackupType(backup: string, chosen?: ChosenFolders): Promise<BackupTypeInfo> {
  try {
    if (!(await pathExists(backup))) return { success: false, message: 'backup.error.path_not_found' }
    // The folder names are only used in here. The remaining flags go into the answer as they are.
    const { workspaceFolders, ...content } = await listBackup(backup)
    // A single workspace folder is enough to count as a full backup.
    const isFullBackup = workspaceFolders.length > 0
    return {
      success: true,
      isFullBackup,
      workspaceCount: workspaceFolders.length,
      workspaceNames: await namesOfWorkspaces(backup, workspaceFolders),
      places: await placesOfWorkspaces(backup, workspaceFolders, chosen),
      newServers: await findNewServers(backup),
      ...content,
      message: isFullBackup ? 'backup.info.full_backup_detected' : 'backup.info.files_backup_detected',
    }
  } catch (error) {
    return { success: false, message: 'backup.error.check_backup_type_failed', error: messageOf(error) }
  }
}

/**
 * Sorts the top level of the backup by folder names. Files are ignored, and so are symbolic links,
 * because a directory entry for a link doesn't count as a directory.
 */
export async function listBackup(backup: string) {
  const entries = await readdir(backup, { withFileTypes: true })
  const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name)
  return {
    workspaceFolders: folders.filter(isWorkspaceFolderName),
    hasSivuData: folders.includes(SIVU_DATA),
    hasPluginData: folders.includes(PLUGIN_DATA),
  }
}

/** Returns an empty list when the backup has none. Throws when its list can't be read. */
export async function readBackupWorkspaces(backup: string): Promise<WorkspaceRecord[]> {
  const path = join(backup, SIVU_DATA, 'workspace/workspace.json')
  if (!(await pathExists(path))) return []
  const list: unknown = JSON.parse(await readFile(path, 'utf8'))
  if (!Array.isArray(list)) throw new TypeError('A list was expected')
  // Each entry is judged by itself: an invalid one has no data and is left out, while the others
  // stay.
  return list.flatMap((entry) => workspaceSchema.safeParse(entry).data ?? [])
}

/**
 * Returns the present names of the workspaces. If the backup's list doesn't name all of them, returns the names of
 * their folders.
 */
async function namesOfWorkspaces(backup: string, folders: string[]): Promise<string[]> {
  // A damaged list counts as an empty one here, so the names of the folders are shown instead of
  // an error.
  const listed = await readBackupWorkspaces(backup).catch(() => [])
  const entries = folders.flatMap((folder) => workspaceOfFolder(folder, listed, folders) ?? [])
  // All or nothing: if two of three folders are found in the list, all three are shown by their
  // folder names.
  if (entries.length < folders.length) return folders
  const current = await listWorkspaces()
  // A workspace that still exists here under the same id is shown by its present name, not by the
  // one it had in the backup.
  return entries.map((entry) => (current.find((one) => one.workspaceId === entry.workspaceId) ?? entry).name)
}

/**
 * Folders that the backup's list doesn't explain have no place, so the result can be shorter than
 * the list of folders.
 */
async function placesOfWorkspaces(backup: string, folders: string[], chosen?: ChosenFolders) {
  const listed = await readBackupWorkspaces(backup).catch(() => [])
  const workspaces = { backedUp: listed, local: await readWorkspaces() }
  const places = folders.map((folder) => {
    const recorded = workspaceOfFolder(folder, listed, folders)
    // Gives either undefined or what findPlace returns, and Promise.all below accepts both.
    return recorded && findPlace(recorded, folder, workspaces, chosen)
  })
  return (await Promise.all(places)).filter((place) => place !== undefined)
}

/**
 * Returns the hosts to which restored services and sync accounts would connect, without those that are in use already.
 */
async function findNewServers(backup: string): Promise<string[]> {
  // A missing or unreadable settings file is parsed as an empty text, so it adds no servers and
  // doesn't stop the check.
  const settings = parseSettings(
    await readFile(join(backup, SIVU_DATA, 'setting.json'), 'utf8').catch(() => ''),
  )
  const theirs = await readServiceFile(join(backup, PLUGIN_DATA, SERVICE_FILE))
  // Without a path, this reads the services in use here, to compare with those of the backup.
  const present = await readServiceFile()
  const { webdav } = restoredSettings(settings ?? {}, readSetting(), hasServices(present))
  // Compares by identity: if the restored settings hold the very list that is in use, no accounts
  // are added. A different list counts with all its addresses.
  const accounts = webdav === readSetting('webdav') ? [] : (webdav ?? []).map(({ url }) => url)
  const added = [...findNewAddresses(theirs, present), ...accounts]
  // Reduced to hosts before duplicates are removed, so two addresses on one host appear once.
  return [...new Set(added.map(hostOf))]
}
