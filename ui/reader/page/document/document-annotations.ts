// Opens and closes the stored annotations of PDFs and books.
import type { AnnotationRecord } from '../../../../base/pdf/types'
import { host } from '../../../common/host'
import { storeMessage } from '../../../common/texts'
import type { LibraryFileRecord, OpenRecord } from '../../../common/types'
import { toast } from '../../../kit'
import { type DataStore, session } from '../../../library'
import type { AnnotationSource } from '../../core/annotation-store'
import { AnnotationStores } from '../../core/annotation-stores'
import { readPart } from './document-data'

const annotationStores = new AnnotationStores(session)

/** Never rejects. If the list cannot be read, the user is notified and the store has a `failure`. */
export async function openAnnotations(file: LibraryFileRecord, dataStore: DataStore) {
  const store = await annotationStores.open(file, annotationSource(file, dataStore))
  if (store.failure) {
    toast.error(
      storeMessage('sivu2331', '标注无法读取'),
      storeMessage('sivu2332', '为避免丢失，文档暂为只读。'),
    )
  }
  return store
}

/** Saves the last changes. Call it once for each call of `openAnnotations`. */
export const closeAnnotations = (file: LibraryFileRecord) => annotationStores.close(file)

function annotationSource(file: LibraryFileRecord, dataStore: DataStore): AnnotationSource {
  // Stores and the files of PDFs have the newest annotation first. The files of books have it last.
  const reorder = <T>(list: T) => (file.classify === 'epub' && Array.isArray(list) ? list.toReversed() : list)
  const toStored = (list: AnnotationRecord[]) => reorder(list) as object[] as OpenRecord[]
  return {
    read: async () => reorder(await readPart(file, 'annotations', true)),
    write: (list, base) => dataStore.updateAnnotations(toStored(list), file, base && toStored(base)),
    exists: async () => {
      // This throws while the whole library is missing, because the document may come back.
      await readPart(file, 'annotations')
      return host.file.fileExist(file)
    },
    onSaveFailure: () =>
      toast.error(
        storeMessage('sivu2329', '标注无法保存'),
        storeMessage('sivu2330', '标注已暂存，将尽快保存。'),
      ),
  }
}
