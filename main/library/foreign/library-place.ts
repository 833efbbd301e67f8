// Decides where a library from a backup may lie. Its content may come from a stranger, and programs run files that they
// find in certain folders.
import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, resolve, sep } from 'node:path'
import { getAppPaths, ifMissing, isStrictlyInside, userDataFolder } from '../../host'
import { isLibrary } from '../workspaces/workspace-list'

/** Returns whether a restore may use the place that a backup names. */
export async function isPlaceForLibrary(path: string): Promise<boolean> {
  if (isLibrary(path)) return true
  return (await isPlaceForChosenLibrary(path)) && !isHidden(await realPlace(path))
}

/** Returns whether a restore may use a place that the user has chosen. */
export async function isPlaceForChosenLibrary(path: string): Promise<boolean> {
  if (!isAbsolute(path) || resolve(path) !== path || !path.endsWith('.library')) return false
  const place = await realPlace(path)
  const programs = await Promise.all([userDataFolder(), getAppPaths().basePath].map(realPlace))
  return programs.every((folder) => place !== folder && !isStrictlyInside(folder, place))
}

/** Other programs keep the files that they run and load in hidden folders. */
const isHidden = (place: string): boolean =>
  place.split(sep).some((name) => name.startsWith('.') || name.toLowerCase() === 'appdata') ||
  (process.platform === 'darwin' && isStrictlyInside(join(homedir(), 'Library'), place))

/** Returns the path without links, even when its last folders don't exist yet or lie in another user's home folder. */
async function realPlace(path: string): Promise<string> {
  const existing = await realpath(path).catch((error: NodeJS.ErrnoException) =>
    ['EACCES', 'ENOTDIR'].includes(error.code ?? '') ? undefined : ifMissing(error),
  )
  if (existing !== undefined) return existing
  return dirname(path) === path ? path : join(await realPlace(dirname(path)), basename(path))
}
