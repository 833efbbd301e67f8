import type { PointerEvent } from 'react'

/** For text that may end in an ellipsis: the tooltip shows the whole text, but only while some of it is cut off. */
export const titleWhenCut = {
  // `onPointerEnter` would also run for every text that scrolls past a resting pointer.
  onPointerMove({ currentTarget: text }: PointerEvent<HTMLElement>) {
    const isCut = text.scrollWidth > text.clientWidth || text.scrollHeight > text.clientHeight + 1
    const title = isCut ? (text.textContent ?? '') : ''
    if (text.title !== title) text.title = title
  },
}
