import { computed } from 'mobx'
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useParams } from 'react-router'
import { useStores } from '../common/inject'
import type { LibraryFileRecord } from '../common/types'

/**
 * The record of the route's document as it was when the page opened, else the one that a link brought along. The
 * library notes that it is read now.
 */
export function useOpenedRecord(): LibraryFileRecord | undefined {
  const { fileId = '' } = useParams()
  const { dataStore, workspaceStore } = useStores()
  const [file] = useState(() => {
    const record = dataStore.getFileData(fileId) ?? dataStore.deepLinkFile
    if (!record) return undefined
    // Old records lack the workspace, in which everything that belongs to the document is saved.
    return { ...record, workspaceId: record.workspaceId ?? workspaceStore.curWorkspace?.workspaceId }
  })
  useEffect(() => {
    if (!file) return
    if (dataStore.deepLinkFile?.fileId === file.fileId) dataStore.setDeepLinkFile(null)
    // The session tells the user of a failed save, and repeats it.
    dataStore.updateFileData({ readTime: Date.now() }, file.fileId).catch(() => {})
  }, [file, dataStore])
  return file
}

/**
 * The record of a document as it is now. For observers: opening a document changes its own record, and the screens of
 * all other open documents needn't be rendered anew for that.
 */
export function useFileRecord(fileId: string | undefined): LibraryFileRecord | undefined {
  const { dataStore } = useStores()
  return useMemo(() => computed(() => dataStore.getFileData(fileId)), [dataStore, fileId]).get()
}

/** The element that the layout keeps for an open document, such as `epub-view-<fileId>`; null in the first render. */
export function useReaderContainer(id: string): HTMLElement | null {
  const [container, setContainer] = useState<HTMLElement | null>(null)
  useLayoutEffect(() => setContainer(document.getElementById(id)), [id])
  return container
}
