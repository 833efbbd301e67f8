// Writes files completely or not at all: first under a temporary name in the same folder, then renamed.
import { createHash, randomBytes } from 'node:crypto'
import { open, readdir, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

/** `make` writes the file at the temporary path that it gets. If it fails, an existing file at `path` stays. */
export async function placeFile(path: string, make: (beside: string) => Promise<unknown>): Promise<void> {
  await removeLeftovers(dirname(path))
  const beside = pathBeside(path, randomBytes(6).toString('hex'))
  try {
    await make(beside)
    await rename(beside, path)
  } catch (error) {
    await rm(beside, { force: true })
    throw error
  }
}

/**
 * Returns the path of a file's lock, which is the same for all hosts. The hash keeps files apart whose long names begin
 * alike. Backups and syncs skip the lock like an unfinished file.
 */
export const lockPath = (path: string) =>
  pathBeside(path, createHash('sha256').update(basename(path)).digest('hex').slice(0, 12))

/** The leading dot keeps files that a crash has left behind out of listings and syncs. */
export const pathBeside = (path: string, id: string) =>
  join(dirname(path), `.${basename(path).slice(0, MAX_NAME_CHARS)}.${id}.tmp`)

const MAX_NAME_CHARS = 50 // The file's own name may already be as long as the disk allows.

/** Makes a rename survive a power cut. Windows and some network drives can't sync folders; there it does nothing. */
export async function syncFolder(path: string): Promise<void> {
  const folder = await open(path, 'r').catch(() => undefined)
  await folder?.sync().catch(() => {})
  await folder?.close()
}

const LEFTOVER = /^\..+\.[0-9a-f]{12}\.tmp$/

/** Returns true for the temporary name of a file that `placeFile` is writing, or has left behind in a crash. */
export const isUnplacedFile = (name: string) => LEFTOVER.test(name)

/** A younger file may still be written by a host on another computer that shares the folder. */
const LEFTOVER_AGE_MS = 60 * 60 * 1000

const tidied = new Set<string>()

/** Removes the temporary files of killed hosts, which can be large. Does so once for each folder. */
async function removeLeftovers(folder: string): Promise<void> {
  if (tidied.has(folder)) return
  tidied.add(folder)
  const names = await readdir(folder).catch(() => []) // If the folder is missing, the write itself fails.
  for (const name of names.filter(isUnplacedFile)) {
    const path = join(folder, name)
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Number.POSITIVE_INFINITY }))
    if (Date.now() - mtimeMs > LEFTOVER_AGE_MS) await rm(path, { force: true })
  }
}
