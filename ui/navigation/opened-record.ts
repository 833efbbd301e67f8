import { computed } from 'mobx'
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useParams } from 'react-router'
import { useStores } from '../common/inject'
import type { LibraryFileRecord } from '../common/types'

/**
 * Returns the record of the route's document as it was when the page opened, or else the record that came with a link. Also
 * stores the time at which the document was read.
 */
export function useOpenedRecord(): LibraryFileRecord | undefined {
  const { fileId = '' } = useParams()
  const { dataStore, workspaceStore } = useStores()
  const [file] = useState(() => {
    const record = dataStore.getFileData(fileId) ?? dataStore.deepLinkFile
    if (!record) return undefined
    // Old records lack the workspace, which is needed to save anything for the document.
    return { ...record, workspaceId: record.workspaceId ?? workspaceStore.curWorkspace?.workspaceId }
  })
  useEffect(() => {
    if (!file) return
    if (dataStore.deepLinkFile?.fileId === file.fileId) dataStore.setDeepLinkFile(null)
    // The session reports a failed save and repeats it.
    dataStore.updateFileData({ readTime: Date.now() }, file.fileId).catch(() => {})
  }, [file, dataStore])
  return file
}

/**
 * Returns the current record of a document. For observers: they are redrawn only when this record changes, not when another
 * document is opened.
 */
export function useFileRecord(fileId: string | undefined): LibraryFileRecord | undefined {
  const { dataStore } = useStores()
  return useMemo(() => computed(() => dataStore.getFileData(fileId)), [dataStore, fileId]).get()
}

/** Returns the element that the layout keeps for an open document, such as `epub-view-<fileId>`. Null in the first render. */
export function useReaderContainer(id: string): HTMLElement | null {
  const [container, setContainer] = useState<HTMLElement | null>(null)
  useLayoutEffect(() => setContainer(document.getElementById(id)), [id])
  return container
}
