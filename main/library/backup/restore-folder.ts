// Restores one folder of a backup completely or not at all.
import type { Dirent } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { ensureFolder, type Move, moveAllOrNone } from '../../host'
import { flushFolders } from '../disk/new-documents'
import { ReplacedFiles } from '../disk/replaced-files'
import {
  type Changes,
  copyFiles,
  createFolders,
  type Filter,
  findChanges,
  inParallel,
  STAGING_FOLDER,
} from './folder-copy'

export interface FolderRestore {
  source: string
  target: string
  /**
   * The library or user-data folder whose `.replaced` gets the old versions. This is `target` or the folder around it.
   */
  root: string
  filter: Filter
  /** Checks or changes the copies before they are moved to their places. `files` are relative to `stagingFolder`. */
  beforeMoving(stagingFolder: string, files: string[]): Promise<void>
}

export async function restoreFolder(restore: FolderRestore): Promise<void> {
  const { source, target, root, filter } = restore
  // Other programs run and obey what lies in hidden folders.
  const isHiddenFolder = (entry: Dirent) => entry.isDirectory() && entry.name.startsWith('.')
  const changes = await findChanges(
    source,
    target,
    (entry, path) => !isHiddenFolder(entry) && filter(entry, path),
  )
  const files = changes.files.map(({ path }) => path)
  // A missing library must appear only when it is complete, because an empty folder would be taken for the library.
  const staging = changes.newFolders.includes('')
    ? join(dirname(target), `.${basename(target)}${STAGING_FOLDER}`)
    : join(root, STAGING_FOLDER)

  await moveAllOrNone(staging, async () => {
    const folders = [...new Set([...changes.newFolders, ...files.map(parentOf)])]
    await createFolders(staging, folders)
    await copyFiles(source, staging, changes.files)
    await restore.beforeMoving(staging, files)
    await flushFolders(
      staging,
      folders.map((folder) => join(staging, folder)),
    )
    return planMoves(restore, staging, changes)
  })
}

/** Plans one move for each outermost folder that the target lacks, and one for each file outside these. */
async function planMoves(
  { target, root }: FolderRestore,
  staging: string,
  changes: Changes,
): Promise<Move[]> {
  const newFolders = new Set(changes.newFolders)
  const isOutermost = (path: string) => path === '' || !newFolders.has(parentOf(path))
  const moveOf = (path: string): Move => ({ staged: join(staging, path), target: join(target, path) })
  const moves = changes.newFolders.filter(isOutermost).map(moveOf)
  // A library that has lost its lists counts as missing elsewhere, but a restore has to bring them back.
  const replaced = new ReplacedFiles(root, Date.now(), ensureFolder)
  await inParallel(changes.files, async ({ path, replaces }) => {
    if (!isOutermost(path)) return
    const move = moveOf(path)
    moves.push(replaces ? { ...move, kept: await replaced.prepare(relative(root, move.target)) } : move)
  })
  return moves
}

const parentOf = (path: string) => (dirname(path) === '.' ? '' : dirname(path))
