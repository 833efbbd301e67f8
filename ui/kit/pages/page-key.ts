import { useHotkeys } from '@mantine/hooks'
import type { RefObject } from 'react'

/** Adds a shortcut that works only while its page is shown; hidden pages stay mounted. `place` is an element of the page. */
export function usePageKey(place: RefObject<HTMLElement | null>, keys: string, run: () => void) {
  const runIfShown = (event: KeyboardEvent) => {
    const isCovered = document.querySelector('[aria-modal="true"]')
    if (isCovered || !place.current?.checkVisibility()) return
    event.preventDefault()
    run()
  }
  useHotkeys([[keys, runIfShown, { preventDefault: false }]], [], true)
}

/** Calls `find` when Ctrl+F is pressed on the page that is shown. */
export const useFindKey = (place: RefObject<HTMLElement | null>, find: () => void) =>
  usePageKey(place, 'mod+F', find)
