import { type FocusEvent, type PointerEvent, useState } from 'react'

/**
 * Whether the pointer or the focus is in a row. Only that row needs its buttons: in a long list they cost more to draw
 * than all the texts. `rowProps` belong to the row's element.
 */
export function useNearRow() {
  const [isNear, setNear] = useState(false)
  const rowProps = {
    onPointerEnter: () => setNear(true),
    onPointerLeave: ({ currentTarget }: PointerEvent) =>
      setNear(currentTarget.contains(document.activeElement)),
    onFocus: () => setNear(true),
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => setNear(currentTarget.contains(relatedTarget)),
  }
  return { isNear, rowProps }
}
