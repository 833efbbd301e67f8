// The widths of the columns: those that the page proposes or, once the user has dragged an edge, the stored ones.
import { useLayoutEffect, useRef, useState } from 'react'

export interface ColumnSize {
  id: string
  size: number
  minSize: number
  takesSpareWidth?: boolean
}

export interface ColumnWidth {
  id: string
  /** In pixels. */
  width: number
}

interface Place {
  /** The space for all columns together, in pixels. */
  room: number
  /** The width of the last column when the others leave it too little space. The table can then be scrolled. */
  lastWidth: number
}

const LEAST_SPARE_PX = 100
const LAST_WIDTH_PX = 150
const LAST_WIDTH_AFTER_DRAG_PX = 100

export function useColumnWidths(tableId: string, sizes: ColumnSize[], scroller: HTMLElement | null) {
  const [dragged, setDragged] = useState(() => readWidths(tableId))
  const [place, setPlace] = useState<Place>({ room: 0, lastWidth: LAST_WIDTH_PX })
  const widths = fitColumns(sizes, dragged, place)
  // The width to which the user has dragged, also below the minimum: from there the edge waits for the pointer to
  // return.
  const draggedTo = useRef<ColumnWidth>(undefined)

  useLayoutEffect(() => {
    if (!scroller) return
    const measure = () => {
      // The scroll bar lies in the right margin, so that the columns keep their widths when it appears.
      const room = scroller.offsetWidth - 2 * Number.parseFloat(getComputedStyle(scroller).paddingLeft)
      setPlace((before) => (before.room === room ? before : { room, lastWidth: LAST_WIDTH_PX }))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(scroller)
    return () => observer.disconnect()
  }, [scroller])

  return {
    widths,
    beginResize() {
      draggedTo.current = undefined
    },
    resize(id: string, distance: number) {
      const from =
        draggedTo.current?.id === id ? draggedTo.current : widths.find((column) => column.id === id)
      if (!from) return
      draggedTo.current = { id, width: from.width + distance }
      const asked = new Map(widths.map((column) => [column.id, column.width])).set(
        id,
        draggedTo.current.width,
      )
      const changed = { ...place, lastWidth: LAST_WIDTH_AFTER_DRAG_PX }
      setDragged(asked)
      setPlace(changed)
      localStorage.setItem(storageKey(tableId), JSON.stringify(fitColumns(sizes, asked, changed)))
    },
  }
}

export function fitColumns(sizes: ColumnSize[], dragged: Map<string, number> | undefined, place: Place) {
  const widths = sizes.map(({ id, size, minSize }) => ({
    id,
    width: Math.max(dragged?.get(id) ?? size, minSize),
  }))
  const last = widths.at(-1)
  if (!last) return widths
  const growing = dragged ? -1 : sizes.findIndex(({ takesSpareWidth }) => takesSpareWidth)
  if (widths[growing]) widths[growing].width += Math.max(place.room - total(widths), 0)
  const left = place.room - total(widths) + last.width
  last.width = left > LEAST_SPARE_PX ? left : place.lastWidth
  return widths
}

export const total = (widths: ColumnWidth[]) => widths.reduce((sum, { width }) => sum + width, 0)

const storageKey = (tableId: string) => `${tableId}-width`

function readWidths(tableId: string): Map<string, number> | undefined {
  const stored = localStorage.getItem(storageKey(tableId))
  if (!stored) return
  try {
    return new Map((JSON.parse(stored) as ColumnWidth[]).map(({ id, width }) => [id, Number(width) || 0]))
  } catch {
    return // Not written by this code. The next drag replaces it.
  }
}
