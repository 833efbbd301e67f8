import type { BigIntStats } from 'node:fs'
import { stat } from 'node:fs/promises'

/** Tells this state of a file from any other. Undefined when the file is missing. */
export const stampOfFile = (path: string): Promise<string | undefined> =>
  stat(path, { bigint: true }).then(toStamp, ifMissing)

/** Times are only ever compared for equality: a synchronised file may arrive with an older one. */
export const toStamp = ({ ino, mtimeNs, size }: BigIntStats) => `${ino} ${mtimeNs} ${size}`

/** For a read that may find nothing. */
export function ifMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error
}
