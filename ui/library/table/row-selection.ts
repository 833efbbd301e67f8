import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { recordId, type TableRecord } from './table-model'

/** A click on these elements keeps the selection, because they work with it. */
const SELECTION_TOOLS = '.table-selected-popover'
/** Pressing such a row may begin a drag of all ticked rows, so only a complete click clears the selection. */
const DRAGGABLE_TICKED_ROW = 'tr[draggable="true"][aria-selected="true"]'

/** Ticks single rows and ranges. Rows are given by their index in the shown order. */
export interface RowSelection<Item extends TableRecord> {
  /** In the order of the data. */
  records: Item[]
  has(record: Item): boolean
  /** With `isRange` also the rows between this one and the one that was toggled last. */
  toggle(index: number, isRange: boolean): void
  /** Ticks exactly the rows from `one` to `other`. */
  selectBetween(one: number, other: number): void
  selectAll(): void
  clear(): void
}

export function useRowSelection<Item extends TableRecord>(
  data: Item[],
  shown: Item[],
  onSelect?: (records: Item[]) => void,
): RowSelection<Item> {
  const [ids, setIds] = useState<ReadonlySet<string>>(new Set())
  const lastToggled = useRef('')
  const records = useMemo(() => selectedAmong(data, ids), [data, ids])
  const clear = () => setIds(new Set())
  const notifySelect = useEffectEvent(() => onSelect?.(records))

  useEffect(() => {
    // Records that have left the table are removed, or they would be ticked when they return.
    if (ids.size > records.length) setIds(new Set(records.map(recordId)))
    notifySelect()
  }, [records, ids])
  useClickElsewhere(records.length > 0, clear)

  const idsBetween = (one: number, other: number) =>
    shown.slice(Math.min(one, other), Math.max(one, other) + 1).map(recordId)
  return {
    records,
    has: (record) => ids.has(recordId(record)),
    toggle(index, isRange) {
      const id = recordId(shown[index] ?? {})
      const from = isRange ? shown.findIndex((record) => recordId(record) === lastToggled.current) : -1
      const toggled = new Set(idsBetween(from < 0 ? index : from, index))
      lastToggled.current = id
      setIds(new Set(ids.has(id) ? [...ids].filter((other) => !toggled.has(other)) : [...ids, ...toggled]))
    },
    selectBetween: (one, other) => setIds(new Set(idsBetween(one, other))),
    selectAll: () => setIds(new Set(shown.map(recordId))),
    clear,
  }
}

const none: never[] = []

/** Returns the same array whenever none is selected, so that nothing is rendered again. */
function selectedAmong<Item extends TableRecord>(data: Item[], ids: ReadonlySet<string>): Item[] {
  const selected = ids.size ? data.filter((record) => ids.has(recordId(record))) : none
  return selected.length ? selected : none
}

function useClickElsewhere(isActive: boolean, onPress: () => void) {
  const press = useEffectEvent(onPress)
  useEffect(() => {
    if (!isActive) return
    const onPointer = (event: PointerEvent) => {
      const element = event.target as Element
      const isClick = event.type === 'click'
      if (isClick && !event.detail) return // by keyboard
      if (isClick !== Boolean(element.closest(DRAGGABLE_TICKED_ROW))) return
      if (!element.closest(SELECTION_TOOLS) && !isOnScrollBar(element, event)) press()
    }
    // Captured, because many parts of the window stop these events.
    window.addEventListener('pointerdown', onPointer, true)
    window.addEventListener('click', onPointer, true)
    return () => {
      window.removeEventListener('pointerdown', onPointer, true)
      window.removeEventListener('click', onPointer, true)
    }
  }, [isActive])
}

/** Scrolling must keep the selection, because the user may be looking for more rows to tick. */
function isOnScrollBar(element: Element, { clientX, clientY }: PointerEvent) {
  const { left, top } = element.getBoundingClientRect()
  const { clientWidth, clientHeight, scrollWidth, scrollHeight } = element
  const scrolls = scrollHeight > clientHeight || scrollWidth > clientWidth
  return scrolls && (clientX - left > clientWidth || clientY - top > clientHeight)
}
