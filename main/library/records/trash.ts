// Documents in the trash stay in the library until the trash is emptied.
import { join } from 'node:path'
import type { TrashEntry } from '../../../bridge/records'
import { getAppPaths, type Handlers } from '../../host'
import { eraseDocuments, noteErased } from '../disk/erased-documents'
import { adoptOldList, readList, writeList } from './lists'

export const trashRequests = {
  'file.getTrash': async () => {
    await adoptOldList('trash.json', join(getAppPaths().sivuData.path, 'trash/trash.json'))
    return readList<TrashEntry>('trash.json')
  },
  'file.saveTrash': async (entries, erased = []) => {
    // `noteErased` is called before the list changes, and erasing starts only after the list is
    // stored. If `writeList` throws, this call erases nothing.
    const noted = noteErased(erased)
    await writeList('trash.json', entries)
    return eraseDocuments(noted)
  },
} satisfies Handlers
