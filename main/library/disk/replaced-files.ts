// Keeps the versions that a sync or a restore replaces for a while in `.replaced/<time>/`, under their relative paths.
// That folder is never synced, backed up or exported.
import { readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { appLogger, inside, pathExists, removeInside, replaceFile } from '../../host'
import { ensureFolderIn, requireInLibrary } from './library-presence'

export const REPLACED_FOLDER = '.replaced'

const KEPT_MS = 30 * 24 * 60 * 60 * 1000

/** Keeps the files that one sync or restore replaces below `root`, which is a library or the user-data folder. */
export class ReplacedFiles {
  constructor(
    private readonly root: string,
    private readonly time = Date.now(),
    private readonly ensureParent = (folder: string) => ensureFolderIn(root, folder),
  ) {}

  async keep(relativePath: string, content: string | Uint8Array): Promise<void> {
    await replaceFile(await this.prepare(relativePath), content)
  }

  /** Returns a free path, in a folder that exists, for the caller to rename the old version to. */
  async prepare(relativePath: string): Promise<string> {
    // A merge can replace both sides of one file. The second version then goes to the folder of the next millisecond.
    for (let time = this.time; ; time++) {
      const path = inside(join(this.root, REPLACED_FOLDER, toFolderName(time)), relativePath)
      if (!path) throw new Error(`"${relativePath}" is no path inside "${this.root}"`)
      if (await pathExists(path)) continue
      await requireInLibrary(this.root, path)
      await this.ensureParent(dirname(path))
      return path
    }
  }
}

/** Removes files that were replaced more than 30 days ago. Never throws, because nothing depends on it. */
export async function removeExpiredReplaced(root: string): Promise<void> {
  const folder = join(root, REPLACED_FOLDER)
  try {
    if (!(await pathExists(folder))) return
    for (const name of await readdir(folder))
      if (Date.now() - timeOfFolder(name) > KEPT_MS) await removeInside(root, join(REPLACED_FOLDER, name))
  } catch (error) {
    appLogger.warn('Old replaced files could not be removed:', error)
  }
}

/** Windows allows no colon in a name. */
const toFolderName = (time: number) => new Date(time).toISOString().replaceAll(':', '-')

/** Returns NaN for a folder that `toFolderName` has not named. */
function timeOfFolder(name: string): number {
  const [, day, hours, minutes, seconds] = /^([\d-]{10})T(\d\d)-(\d\d)-([\d.]{6})Z$/.exec(name) ?? []
  return day ? Date.parse(`${day}T${hours}:${minutes}:${seconds}Z`) : Number.NaN
}
