// Resolves the links in a path. Libraries are synced and imported, so any entry in one may be a link to elsewhere.
import { lstat, realpath, stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { isStrictlyInside } from '../../../host'

/** The path doesn't have to exist. Throws for a broken link, because a write would follow it and create its target. */
export async function realPathOf(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    const isMissing = ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')
    const isLink = (await lstat(path).catch(() => undefined))?.isSymbolicLink()
    if (!isMissing || isLink || dirname(path) === path) throw error
    return join(await realPathOf(dirname(path)), basename(path))
  }
}

export const isAtOrInside = (folder: string, path: string): boolean =>
  resolve(folder) === resolve(path) || isStrictlyInside(folder, path)

/** Returns false for a path that can't be resolved, such as a loop of links. */
export const reallyLiesIn = (folder: string, path: string): Promise<boolean> =>
  Promise.all([realPathOf(folder), realPathOf(path)]).then(
    ([realFolder, realPath]) => isAtOrInside(realFolder, realPath),
    () => false,
  )

/** Returns undefined when the path doesn't exist. */
export const statOf = (path: string) => stat(path).catch(() => undefined)

export const isFileIn = async (folder: string, path: string): Promise<boolean> =>
  Boolean((await statOf(path))?.isFile()) && reallyLiesIn(folder, path)
