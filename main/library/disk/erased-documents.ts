// Deletes documents for good. With thousands of them this takes a while, so what is still to be deleted is noted on disk,
// and the next start goes on with it.
import { dirname, relative } from 'node:path'
import { partition, uniq } from 'es-toolkit'
import { Emitter } from '../../../base/emitter'
import type { DocumentPlace } from '../../../bridge/records'
import { appLogger, inside } from '../../host'
import { isKeptByLibrary } from '../lists/library-lists'
import { DocumentNotes } from './document-notes'
import { placeKey } from './document-places'
import { getLibraryPath } from './files'
import { isLibraryThere } from './library-presence'
import { removeDocument } from './remove-document'

export interface ErasedDocument {
  library: string
  path: string
  fileId?: string
}

const notes = new DocumentNotes<ErasedDocument>('erased-documents.jsonl')

/** Must be called before the last list that names the documents is stored without them. */
export function noteErased(documents: readonly DocumentPlace[]): ErasedDocument[] {
  const erased = documents.map(({ path, fileId, workspaceId }) => ({
    library: getLibraryPath(workspaceId),
    path,
    fileId,
  }))
  notes.add(erased.filter(isInLibrary))
  return erased
}

function isInLibrary({ library, path }: ErasedDocument): boolean {
  const file = typeof path === 'string' ? inside(library, path) : undefined
  return file !== undefined && !isKeptByLibrary(relative(library, file))
}

/** A damaged record can name a folder, and a link can lead out of the library. Both would be refused at each start. */
const REFUSALS = ['ERR_FS_EISDIR', 'linkLeavesLibrary']

/**
 * Deletes the files of documents that `noteErased` has returned, except for those that are listed again. Returns false when
 * some couldn't be deleted. The next start tries these again.
 */
export async function eraseDocuments(documents: readonly ErasedDocument[]): Promise<boolean> {
  const done = new Set<ErasedDocument>()
  let isComplete = true
  for (const document of documents) {
    try {
      await removeDocument(document, document.library)
      done.add(document)
    } catch (error) {
      isComplete = false
      if (REFUSALS.includes((error as NodeJS.ErrnoException).code ?? '')) done.add(document)
      appLogger.error('Failed to remove a document:', { path: document.path, error })
    }
  }
  notes.keep((document) => !done.has(document))
  events.emit('erased', undefined)
  return isComplete
}

const events = new Emitter<{ erased: undefined }>()

/** Returns a function that removes the listener. */
export const onDocumentsErased = (listener: () => void) => events.on('erased', listener)

/** Deletes what the last run of the host had no time for. Documents on an unplugged drive stay noted. */
export async function eraseLeftDocuments(): Promise<boolean> {
  const left = notes.readLeft()
  const libraries = uniq(left.map(({ library }) => library))
  const areThere = await Promise.all(libraries.map(isLibraryThere))
  const [reachable, others] = partition(left, ({ library }) => areThere[libraries.indexOf(library)])
  return (await eraseDocuments(reachable)) && !others.length
}

/** Returns whether documents in this folder of the library are still to be deleted. */
export const isBeingErased = (library: string, folder: string): boolean =>
  notes.all.some(
    (document) => document.library === library && dirname(placeKey(document.path)) === placeKey(folder),
  )

/** Returns the ids of the documents in the library that are still to be deleted. */
export const idsBeingErased = (library: string): (string | undefined)[] =>
  notes.all.filter((document) => document.library === library).map(({ fileId }) => fileId)
