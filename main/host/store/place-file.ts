// A file comes into its place whole or not at all: it is made beside that place and then renamed into it.
import { createHash, randomBytes } from 'node:crypto'
import { open, readdir, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

/** `make` writes the file at the path that it is given. What was at `path` stays when that fails. */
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
 * The same for all hosts that work on the file, and another for each file, however long their common beginning is. Backups
 * and syncs leave it out as they do files in the making.
 */
export const lockPath = (path: string) =>
  pathBeside(path, createHash('sha256').update(basename(path)).digest('hex').slice(0, 12))

/** The leading dot keeps leftovers of a crash out of listings and of what is synced. */
const pathBeside = (path: string, id: string) =>
  join(dirname(path), `.${basename(path).slice(0, NAME_KEPT)}.${id}.tmp`)

const NAME_KEPT = 50 // characters; a name may be as long as the disk allows, and this one is longer

/** Makes a rename outlast a power cut, where the system can: Windows and some network drives sync no folders. */
export async function syncFolder(path: string): Promise<void> {
  const folder = await open(path, 'r').catch(() => undefined)
  await folder?.sync().catch(() => {})
  await folder?.close()
}

const LEFTOVER = /^\..+\.[0-9a-f]{12}\.tmp$/

/** Whether this is the name of a file that `placeFile` is making, or has left behind in a crash. */
export const isUnplacedFile = (name: string) => LEFTOVER.test(name)

/** Younger ones may be in the making, by a program on another computer that shares the folder. */
const LEFTOVER_AGE_MS = 60 * 60 * 1000

const tidied = new Set<string>()

/** Once in each folder: a host that was killed while it wrote a large list leaves a file just as large. */
async function removeLeftovers(folder: string): Promise<void> {
  if (tidied.has(folder)) return
  tidied.add(folder)
  const names = await readdir(folder).catch(() => []) // a folder that is missing fails the write itself
  for (const name of names.filter(isUnplacedFile)) {
    const path = join(folder, name)
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Number.POSITIVE_INFINITY }))
    if (Date.now() - mtimeMs > LEFTOVER_AGE_MS) await rm(path, { force: true })
  }
}
