import { type FocusEvent, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { recordId, type TableRecord } from './table-model'

interface Place {
  id: string
  index: number
}

/** The `aria-rowindex` of a record's row. It counts from 1, and the head is the first row. */
export const rowNumber = (index: number) => index + 2
export const indexOf = (row: HTMLElement) => Number(row.ariaRowIndex) - rowNumber(0)

/** Keeps the index of the row that has or last had the focus. The arrow keys start from it. */
export function useActiveRow(records: TableRecord[], body: RefObject<HTMLElement | null>) {
  const [place, setPlace] = useState<Place>({ id: '', index: 0 })
  const [isFocused, setFocused] = useState(false)
  const isMoving = useRef(false)
  const focused = useRef<HTMLElement>(undefined)
  const active = useMemo(() => currentIndex(records, place), [records, place])
  const setActive = (index: number) => setPlace({ id: recordId(records[index] ?? {}), index })

  // Focuses the active row when it has just been mounted, or when the row that had the focus was removed.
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
    onFocus({ target }: FocusEvent<HTMLElement>) {
      const row = target.closest('tr')
      if (row) setActive(indexOf(row))
      focused.current = target
      setFocused(true)
    },
    onBlur({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) {
      setFocused(currentTarget.contains(relatedTarget))
    },
  }
}

/** Finds the active record again after the list has changed. When it was removed, the next one takes its place. */
function currentIndex(records: TableRecord[], { id, index }: Place): number {
  const isPlace = (record?: TableRecord) => record && recordId(record) === id
  const found = !id || isPlace(records[index]) ? index : records.findIndex(isPlace)
  return found < 0 ? Math.min(index, records.length - 1) : found
}
