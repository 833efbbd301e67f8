import { useEffect, useState } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { tabsStore } from '../../navigation'

/** The document of the active tab, with the changes that its reader has just reported. For observers. */
export function useCurrentDocument(): LibraryFileRecord | undefined {
  const { dataStore } = useStores()
  const { activeTab, tabPages, lastActiveKey } = tabsStore
  /** The saved page that a web tab shows. It changes when the user follows links within the tab. */
  const [link, setLink] = useState<{ tabUrl: string; file?: LibraryFileRecord }>()
  const [parsed, setParsed] = useState<LibraryFileRecord>()
  const shown = link?.tabUrl === lastActiveKey ? link.file : dataStore.getFileData(activeTab?.fileId)
  const current = parsed ?? shown

  useBusEvent(customEvents.openLinkChange, (file) =>
    setLink({ tabUrl: tabsStore.lastActiveKey, file: file ?? undefined }),
  )
  useBusEvent(customEvents.updateParsePDF, ({ fileId, parseData }) => {
    if (current?.fileId === fileId) setParsed({ ...current, parseData })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: after any change of the tabs the library's record counts
  useEffect(() => setParsed(undefined), [tabPages, lastActiveKey])
  return current
}
