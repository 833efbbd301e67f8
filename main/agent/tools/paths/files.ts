import { stat } from 'node:fs/promises'
import { reallyLiesIn } from '../../../host'

/** Returns undefined when the path doesn't exist. */
export const statOf = (path: string) => stat(path).catch(() => undefined)

export const isFileIn = async (folder: string, path: string): Promise<boolean> =>
  Boolean((await statOf(path))?.isFile()) && reallyLiesIn(folder, path)
