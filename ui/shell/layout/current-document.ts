import { useEffect, useRef, useState } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { tabsStore } from '../../navigation'

/** The document of the active tab, as the library has it or as its reader has just changed it. For observers. */
export function useCurrentDocument(): LibraryFileRecord | undefined {
  const { dataStore } = useStores()
  const { activeTab, tabPages, lastActiveKey } = tabsStore
  const [told, setTold] = useState<{ file?: LibraryFileRecord }>()
  /** A web page that says which document it shows now changes its tab right after. */
  const isTabChangeExpected = useRef(false)
  const current = told ? told.file : dataStore.getFileData(activeTab?.fileId)

  useBusEvent(customEvents.openLinkChange, (file) => {
    isTabChangeExpected.current = true
    setTold({ file: file ?? undefined })
  })
  useBusEvent(customEvents.updateParsePDF, ({ fileId, parseData }) => {
    if (current?.fileId === fileId) setTold({ file: { ...current, parseData } })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: any change of the tabs ends what was told
  useEffect(() => {
    if (!isTabChangeExpected.current) setTold(undefined)
    isTabChangeExpected.current = false
  }, [tabPages, lastActiveKey])
  return current
}
