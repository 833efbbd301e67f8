import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { recordId, type TableRecord } from './table-model'

/** Pressing these leaves the ticks as they are: they belong to them. */
const KEEPS_SELECTION = '.table-selected-popover'
/** With one of these all ticked rows can be dragged away, and only a click shows that they are not. */
const MAY_BE_DRAGGED = 'tr[draggable="true"][aria-selected="true"]'

/** Ticks rows, singly and in ranges. Rows are named by their place in the shown order. */
export interface RowSelection<Item extends TableRecord> {
  /** In the order of the data. */
  records: Item[]
  has(record: Item): boolean
  /** With `isRange` also what lies between this row and the one that was toggled last. */
  toggle(index: number, isRange: boolean): void
  /** These rows and no others. */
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
  const tell = useEffectEvent(() => onSelect?.(records))

  useEffect(() => {
    // What has left the table would come back ticked.
    if (ids.size > records.length) setIds(new Set(records.map(recordId)))
    tell()
  }, [records, ids])
  usePressElsewhere(records.length > 0, clear)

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

/** Always the same list when there are none, so that nobody draws anything for it. */
function selectedAmong<Item extends TableRecord>(data: Item[], ids: ReadonlySet<string>): Item[] {
  const selected = ids.size ? data.filter((record) => ids.has(recordId(record))) : none
  return selected.length ? selected : none
}

function usePressElsewhere(isHeard: boolean, onPress: () => void) {
  const press = useEffectEvent(onPress)
  useEffect(() => {
    if (!isHeard) return
    const listen = (event: PointerEvent) => {
      const element = event.target as Element
      const isClick = event.type === 'click'
      if (isClick && !event.detail) return // by keyboard
      if (isClick !== Boolean(element.closest(MAY_BE_DRAGGED))) return
      if (!element.closest(KEEPS_SELECTION) && !isOnScrollBar(element, event)) press()
    }
    // On the way down, since many parts of the window keep their presses to themselves.
    window.addEventListener('pointerdown', listen, true)
    window.addEventListener('click', listen, true)
    return () => {
      window.removeEventListener('pointerdown', listen, true)
      window.removeEventListener('click', listen, true)
    }
  }, [isHeard])
}

/** Who looks for more rows to tick must not lose those that are. */
function isOnScrollBar(element: Element, { clientX, clientY }: PointerEvent) {
  const { left, top } = element.getBoundingClientRect()
  const { clientWidth, clientHeight, scrollWidth, scrollHeight } = element
  const scrolls = scrollHeight > clientHeight || scrollWidth > clientWidth
  return scrolls && (clientX - left > clientWidth || clientY - top > clientHeight)
}
