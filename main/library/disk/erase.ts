// The window and stored records name folders to delete. A wrong name must not delete the user's home folder.
import { lstat, readdir, realpath, rm, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, isAbsolute, join } from 'node:path'
import { getAppPaths, isStrictlyInside, pathExists, userDataFolder } from '../../host'
import { libraryLists } from '../lists/library-lists'

/** Deletes a file, or a folder with everything in it. Does nothing when it is missing. */
export async function eraseFolder(path: string, libraries: string[]): Promise<void> {
  if (!(await pathExists(path))) return
  await requireErasable(path, libraries)
  await rm(path, { recursive: true, force: true, maxRetries: 3 })
}

/** Deletes a library folder, except for other libraries that lie in it. */
export async function eraseLibrary(path: string, otherLibraries: string[]): Promise<void> {
  if (!(await pathExists(path))) return
  await requireErasable(path, [])
  const library = await realpath(path)
  const kept = await Promise.all(otherLibraries.map(realPlace))
  // A library without lists counts as missing. When a file can't be deleted, the user has to find the library again.
  await removeExcept(library, [...kept, ...Object.keys(libraryLists).map((name) => join(library, name))])
  await removeExcept(library, kept).catch(async (error) => {
    // The root of a drive can't be deleted.
    if ((await readdir(library)).length) throw error
  })
}

async function removeExcept(path: string, kept: string[]): Promise<void> {
  if (kept.includes(path)) return
  const inner = kept.filter((one) => isStrictlyInside(path, one))
  if (inner.length === 0) return rm(path, { recursive: true, force: true, maxRetries: 3 })
  for (const name of await readdir(path)) await removeExcept(join(path, name), inner)
}

/** Throws for a folder that the user or Sivu depends on, and for one that contains such a folder. */
export async function requireErasable(path: string, libraries: string[]): Promise<void> {
  const vital = [homedir(), userDataFolder(), getAppPaths().sivuData.path, ...libraries]
  const isRefused = !isAbsolute(path) || dirname(path) === path || (await holdsAny(path, vital))
  if (isRefused) throw new Error(`Refused to touch "${path}"`)
}

/** Compares the folders by their inodes, because links and some disks give one folder many names. */
async function holdsAny(path: string, folders: string[]): Promise<boolean> {
  const { dev, ino } = await lstat(path, { bigint: true })
  for (const folder of folders) {
    for (const place of withParents(await realPlace(folder))) {
      const facts = await stat(place, { bigint: true }).catch(() => undefined)
      if (facts?.ino === ino && facts.dev === dev) return true
    }
  }
  return false
}

const realPlace = (path: string) => realpath(path).catch(() => path)

function withParents(path: string): string[] {
  const parent = dirname(path)
  return parent === path ? [path] : [path, ...withParents(parent)]
}
