// Paths that arrive from records, packages and pages name places inside a folder of ours. These functions are how
// the host holds them to it.
import { rm } from 'node:fs/promises'
import { basename, isAbsolute, join, relative, resolve, sep } from 'node:path'

/** `base` joined with the relative path, or undefined when that is not strictly below `base`. */
export function inside(base: string, path: string): string | undefined {
  if (path.includes('\0')) return undefined
  const target = resolve(join(base, path)) // join: a leading separator does not lead to the root of the disk
  return isStrictlyInside(base, target) ? target : undefined
}

/** Fails for what cannot name a single file or folder, or leads elsewhere. */
export function requireName(name: string): string {
  if (!isPlainName(name)) throw new Error(`"${name}" is no name for a file or folder`)
  return name
}

export const isPlainName = (name: unknown): name is string =>
  typeof name === 'string' && name.trim() !== '' && basename(name) === name && inside(sep, name) !== undefined

/** What `base` directly holds under a name. */
export const entryOf = (base: string, name: string): string => join(base, requireName(name))

export function isStrictlyInside(base: string, target: string): boolean {
  const way = relative(resolve(base), resolve(target))
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/** Deletes what lies strictly below `base`, with everything in it. Fails for any other path; a missing one is fine. */
export async function removeInside(base: string, path: string): Promise<void> {
  const target = inside(base, path)
  if (!target) throw new Error(`Refused to delete "${path}": it does not lie inside its folder`)
  await rm(target, { recursive: true, force: true, maxRetries: 3 })
}
