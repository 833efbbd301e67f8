import { useHotkeys } from '@mantine/hooks'
import type { RefObject } from 'react'

/** Ctrl+F leads to the search of the page that is shown. `place` is an element of the page. */
export function useFindKey(place: RefObject<HTMLElement | null>, find: () => void) {
  const findIfShown = (event: KeyboardEvent) => {
    const isCovered = document.querySelector('[aria-modal="true"]')
    if (isCovered || !place.current?.checkVisibility()) return
    event.preventDefault()
    find()
  }
  useHotkeys([['mod+F', findIfShown, { preventDefault: false }]], [])
}
