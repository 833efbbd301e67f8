// A new document lies in the library before a list names it. If the host ends in between, no list would ever show the
// document, but a sync would still upload it. So new documents are noted on disk, and the next start removes those that
// no list names.
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { LibraryFileRecord } from '../../../bridge/records'
import { appLogger, ifMissing } from '../../host'
import { DocumentNotes } from './document-notes'

/** The document's folder is `<library>/<kind>/<id>`. */
interface NewDocument {
  library: string
  kind: string
  id: string
  /** The time of the note. An older folder of that name belongs to another document, which may be in the trash. */
  time: number
}

const TIME_TOLERANCE_MS = 1000 // Disks round their times, some to whole seconds.

const notes = new DocumentNotes<NewDocument>('unlisted-documents.jsonl')

/** Must be called before the folder is created. Returns a function that removes the note. */
export function noteUnlisted(library: string, kind: string, id: string): () => void {
  const document = { library, kind, id, time: Date.now() }
  notes.add([document])
  return () => notes.keep((other) => other !== document)
}

/** Must be called after the library's list of documents is stored. */
export function noteListed(library: string, documents: readonly LibraryFileRecord[]) {
  if (!notes.all.some((document) => document.library === library)) return
  const ids = new Set(documents.map(({ fileId }) => fileId))
  notes.keep((document) => document.library !== library || !ids.has(document.id))
}

/** Removes the documents that the last run of the host left unlisted. Those on an unplugged drive stay noted. */
export async function removeUnlistedDocuments(
  removeFolder: (library: string, folder: string) => Promise<void>,
): Promise<void> {
  const left = notes.readLeft()
  const removed = new Set<NewDocument>()
  for (const document of left) {
    const { library, kind, id, time } = document
    const folder = join(kind, id)
    try {
      const made = (await stat(join(library, folder)).catch(ifMissing))?.birthtimeMs
      if (made === undefined || made >= time - TIME_TOLERANCE_MS) await removeFolder(library, folder)
      removed.add(document)
    } catch (error) {
      appLogger.warn('A document that was never listed is still on the disk:', { ...document, error })
    }
  }
  notes.keep((document) => !removed.has(document))
}
