import { messageOf } from '../../base/values'
import type { Sivu } from './host'

/**
 * Reads a JSON file in the root of the current library. A damaged file counts as missing, since the host has kept a copy of
 * it. Other failures may be temporary and are thrown, so that they don't empty the list.
 */
export async function readRootPart({ file }: Pick<Sivu, 'file'>, name: string): Promise<unknown> {
  try {
    return (await file.readFileData('', name))[name] ?? undefined
  } catch (error) {
    if (!messageOf(error).includes(`${name}.json is damaged`)) throw error
    console.error(`"${name}" is damaged:`, error)
    return undefined
  }
}
