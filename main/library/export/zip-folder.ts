import { listFolder } from '../disk/host-files'
import { REPLACED_FOLDER } from '../disk/replaced-files'
import { writeZip } from './zip-writer'

/** Writes the contents of the folder to the root of an archive. */
export async function zipFolder(folder: string, target: string): Promise<void> {
  const entries = await listFolder(folder)
  await writeZip(
    target,
    entries.filter(({ name, file }) => file !== target && !name.startsWith(`${REPLACED_FOLDER}/`)),
  )
}
