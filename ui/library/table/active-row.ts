import { type FocusEvent, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { recordId, type TableRecord } from './table-model'

interface Place {
  id: string
  index: number
}

/** The first row is the head. */
export const rowNumber = (index: number) => index + 2
export const indexOf = (row: HTMLElement) => Number(row.ariaRowIndex) - rowNumber(0)

/** The row where the focus is or was last. Keys start from it. */
export function useActiveRow(records: TableRecord[], body: RefObject<HTMLElement | null>) {
  const [place, setPlace] = useState<Place>({ id: '', index: 0 })
  const [isFocused, setFocused] = useState(false)
  const isMoving = useRef(false)
  const focused = useRef<HTMLElement>(undefined)
  const active = useMemo(() => currentIndex(records, place), [records, place])
  const setActive = (index: number) => setPlace({ id: recordId(records[index] ?? {}), index })

  // The row may have just come into the page; or the one with the focus has left it, and its neighbour follows.
  useLayoutEffect(() => {
    const isLost = isFocused && focused.current?.isConnected === false
    if (!isMoving.current && !isLost) return
    isMoving.current = false
    const row = body.current?.querySelector<HTMLElement>(`[aria-rowindex="${rowNumber(active)}"]`)
    row?.focus({ preventScroll: true })
  })

  return {
    active,
    isFocused,
    goTo(index: number) {
      isMoving.current = true
      setFocused(true)
      setActive(index)
    },
    noteFocus({ target }: FocusEvent<HTMLElement>) {
      const row = target.closest('tr')
      if (row) setActive(indexOf(row))
      focused.current = target
      setFocused(true)
    },
    noteBlur({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) {
      setFocused(currentTarget.contains(relatedTarget))
    },
  }
}

/** A row keeps its place in the order while others come or go. When it goes itself, the next one takes the place. */
function currentIndex(records: TableRecord[], { id, index }: Place): number {
  const isPlace = (record?: TableRecord) => record && recordId(record) === id
  const found = !id || isPlace(records[index]) ? index : records.findIndex(isPlace)
  return found < 0 ? Math.min(index, records.length - 1) : found
}
