// Decides where a restore puts each workspace. The user sees the places before agreeing to the restore.
import { access, constants, readdir, readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, win32 } from 'node:path'
import type { ChosenFolders, RestorePlace, WorkspaceRecord } from '../../../bridge/records'
import {
  defaultLibraryPath,
  ifMissing,
  isStrictlyInside,
  isUnplacedFile,
  isUsedLibrary,
  userDataFolder,
} from '../../host'
import { isLibraryThere } from '../disk/library-presence'
import { isPlaceForChosenLibrary, isPlaceForLibrary } from '../foreign/library-place'
import { isLastGoodCopy } from '../lists/last-good'
import { isLibraryList } from '../lists/library-lists'

interface Workspaces {
  /** All workspaces that the backup lists. */
  backedUp: WorkspaceRecord[]
  /** All workspaces that this computer lists, also those whose library is missing. */
  local: WorkspaceRecord[]
}

/**
 * `recorded` is the workspace that the backup has in its folder `backupFolder`. A workspace that has moved is restored
 * where it is now: documents find their library by its id, so no two libraries can have the same one.
 */
export async function findPlace(
  recorded: WorkspaceRecord,
  backupFolder: string,
  { backedUp, local }: Workspaces,
  chosen: ChosenFolders = {},
): Promise<RestorePlace> {
  const { workspaceId } = recorded
  const listed = local.find((one) => one.workspaceId === workspaceId)
  const { name, path: lastPath } = listed ?? recorded
  if (listed && (await isLibraryThere(lastPath))) return { workspaceId, name, path: lastPath, isListed: true }

  const place = { workspaceId, name, isListed: false }
  if (Object.hasOwn(chosen, workspaceId)) {
    // The backup gives no two workspaces the same folder name.
    const path = join(chosen[workspaceId] ?? '', `${backupFolder}.library`)
    return (await isPlaceForChosenLibrary(path)) ? { ...place, path } : place
  }
  if (!listed && isDefaultLibrary(recorded, backedUp) && (await isDefaultLibraryUnused()))
    return { ...place, path: defaultLibraryPath() }
  if (!(await isPlaceForLibrary(lastPath))) return place
  return { ...place, [(await isDriveAway(lastPath)) ? 'missingPath' : 'path']: lastPath }
}

/**
 * Returns whether the library is the one that the first start created on the computer of the backup. Its folder lies in
 * the user data, which other computers have elsewhere. The path may be one of Windows.
 */
function isDefaultLibrary(recorded: WorkspaceRecord, backedUp: WorkspaceRecord[]): boolean {
  const name = win32.basename(defaultLibraryPath())
  // Another workspace can have been given the same name, but only after the default one was listed.
  return backedUp.find(({ path }) => win32.basename(path) === name) === recorded
}

const EMPTY_LIST = /^\s*(null|\[\s*\]|\{\s*\})\s*$/

/** Returns whether the library that the first start creates has no content yet. A damaged list counts as content. */
export async function isDefaultLibraryUnused(): Promise<boolean> {
  const library = defaultLibraryPath()
  const names = (await readdir(library).catch(ifMissing)) ?? []
  for (const name of names.filter((one) => !isUnplacedFile(one) && !isLastGoodCopy(one)))
    if (!isLibraryList(name) || !EMPTY_LIST.test(await readFile(join(library, name), 'utf8'))) return false
  return true
}

/**
 * Returns whether a missing library seems to lie on a drive that isn't connected. Such a drive leaves either no folder,
 * in a place where only the system creates some, or an empty one. A library that was deleted leaves its parent folder. A
 * place that can't be read, such as another user's home folder, counts too, because nothing can be restored there.
 */
async function isDriveAway(library: string): Promise<boolean> {
  if (isStrictlyInside(userDataFolder(), library) || (await isLibraryThere(library))) return false
  // On a new computer, the user's folder for documents is empty too.
  const canBeNew = isStrictlyInside(homedir(), library) && !isUsedLibrary(library)
  for (let folder = library; ; folder = dirname(folder)) {
    const names = await readdir(folder).catch((error: NodeJS.ErrnoException) => error)
    if (Array.isArray(names)) return (!names.length && !canBeNew) || !(await isWritable(folder))
    if (names.code !== 'ENOENT' || folder === dirname(folder)) return true
  }
}

const isWritable = (folder: string) =>
  access(folder, constants.W_OK).then(
    () => true,
    () => false,
  )
