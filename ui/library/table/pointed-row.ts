import { type PointerEvent, type RefObject, useEffect, useState } from 'react'
import { indexOf } from './active-row'

/**
 * Returns the index of the row under the pointer, which shows its buttons. It doesn't change while the user scrolls,
 * because drawing buttons for every passing row would slow the list down.
 */
export function usePointedRow(body: RefObject<HTMLElement | null>, isScrolling: boolean) {
  const [pointed, setPointed] = useState<number>()
  const setPointedRow = (row?: HTMLElement | null) => setPointed(row ? indexOf(row) : undefined)

  useEffect(() => {
    if (isScrolling) return
    const row = body.current?.querySelector<HTMLElement>('tr:hover')
    if (row) setPointed(indexOf(row))
  }, [body, isScrolling])

  return {
    pointed,
    onPointerOver({ target }: PointerEvent<HTMLElement>) {
      if (!isScrolling) setPointedRow((target as HTMLElement).closest('tr'))
    },
    onPointerLeave: () => setPointedRow(),
  }
}
