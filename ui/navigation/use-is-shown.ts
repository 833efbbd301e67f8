import { computed } from 'mobx'
import { useMemo } from 'react'
import { tabsStore } from './tabs-store'

/**
 * Whether the document's tab is the active one. For observers: of all open documents, only the one that is left and the
 * one that is shown are rendered anew.
 */
export function useIsShown(fileId: string): boolean {
  const isShown = useMemo(() => computed(() => tabsStore.activeTab?.fileId === fileId), [fileId])
  return isShown.get()
}
