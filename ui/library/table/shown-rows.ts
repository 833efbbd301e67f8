import { useVirtualizer } from '@tanstack/react-virtual'

export const ROW_HEIGHT_PX = 40
const HEAD_HEIGHT_PX = 32
/** Rows come and go together: drawing the list again takes its time, whether for one row or for a few. */
const ROWS_AT_ONCE = 3

/** Which of the rows are in the page: those in sight, a few beyond, and the one that shall be kept. */
export function useShownRows(count: number, scroller: HTMLElement | null, kept?: number) {
  const virtualizer = useVirtualizer({
    count: Math.ceil(count / ROWS_AT_ONCE),
    getScrollElement: () => scroller,
    estimateSize: () => ROWS_AT_ONCE * ROW_HEIGHT_PX,
    scrollMargin: HEAD_HEIGHT_PX,
    overscan: 2,
  })
  const parts = virtualizer.getVirtualItems()
  const first = (parts[0]?.index ?? 0) * ROWS_AT_ONCE
  const end = Math.min(first + parts.length * ROWS_AT_ONCE, count)
  const shown = Array.from({ length: end - first }, (_, place) => first + place)
  if (kept !== undefined && kept < first) shown.unshift(kept)
  if (kept !== undefined && kept >= end && kept < count) shown.push(kept)
  return { shown, isScrolling: virtualizer.isScrolling }
}

/** The rows that one sees whole. */
export function rowsInSight({ scrollTop, clientHeight }: HTMLElement) {
  const first = Math.ceil(scrollTop / ROW_HEIGHT_PX)
  const end = Math.floor((scrollTop + clientHeight - HEAD_HEIGHT_PX) / ROW_HEIGHT_PX)
  return { first, last: Math.max(first, end - 1) }
}

/** No further than needed. */
export function scrollToRow(scroller: HTMLElement, index: number) {
  const highest = index * ROW_HEIGHT_PX
  const lowest = highest + ROW_HEIGHT_PX + HEAD_HEIGHT_PX - scroller.clientHeight
  scroller.scrollTop = Math.max(lowest, Math.min(scroller.scrollTop, highest))
}
