import { type FocusEvent, type PointerEvent, useState } from 'react'

/**
 * Returns whether the pointer or the focus is in a row. Only that row needs its buttons: in a long list they take
 * longer to draw than all the texts. Spread `rowProps` on the row's element.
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
