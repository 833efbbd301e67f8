import type { PointerEvent } from 'react'

/** For text that may end in an ellipsis: its tooltip tells the whole, but only when something is missing. */
export const titleWhenCut = {
  onPointerEnter({ currentTarget: text }: PointerEvent<HTMLElement>) {
    const isCut = text.scrollWidth > text.clientWidth || text.scrollHeight > text.clientHeight + 1
    text.title = isCut ? (text.textContent ?? '') : ''
  },
}
