// Finds the files that a copy of a folder lacks, and copies them. Links are neither followed nor copied.
import type { Dirent, Stats } from 'node:fs'
import { chmod, lstat, readdir, utimes } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { JobLimit } from '../../../base/job-limit'
import { ensureFolder, isUnplacedFile, placeFile } from '../../host'
import { copyInto } from '../disk/host-files'
import { REPLACED_FOLDER } from '../disk/replaced-files'
import { UNPACKED_FOLDER } from '../import/unpacked-archives'

/** The folder in which a restore collects its files before it moves them to their places. */
export const STAGING_FOLDER = '.restoring'

const MAX_PARALLEL_FILES = 8
/** Setting a time converts it to seconds as a floating-point number, which rounds it. */
const TIME_TOLERANCE_MS = 1

/** `path` is relative to the copied folder. */
export type Filter = (entry: Dirent, path: string) => boolean

export const libraryContent: Filter = (_, path) =>
  path !== REPLACED_FOLDER && path !== STAGING_FOLDER && basename(path) !== UNPACKED_FOLDER

/** Accepts only the JSON files of the plugin folder, because its other entries are code. */
export const pluginConfigFiles: Filter = (entry) => entry.isFile() && /\.json$/i.test(entry.name)

export interface ChangedFile {
  path: string
  stats: Stats
  /** Whether the target has another version of the file. */
  replaces: boolean
}

export interface Changes {
  /** Parents come before their children. "" is the target itself. */
  newFolders: string[]
  files: ChangedFile[]
}

/** Files of equal size and time count as equal. Throws where one side has a folder and the other a file. */
export async function findChanges(source: string, target: string, filter: Filter): Promise<Changes> {
  const changes: Changes = { newFolders: [], files: [] }
  const limit = new JobLimit(MAX_PARALLEL_FILES)

  const compareFile = async (path: string, isFolderNew: boolean) => {
    const [stats, copy] = await Promise.all([
      statsOf(join(source, path)),
      isFolderNew ? undefined : statsOf(join(target, path)),
    ])
    if (copy?.isDirectory()) throw new Error(`A folder is in the way of the file "${join(target, path)}"`)
    if (stats && !(copy && isSameFile(stats, copy))) changes.files.push({ path, stats, replaces: !!copy })
  }
  const listFolder = async (folder: string, isParentNew: boolean) => {
    // With the final separator, the target itself may be a link, as a library may be.
    const copy = isParentNew ? undefined : await statsOf(join(target, folder || './'))
    if (copy && !copy.isDirectory()) throw new Error(`"${join(target, folder)}" is no folder`)
    if (!copy) changes.newFolders.push(folder)
    return { isNew: !copy, entries: await readdir(join(source, folder), { withFileTypes: true }) }
  }
  const compareFolder = async (folder: string, isParentNew: boolean) => {
    const { isNew, entries } = await limit.run(() => listFolder(folder, isParentNew))
    await Promise.all(
      entries.map((entry) => {
        const path = join(folder, entry.name)
        if (!filter(entry, path) || isUnplacedFile(entry.name)) return undefined
        if (entry.isDirectory()) return compareFolder(path, isNew)
        return entry.isFile() ? limit.run(() => compareFile(path, isNew)) : undefined
      }),
    )
  }

  await compareFolder('', false)
  return changes
}

export const createFolders = (target: string, folders: Iterable<string>) =>
  inParallel(folders, (folder) => ensureFolder(join(target, folder)))

/** The modes of copies that only their owner may read. */
export const PRIVATE_FILE = 0o600
export const PRIVATE_FOLDER = 0o700

/** Ignores drives that have no access rights, because a backup can lie there all the same. */
export async function setRights(path: string, mode: number): Promise<void> {
  await chmod(path, mode).catch((error: NodeJS.ErrnoException) => {
    if (!['EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'EINVAL', 'ENOSYS'].includes(error.code ?? '')) throw error
  })
}

/**
 * Each copy appears only when it is complete. It gets the time of its original and, without `mode`, the rights of any
 * new file.
 */
export const copyFiles = (
  source: string,
  target: string,
  files: readonly ChangedFile[],
  mode = 0o666 & ~process.umask(),
) =>
  inParallel(files, ({ path, stats }) =>
    placeFile(join(target, path), async (beside) => {
      await copyInto(join(source, path), beside)
      await setRights(beside, mode)
      await utimes(beside, stats.atimeMs / 1000, stats.mtimeMs / 1000)
    }),
  )

/** After a failure no further job starts, and the error is thrown when the running jobs have ended. */
export async function inParallel<T>(items: Iterable<T>, job: (item: T) => Promise<unknown>): Promise<void> {
  const limit = new JobLimit(MAX_PARALLEL_FILES)
  const failures: unknown[] = []
  const run = async (item: T) => failures.length || job(item).catch((error) => failures.push(error))
  await Promise.all(Array.from(items, (item) => limit.run(() => run(item))))
  if (failures.length) throw failures[0]
}

export const statsOf = (path: string): Promise<Stats | undefined> =>
  lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error
    return undefined
  })

export const isSameFile = (one: Stats, other: Stats) =>
  one.size === other.size && Math.abs(one.mtimeMs - other.mtimeMs) < TIME_TOLERANCE_MS
