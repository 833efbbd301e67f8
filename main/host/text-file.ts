import { readFile } from 'node:fs/promises'
import { decodeText } from '../../base/decode-text'

/** Detects the encoding, because users add files in many of them. */
export const readTextFile = async (path: string): Promise<string> => decodeText(await readFile(path))
