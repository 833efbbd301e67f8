import type { BigIntStats } from 'node:fs'
import { open, readdir, stat } from 'node:fs/promises'
import { dirname } from 'node:path'

/** Returns a text that is different after each change of the file, or undefined when the file is missing. */
export const stampOfFile = (path: string): Promise<string | undefined> =>
  stat(path, { bigint: true }).then(toStamp, ifMissing)

/** Stamps may only be compared for equality, because a synchronised file can arrive with an older time. */
export const toStamp = ({ ino, mtimeNs, size }: BigIntStats) => `${ino} ${mtimeNs} ${size}`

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

/** Handles the error of a file operation: returns undefined when the file is missing, and else throws the error. */
export function ifMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error
}
