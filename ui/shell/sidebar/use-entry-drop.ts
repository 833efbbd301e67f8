import { type DragEvent, useEffect, useState } from 'react'
import { useStores } from '../../common/inject'
import {
  draggedEntries,
  getWorkspaceFileIdFromDataTransfer,
  SIVU_WORKSPACE_FILE_DRAG_MIME,
  useDocumentActions,
  useFolderActions,
} from '../../library'

/** During a drag, a folder unfolds after the pointer has rested on it for this long. */
const UNFOLD_DELAY_MS = 600

/**
 * Lets the user drop files of the system, documents from any list and folders on the folders of a tree. An element names
 * its folder in `data-drop`. Everything else stands for the top level, whose id is empty.
 */
export function useEntryDrop(unfold: (folderId: string) => void) {
  const { dataStore, workspaceStore } = useStores()
  const documents = useDocumentActions()
  const folders = useFolderActions()
  const [overId, setOverId] = useState<string>()

  useEffect(() => {
    if (!overId) return
    const timer = setTimeout(() => unfold(overId), UNFOLD_DELAY_MS)
    return () => clearTimeout(timer)
  }, [overId, unfold])

  /** Whether a drop here would change anything. */
  const isWanted = ({ dataTransfer: { types } }: DragEvent, folderId: string) => {
    const [entry] = draggedEntries()
    if (types.includes('Files')) return true
    if (!entry) return types.includes(SIVU_WORKSPACE_FILE_DRAG_MIME)
    if ('fileId' in entry) return draggedEntries().some((file) => (file.folderId ?? '') !== folderId)
    const isSubfolder = Boolean(workspaceStore.getFolder(folderId)?.pid)
    return !isSubfolder && entry.folderId !== folderId && (entry.pid ?? '') !== folderId
  }

  const drop = ({ dataTransfer }: DragEvent, folderId: string) => {
    const [entry] = draggedEntries()
    // The import panel shows failures beside the name of each file.
    if (dataTransfer.files.length)
      return dataStore.dropFile([...dataTransfer.files], folderId).catch(() => {})
    if (entry && !('fileId' in entry)) return folders.move(entry, folderId)
    const dropped = dataStore.getFileData(getWorkspaceFileIdFromDataTransfer(dataTransfer) ?? undefined)
    const files = draggedEntries().filter((one) => 'fileId' in one)
    return documents.moveToFolder(files.length || !dropped ? files : [dropped], folderId)
  }

  const dropProps = {
    onDragOver(event: DragEvent) {
      const folderId = folderAt(event)
      const isTarget = isWanted(event, folderId)
      setOverId(isTarget ? folderId : undefined)
      if (!isTarget) return
      event.preventDefault()
      event.stopPropagation()
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOverId(undefined)
    },
    onDrop(event: DragEvent) {
      setOverId(undefined)
      const folderId = folderAt(event)
      if (!isWanted(event, folderId)) return
      event.preventDefault()
      event.stopPropagation()
      void drop(event, folderId)
    },
  }
  return { overId, dropProps }
}

const folderAt = ({ target }: DragEvent) =>
  (target as Element).closest<HTMLElement>('[data-drop]')?.dataset.drop ?? ''
