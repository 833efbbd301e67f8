// What is being dragged out of a list of the window.
import type { DragEvent } from 'react'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { setWorkspaceFileDragData } from './drag-data'

export type DraggedEntry = LibraryFileRecord | FolderRecord

/** One folder, or documents. An event tells it only after the drop, and then only the first document. */
let dragged: DraggedEntry[] = []
export const draggedEntries = (): readonly DraggedEntry[] => dragged

/** Properties that make an element drag a document or folder. */
export const entryDragProps = (entry: DraggedEntry) => ({
  draggable: true,
  onDragStart: (event: DragEvent) => startEntryDrag(event, entry),
})

/** `chosen` are the ticked documents of a list. They go along if the dragged one is among them. */
export function startEntryDrag(event: DragEvent, entry: DraggedEntry, chosen: LibraryFileRecord[] = []) {
  event.stopPropagation()
  const isFile = 'fileId' in entry
  if (isFile) setWorkspaceFileDragData(event.dataTransfer, entry.fileId)
  dragged = isFile && chosen.includes(entry) ? chosen : [entry]
  window.dispatchEvent(new CustomEvent('fileDragStart', { detail: entry }))
  forgetAfterDrag()
}

/**
 * An element that leaves the page while it is dragged, as one that is dropped into another folder may, never hears of
 * the end. But as long as something is dragged, no pointer moves.
 */
function forgetAfterDrag() {
  const listening = new AbortController()
  const forget = () => {
    listening.abort()
    dragged = []
    window.dispatchEvent(new CustomEvent('fileDragEnd'))
  }
  for (const type of ['dragend', 'pointermove'])
    window.addEventListener(type, forget, { signal: listening.signal, capture: true })
}
