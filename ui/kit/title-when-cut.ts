import type { PointerEvent } from 'react'

/** For text that may end in an ellipsis: its tooltip tells the whole, but only when something is missing. */
export const titleWhenCut = {
  // Moved, not entered: while a list scrolls, its texts pass under a pointer that stands still.
  onPointerMove({ currentTarget: text }: PointerEvent<HTMLElement>) {
    const isCut = text.scrollWidth > text.clientWidth || text.scrollHeight > text.clientHeight + 1
    const title = isCut ? (text.textContent ?? '') : ''
    if (text.title !== title) text.title = title
  },
}
