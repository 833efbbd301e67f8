// Checks paths and names from records, packages and pages, so that they can't lead out of the folder they belong to.
import { rm } from 'node:fs/promises'
import { basename, isAbsolute, join, relative, resolve, sep } from 'node:path'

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

/** Deletes a file or folder with its content. Throws unless it is strictly below `base`. It may be missing. */
export async function removeInside(base: string, path: string): Promise<void> {
  const target = inside(base, path)
  if (!target) throw new Error(`Refused to delete "${path}": it does not lie inside its folder`)
  await rm(target, { recursive: true, force: true, maxRetries: 3 })
}
