import type { BigIntStats } from 'node:fs'
import { stat } from 'node:fs/promises'

/** Returns a text that is different after each change of the file, or undefined when the file is missing. */
export const stampOfFile = (path: string): Promise<string | undefined> =>
  stat(path, { bigint: true }).then(toStamp, ifMissing)

/** Stamps may only be compared for equality, because a synchronised file can arrive with an older time. */
export const toStamp = ({ ino, mtimeNs, size }: BigIntStats) => `${ino} ${mtimeNs} ${size}`

/** Handles the error of a file operation: returns undefined when the file is missing, and else throws the error. */
export function ifMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error
}
