import { useEffect, useRef } from 'react'
import { useStores } from '../../common/inject'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { useDropTarget } from '../../kit'

/** Files of the system are imported into the folder; a document that is dragged from the sidebar moves there. */
export function useDocumentDrop(folderId = '') {
  const { dataStore } = useStores()
  const dragged = useDraggedEntry()
  return useDropTarget({
    accepts: (types) => types.includes('Files') || isDocument(dragged.current),
    onDrop({ files }) {
      // What goes wrong with a file stands beside its name among the imports.
      if (files.length) dataStore.dropFile([...files], folderId).catch(() => {})
      else if (isDocument(dragged.current))
        void dataStore.updateFileData({ folderId }, dragged.current.fileId)
    },
  })
}

type Entry = LibraryFileRecord | FolderRecord

const isDocument = (entry?: Entry): entry is LibraryFileRecord => Boolean(entry && 'fileId' in entry)

/** What is being dragged out of the sidebar. */
function useDraggedEntry() {
  const dragged = useRef<Entry>(undefined)
  useEffect(() => {
    const start = (event: Event) => {
      dragged.current = (event as CustomEvent<Entry>).detail
    }
    const end = () => {
      dragged.current = undefined
    }
    window.addEventListener('fileDragStart', start)
    window.addEventListener('fileDragEnd', end)
    return () => {
      window.removeEventListener('fileDragStart', start)
      window.removeEventListener('fileDragEnd', end)
    }
  }, [])
  return dragged
}
