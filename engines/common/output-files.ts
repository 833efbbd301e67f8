// Results are written to the job's folder, and moved to their place when they are complete.
import { randomUUID } from 'node:crypto'
import { copyFile, mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { cleanFileName } from '../../base/file-names'
import type { Job } from './jobs'

const DEFAULT_OUTPUT_LIFETIME_MS = 24 * 60 * 60 * 1000

/**
 * Creates the folder for the results, including its parents. Call this before the work begins. Later, a missing folder may
 * mean that its drive was unplugged, and an empty folder in its place would look like the user's library.
 */
export async function prepareOutputFolder(path: string): Promise<string> {
  await mkdir(path, { recursive: true })
  return path
}

/** Creates a folder if it is missing. Its parent must exist. */
export async function makeFolder(path: string): Promise<void> {
  await mkdir(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EEXIST') throw error
  })
}

/** Moves a finished file to `target` and replaces an earlier one there in one step. Returns `target`. */
export async function placeOutput(job: Job, finished: string, target: string): Promise<string> {
  job.signal.throwIfAborted()
  try {
    await rename(finished, target)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    await copyToOtherDisk(job, finished, target)
  }
  return target
}

/** For files that belong together. None of them is replaced before all are on the target's disk, which may be full. */
export async function placeOutputs(job: Job, files: readonly [finished: string, target: string][]) {
  const moves = files.map(([finished, target]) => ({ finished, target, beside: partBeside(target) }))
  try {
    for (const { finished, beside } of moves) await placeOutput(job, finished, beside)
    for (const { beside, target } of moves) await rename(beside, target)
  } finally {
    for (const { beside } of moves) await rm(beside, { force: true })
  }
}

export async function writeOutput(job: Job, target: string, content: string | Uint8Array): Promise<string> {
  const finished = join(job.folder, randomUUID())
  await writeFile(finished, content)
  return placeOutput(job, finished, target)
}

/** Returns a new path for callers that name none. Files there are removed after a day. */
export async function defaultOutputPath({ context }: Job, extension = ''): Promise<string> {
  const folder = join(context.pluginDataDir, 'output')
  await removeOlderThan(folder, DEFAULT_OUTPUT_LIFETIME_MS)
  return join(folder, randomUUID() + extension)
}

export async function removeOlderThan(folder: string, ageMs: number): Promise<void> {
  await mkdir(folder, { recursive: true })
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    const facts = await stat(path).catch(() => undefined) // Another job may have removed the file in the meantime.
    if (facts && Date.now() - facts.mtimeMs > ageMs) await rm(path, { recursive: true, force: true })
  }
}

/** Turns a text from a site, a document or a model into a file name that is valid on every system. */
export const plainName = (text: string | undefined, fallback: string): string =>
  cleanFileName(text ?? '', { replacement: ' ', trimsDots: true }) || fallback

export const isFile = async (path: string): Promise<boolean> =>
  stat(path).then(
    (facts) => facts.isFile(),
    () => false,
  )

const partBeside = (target: string) => join(dirname(target), `.${randomUUID()}.part`)

async function copyToOtherDisk(job: Job, finished: string, target: string) {
  const beside = partBeside(target)
  try {
    await copyFile(finished, beside)
    job.signal.throwIfAborted()
    await rename(beside, target)
  } finally {
    await rm(beside, { force: true })
  }
}
