// Checks paths and names from records, packages and pages, so that they can't lead out of the folder they belong to.
// Libraries are copied, synced and imported, so any entry in one may be a link to elsewhere.
import { lstat, realpath, rm } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { maxBy } from 'es-toolkit'
import { CodedError } from '../../../base/errors/coded-error'
import { defaultLibraryPath, readWorkspaceList } from '../paths'

/** Returns `base` joined with the relative path, or undefined when the result isn't strictly below `base`. */
export function inside(base: string, path: string): string | undefined {
  if (path.includes('\0')) return undefined
  const target = resolve(join(base, path)) // With `join`, a leading separator doesn't lead to the disk's root.
  return isStrictlyInside(base, target) ? target : undefined
}

/** Returns the name. Throws unless it can be the name of a single file or folder. */
export function requireName(name: string): string {
  if (!isPlainName(name)) throw new Error(`"${name}" is no name for a file or folder`)
  return name
}

export const isPlainName = (name: unknown): name is string =>
  typeof name === 'string' && name.trim() !== '' && basename(name) === name && inside(sep, name) !== undefined

/** Returns the path of a file or folder directly in `base`. Throws like `requireName`. */
export const entryOf = (base: string, name: string): string => join(base, requireName(name))

export function isStrictlyInside(base: string, target: string): boolean {
  const way = relative(resolve(base), resolve(target))
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

export const isAtOrInside = (base: string, target: string): boolean =>
  resolve(base) === resolve(target) || isStrictlyInside(base, target)

/** Returns whether the path leads to a place at or inside `base`. See `realPlaceIn`. */
export const reallyLiesIn = async (base: string, path: string): Promise<boolean> =>
  (await realPlaceIn(base, path)) !== undefined

/**
 * Returns the place to which the path leads when all links are followed, relative to `base`, or undefined when it lies outside
 * of it. `base` itself may be a link. The path doesn't have to exist. Returns undefined also when it can't be resolved, as in a
 * loop of links.
 */
export async function realPlaceIn(base: string, path: string): Promise<string | undefined> {
  try {
    // Most paths contain no link, and some virtual drives can't resolve any path.
    if (isAtOrInside(base, path) && !(await hasLinkBelow(base, path))) return relative(base, path)
    const [realBase, realPath] = [await realPathOf(base), await realPathOf(path)]
    return isAtOrInside(realBase, realPath) ? relative(realBase, realPath) : undefined
  } catch {
    return undefined
  }
}

/**
 * Throws when the path lies in one of the user's libraries, and a link there makes it lead out. Reading it would bring other
 * files of the user's into the library, and from there to whoever shares it.
 */
export async function requireNoLinkOutside(path: string): Promise<void> {
  const libraries = [defaultLibraryPath(), ...readWorkspaceList().map((workspace) => workspace.path)]
  // A library may lie in another one, also behind a link.
  const library = maxBy(
    libraries.filter((one) => isStrictlyInside(one, path)),
    (one) => one.length,
  )
  if (library && !(await reallyLiesIn(library, path))) throw new CodedError('linkLeavesLibrary', { path })
}

async function hasLinkBelow(base: string, path: string): Promise<boolean> {
  const places: string[] = []
  for (let place = resolve(path); isStrictlyInside(base, place); place = dirname(place)) places.push(place)
  return (await Promise.all(places.map(isLink))).includes(true)
}

/** A place that can't be read counts as no link, so that whoever reads or writes it gets the real reason. */
async function isLink(path: string): Promise<boolean> {
  try {
    return (await lstat(path)).isSymbolicLink()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).syscall) return false
    throw error // The text can't be a path.
  }
}

/** The path doesn't have to exist. Throws for a broken link, because a write would follow it and create its target. */
export async function realPathOf(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    const isMissing = ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')
    if (!isMissing || (await isLink(path)) || dirname(path) === path) throw error
    return join(await realPathOf(dirname(path)), basename(path))
  }
}

/**
 * Deletes a file or folder with its content. Throws unless it lies strictly below `base`, also when links are followed.
 * A link itself can be deleted, and what it leads to stays. The path may be missing.
 */
export async function removeInside(base: string, path: string): Promise<void> {
  const target = inside(base, path)
  if (!target || !(await reallyLiesIn(base, dirname(target))))
    throw new Error(`Refused to delete "${path}": it does not lie inside its folder`)
  await rm(target, { recursive: true, force: true, maxRetries: 3 })
}
