import { cleanFileName } from '../../base/file-names'

/** Makes a title usable as a file name on all systems. The result can be empty. */
export const sanitizeOutputFileName = (name: string) => cleanFileName(name, { replacement: ' ' })

/**
 * Returns `name`, with a number if it is taken, and adds it to `used`. `suffix` is the extension with its dot; it counts,
 * but is not returned.
 */
export function buildUniqueName(name: string, used: Set<string>, suffix = ''): string {
  let unique = name
  for (let number = 2; used.has(nameKeyOf(unique + suffix)); number++) unique = `${name} (${number})`
  used.add(nameKeyOf(unique + suffix))
  return unique
}

/** Names that differ only in case are one name on most disks. */
export const nameKeyOf = (name: string) => name.normalize().toLowerCase()
