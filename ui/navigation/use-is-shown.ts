import { computed } from 'mobx'
import { useMemo } from 'react'
import { tabsStore } from './tabs-store'

/**
 * Whether the document's tab is the active one. For observers: when the tab changes, only the documents that are hidden and
 * shown by that are redrawn, not all open ones.
 */
export function useIsShown(fileId: string): boolean {
  const isShown = useMemo(() => computed(() => tabsStore.activeTab?.fileId === fileId), [fileId])
  return isShown.get()
}
