import { readFile } from 'node:fs/promises'
import { decodeText } from '../../base/decode-text'

/** For files that users bring along, whatever their encoding. */
export const readTextFile = async (path: string): Promise<string> => decodeText(await readFile(path))
