import { messageOf } from '../../base/values'
import type { Sivu } from './host'

/**
 * A JSON file in the root of the current library. A damaged one counts as missing: the host has put a copy of it aside.
 * Other failures may pass, and must not empty the list.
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
