// The documents or the folder that the user is dragging within the window.
import type { DragEvent } from 'react'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { setWorkspaceFileDragData } from './drag-data'

export type DraggedEntry = LibraryFileRecord | FolderRecord

/** One folder, or any number of documents. The drag events themselves carry one document, readable only on the drop. */
let dragged: DraggedEntry[] = []
export const draggedEntries = (): readonly DraggedEntry[] => dragged

/** Properties that make an element drag a document or folder. */
export const entryDragProps = (entry: DraggedEntry) => ({
  draggable: true,
  onDragStart: (event: DragEvent) => startEntryDrag(event, entry),
})

/** `chosen` are the ticked documents of a list. All of them are dragged if `entry` is one of them. */
export function startEntryDrag(event: DragEvent, entry: DraggedEntry, chosen: LibraryFileRecord[] = []) {
  event.stopPropagation()
  const isFile = 'fileId' in entry
  if (isFile) setWorkspaceFileDragData(event.dataTransfer, entry.fileId)
  dragged = isFile && chosen.includes(entry) ? chosen : [entry]
  window.dispatchEvent(new CustomEvent('fileDragStart', { detail: entry }))
  clearAfterDrag()
}

/**
 * An element that is removed before the drag ends, as after a drop into another folder, fires no `dragend`. Browsers
 * send no pointer events during a drag, so the next `pointermove` also shows that it has ended.
 */
function clearAfterDrag() {
  const listening = new AbortController()
  const clear = () => {
    listening.abort()
    dragged = []
    window.dispatchEvent(new CustomEvent('fileDragEnd'))
  }
  for (const type of ['dragend', 'pointermove'])
    window.addEventListener(type, clear, { signal: listening.signal, capture: true })
}
