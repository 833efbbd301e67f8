import { type PointerEvent, type RefObject, useEffect, useState } from 'react'
import { indexOf } from './active-row'

/**
 * The place of the row under the pointer, which shows its buttons. While one scrolls, rows only pass by there, and
 * making buttons for each would hold the list up.
 */
export function usePointedRow(body: RefObject<HTMLElement | null>, isScrolling: boolean) {
  const [pointed, setPointed] = useState<number>()
  const pointAt = (row?: HTMLElement | null) => setPointed(row ? indexOf(row) : undefined)

  useEffect(() => {
    if (isScrolling) return
    const row = body.current?.querySelector<HTMLElement>('tr:hover')
    if (row) setPointed(indexOf(row))
  }, [body, isScrolling])

  return {
    pointed,
    onPointerOver({ target }: PointerEvent<HTMLElement>) {
      if (!isScrolling) pointAt((target as HTMLElement).closest('tr'))
    },
    onPointerLeave: () => pointAt(),
  }
}
