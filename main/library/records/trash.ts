// Documents in the trash stay in the library until the trash is emptied.
import { join } from 'node:path'
import type { DocumentPlace, TrashEntry } from '../../../bridge/records'
import { appLogger, getAppPaths, type Handlers } from '../../host'
import { removeDocument } from '../disk/remove-document'
import { adoptOldList, readList, writeList } from './lists'

export const trashRequests = {
  'file.getTrash': async () => {
    await adoptOldList('trash.json', join(getAppPaths().sivuData.path, 'trash/trash.json'))
    return readList<TrashEntry>('trash.json')
  },
  'file.saveTrash': async (entries, erased = []) => {
    await writeList('trash.json', entries)
    return removeDocuments(erased)
  },
} satisfies Handlers

/** Returns false when a document couldn't be removed. The others are removed all the same. */
export async function removeDocuments(documents: readonly DocumentPlace[]): Promise<boolean> {
  let isDone = true
  for (const document of documents) {
    try {
      await removeDocument(document)
    } catch (error) {
      isDone = false
      appLogger.error('Failed to remove a document:', { path: document?.path, error })
    }
  }
  return isDone
}
