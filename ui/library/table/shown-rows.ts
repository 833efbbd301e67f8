import { useVirtualizer } from '@tanstack/react-virtual'

export const ROW_HEIGHT_PX = 40
const HEAD_HEIGHT_PX = 32
/** Rows are mounted in groups, because each update of the list takes time, whether for one row or for a few. */
const ROWS_PER_GROUP = 3

/** Returns the indexes of the mounted rows: the visible ones, a few beyond them, and `kept`. */
export function useShownRows(count: number, scroller: HTMLElement | null, kept?: number) {
  const virtualizer = useVirtualizer({
    count: Math.ceil(count / ROWS_PER_GROUP),
    getScrollElement: () => scroller,
    estimateSize: () => ROWS_PER_GROUP * ROW_HEIGHT_PX,
    scrollMargin: HEAD_HEIGHT_PX,
    overscan: 2,
  })
  const parts = virtualizer.getVirtualItems()
  const first = (parts[0]?.index ?? 0) * ROWS_PER_GROUP
  const end = Math.min(first + parts.length * ROWS_PER_GROUP, count)
  const shown = Array.from({ length: end - first }, (_, place) => first + place)
  if (kept !== undefined && kept < first) shown.unshift(kept)
  if (kept !== undefined && kept >= end && kept < count) shown.push(kept)
  return { shown, isScrolling: virtualizer.isScrolling }
}

/** Returns the first and the last row that are completely visible. */
export function rowsInSight({ scrollTop, clientHeight }: HTMLElement) {
  const first = Math.ceil(scrollTop / ROW_HEIGHT_PX)
  const end = Math.floor((scrollTop + clientHeight - HEAD_HEIGHT_PX) / ROW_HEIGHT_PX)
  return { first, last: Math.max(first, end - 1) }
}

/** Scrolls only as far as needed to make the row visible. */
export function scrollToRow(scroller: HTMLElement, index: number) {
  const highest = index * ROW_HEIGHT_PX
  const lowest = highest + ROW_HEIGHT_PX + HEAD_HEIGHT_PX - scroller.clientHeight
  scroller.scrollTop = Math.max(lowest, Math.min(scroller.scrollTop, highest))
}
