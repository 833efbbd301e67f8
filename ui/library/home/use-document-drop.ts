import { useEffect, useRef } from 'react'
import { useStores } from '../../common/inject'
import { useDropTarget } from '../../kit'
import { draggedEntries, getWorkspaceFileIdFromDataTransfer, hasWorkspaceFileDragData } from '../folders'

/** Files of the system are imported into the folder; documents that are dragged from elsewhere in the window move there. */
export function useDocumentDrop(folderId = '') {
  const { dataStore } = useStores()
  const page = useRef<HTMLDivElement>(null)
  const isOwn = useDragStartedWithin(page)
  const { isOver, dropProps } = useDropTarget({
    accepts: (types) => types.includes('Files') || (!isOwn.current && hasWorkspaceFileDragData({ types })),
    onDrop(data) {
      // What goes wrong with a file stands beside its name among the imports.
      if (data.files.length) dataStore.dropFile([...data.files], folderId).catch(() => {})
      else void dataStore.updateFileData({ folderId }, droppedIds(data))
    },
  })
  return { isOver, dropProps: { ref: page, ...dropProps } }
}

function droppedIds(data: DataTransfer): string[] {
  const dragged = draggedEntries().flatMap((entry) => ('fileId' in entry ? [entry.fileId] : []))
  return dragged.length ? dragged : [getWorkspaceFileIdFromDataTransfer(data) ?? []].flat()
}

/** Who lets go of a document on the page from which it came wants nothing of it. */
function useDragStartedWithin(page: { current: HTMLElement | null }) {
  const isOwn = useRef(false)
  useEffect(() => {
    const note = ({ target }: DragEvent) => {
      isOwn.current = page.current?.contains(target as Node) ?? false
    }
    window.addEventListener('dragstart', note, true) // the dragged thing keeps the event to itself
    return () => window.removeEventListener('dragstart', note, true)
  }, [page])
  return isOwn
}
