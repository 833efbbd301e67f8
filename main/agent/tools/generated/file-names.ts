// Names for the files that tools make.
import { basename, extname, join, parse } from 'node:path'
import { pathExists } from '../../../host'

const MAX_NUMBERED_COPIES = 9999

/** The last component of the wish, which gets the extension when it has none. Without a wish, `base` stands in. */
export function normalizeTargetFileName(wish: string | undefined, base: string, extension: string): string {
  const name = basename(wish?.trim() ?? '')
  return extname(name) ? name : (name || base || 'output') + extension
}

/** In lower case, with its dot. A file without one counts as text. */
export const extensionOf = (path: string): string => extname(path).toLowerCase() || '.txt'

/** The name under which a copy of `source` is stored. */
export const targetNameFor = (source: string, wish: string | undefined): string =>
  normalizeTargetFileName(wish, parse(source).name, extensionOf(source))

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
