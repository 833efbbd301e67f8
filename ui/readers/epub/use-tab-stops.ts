import { useCallback } from 'react'

const SKIPPED_CONTROLS = ':is(button, textarea, [role="option"])[tabindex="-1"]'

/**
 * The popups, tools and cards of the PDF reader are no tab stops, because that reader's focus manager handles Tab.
 * Below the element with this ref they become ordinary tab stops, and Enter selects a card.
 */
export const useTabStops = () =>
  useCallback((root: HTMLElement | null) => {
    if (!root) return
    const handle = ({ key, target }: KeyboardEvent) => {
      if (key === 'Tab') {
        for (const control of root.querySelectorAll<HTMLElement>(SKIPPED_CONTROLS)) control.tabIndex = 0
      } else if (key === 'Enter' && target instanceof HTMLElement && target.matches('.annotation'))
        target.click()
    }
    root.addEventListener('keydown', handle)
    return () => root.removeEventListener('keydown', handle)
  }, [])
