// What is being dragged out of a list of the window.
import type { DragEvent } from 'react'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { setWorkspaceFileDragData } from './drag-data'

export type DraggedEntry = LibraryFileRecord | FolderRecord

/** One folder, or documents. An event tells it only after the drop, and then only the first document. */
let dragged: DraggedEntry[] = []
export const draggedEntries = (): readonly DraggedEntry[] => dragged

/** Properties that make an element drag a document or folder. `all` are the chosen documents, if it is one of them. */
export const entryDragProps = (entry: DraggedEntry, all: LibraryFileRecord[] = []) => ({
  draggable: true,
  onDragStart(event: DragEvent) {
    event.stopPropagation()
    if ('fileId' in entry) setWorkspaceFileDragData(event.dataTransfer, entry.fileId)
    dragged = 'fileId' in entry && all.includes(entry) ? all : [entry]
    window.dispatchEvent(new CustomEvent('fileDragStart', { detail: entry }))
    forgetAfterDrag()
  },
})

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
