import { randomBytes } from 'node:crypto'
import type { BigIntStats } from 'node:fs'
import { open, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pathBeside } from './place-file'

/** Returns a text that is different after each change of the file, or undefined when the file is missing. */
export const stampOfFile = (path: string): Promise<string | undefined> =>
  stat(path, { bigint: true }).then(toStamp, ifMissing)

/** Stamps may only be compared for equality, because a synchronised file can arrive with an older time. */
export function toStamp({ ino, mtimeNs, ctimeNs, size }: BigIntStats): string {
  // Files from archives have whole seconds on every drive, but only in the time that a program can set.
  const hasFractions = mtimeNs % SECOND_NS || ctimeNs % SECOND_NS
  return `${ino} ${mtimeNs} ${size}${hasFractions ? '' : WHOLE_SECONDS}`
}

const SECOND_NS = 1_000_000_000n
const WHOLE_SECONDS = ' in whole seconds'

/**
 * Returns whether another version of the file may have the same stamp. Some network mounts, such as sshfs, tell times in whole
 * seconds and give a file that replaces another one the same number.
 */
export const isAmbiguous = (stamp: string | undefined): boolean => Boolean(stamp?.endsWith(WHOLE_SECONDS))

/**
 * Makes a network mount ask its server for the size and time of a file. Mounts cache them for up to some minutes, and cut
 * off what is read at the old size. Call this only when the host has just created another file in the same folder, since
 * sshfs doesn't list an unchanged folder again. Never throws: whoever reads the file next gets the reason.
 */
export async function refreshStamp(path: string): Promise<void> {
  try {
    await readdir(dirname(path)) // sshfs takes the sizes and times of all files from the list of their folder.
    const file = await open(path) // SMB and NFS ask the server each time that a file is opened.
    // Changing the owner to nobody else changes nothing, but makes the system drop what it remembers itself.
    await file.chown(-1, -1).finally(() => file.close())
  } catch {}
}

/**
 * Must be called before a file counts as damaged, and the file be read again: a network mount may have cut it off at the size
 * that it had before somebody else made it longer.
 */
export async function refreshSize(path: string): Promise<void> {
  const beside = pathBeside(path, randomBytes(6).toString('hex'))
  await writeFile(beside, '').catch(() => {}) // Whoever can't write here may still be able to read.
  await refreshStamp(path)
  await rm(beside, { force: true }).catch(() => {}) // One that stays is removed later, as a leftover.
}

/** Handles the error of a file operation: returns undefined when the file is missing, and else throws the error. */
export function ifMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error
}
