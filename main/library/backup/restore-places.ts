// Decides where a restore puts each workspace. The user sees the places before agreeing to the restore.
import { join } from 'node:path'
import type { ChosenFolders, RestorePlace, WorkspaceRecord } from '../../../bridge/records'
import { isPlaceForChosenLibrary, isPlaceForLibrary } from '../foreign/library-place'

/**
 * `recorded` is the workspace that the backup has in its folder `backupFolder`, and `present` are the workspaces of
 * this computer. A workspace that has moved is restored where it is now: documents find their library by its id, so no
 * two libraries can have the same one.
 */
export async function findPlace(
  recorded: WorkspaceRecord,
  backupFolder: string,
  present: WorkspaceRecord[],
  chosen: ChosenFolders = {},
): Promise<RestorePlace> {
  const { workspaceId } = recorded
  const listed = present.find((one) => one.workspaceId === workspaceId)
  if (listed) return { workspaceId, name: listed.name, path: listed.path, isListed: true }
  const folder = Object.hasOwn(chosen, workspaceId) ? chosen[workspaceId] : undefined
  // The backup gives no two workspaces the same folder name.
  const path = folder ? join(folder, `${backupFolder}.library`) : recorded.path
  const isUsable = await (folder ? isPlaceForChosenLibrary(path) : isPlaceForLibrary(path))
  return { workspaceId, name: recorded.name, isListed: false, ...(isUsable && { path }) }
}
