import { useEffect, useRef } from 'react'
import { useStores } from '../../common/inject'
import { useDropTarget } from '../../kit'
import { draggedEntries, getWorkspaceFileIdFromDataTransfer, hasWorkspaceFileDragData } from '../folders'

/** Imports dropped files into the folder, and moves documents there that were dragged from elsewhere in the window. */
export function useDocumentDrop(folderId = '') {
  const { dataStore } = useStores()
  const page = useRef<HTMLDivElement>(null)
  const isOwn = useDragStartedWithin(page)
  const { isOver, dropProps } = useDropTarget({
    accepts: (types) => types.includes('Files') || (!isOwn.current && hasWorkspaceFileDragData({ types })),
    onDrop(data) {
      // The import panel shows the error beside the name of the file.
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

/** Whether the drag began on the page. A document that is dropped where it came from must not be moved. */
function useDragStartedWithin(page: { current: HTMLElement | null }) {
  const isOwn = useRef(false)
  useEffect(() => {
    const onDragStart = ({ target }: DragEvent) => {
      isOwn.current = page.current?.contains(target as Node) ?? false
    }
    window.addEventListener('dragstart', onDragStart, true) // captured, because the dragged element stops the event
    return () => window.removeEventListener('dragstart', onDragStart, true)
  }, [page])
  return isOwn
}
