// Chooses names for the files that tools create.
import { basename, extname, join, parse } from 'node:path'
import { pathExists } from '../../../host'

const MAX_NUMBERED_COPIES = 9999

/**
 * Returns the last component of `requestedName`, or `base` when there is none. A name without an extension gets the
 * given one.
 */
export function normalizeTargetFileName(
  requestedName: string | undefined,
  base: string,
  extension: string,
): string {
  const name = basename(requestedName?.trim() ?? '')
  return extname(name) ? name : (name || base || 'output') + extension
}

/** Returns the extension in lower case with its dot. A file without one counts as text. */
export const extensionOf = (path: string): string => extname(path).toLowerCase() || '.txt'

/** Returns the name under which a copy of `source` is stored. */
export const targetNameFor = (source: string, requestedName: string | undefined): string =>
  normalizeTargetFileName(requestedName, parse(source).name, extensionOf(source))

/** Returns the path itself when it is free, else the first free one of "name-1.ext", "name-2.ext" and so on. */
export async function ensureUniqueFilePath(
  path: string,
  isTaken: (candidate: string) => Promise<boolean> = pathExists,
): Promise<string> {
  const { dir, name, ext } = parse(path)
  for (let copy = 0; copy <= MAX_NUMBERED_COPIES; copy++) {
    const candidate = copy ? join(dir, `${name}-${copy}${ext}`) : path
    if (!(await isTaken(candidate))) return candidate
  }
  return join(dir, `${name}-${Date.now()}${ext}`)
}
