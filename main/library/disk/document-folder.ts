// Each new document in the library gets a folder of its own: `<kind>/<id>`.
import { basename, join, sep } from 'node:path'
import { inside } from '../../host'
import { callInThread } from './file-work'
import { requireInLibrary } from './library-presence'
import { noteUnlisted } from './unlisted-documents'

/**
 * Creating the folder also tests whether the id is free, because two documents may arrive with the same one at the same
 * time. The library itself is never created, so that nothing is written where an unplugged drive should be.
 */
export async function makeDocumentFolder(library: string, kind: string, id: string) {
  if (!isPlainName(kind) || !isPlainName(id)) throw new Error(`"${kind}/${id}" is no place for a document`)
  const folder = join(library, kind, id)
  await requireInLibrary(library, folder)
  const forget = noteUnlisted(library, kind, id)
  let isNew = false
  try {
    isNew = await makeFolder(folder).catch(async () => {
      await makeFolder(join(library, kind)) // It is missing only for the first document of its kind.
      return makeFolder(folder)
    })
  } finally {
    if (!isNew) forget()
  }
  return { folder, isNew }
}

const isPlainName = (name: string) => basename(name) === name && inside(sep, name) !== undefined

/** Returns false when the folder exists already. */
async function makeFolder(path: string): Promise<boolean> {
  try {
    await callInThread(['mkdirSync', path, 0o777])
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}
