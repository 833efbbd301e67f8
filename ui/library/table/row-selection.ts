import type { RowSelectionState } from '@tanstack/react-table'
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { type RecordTable, recordId, type TableRecord } from './table-model'

/** Pressing these leaves the ticks as they are: they belong to them. */
const KEEPS_SELECTION = '.table-selected-popover'
/** With one of these all ticked rows can be dragged away, and only a click shows that they are not. */
const MAY_BE_DRAGGED = 'tr[draggable="true"][aria-selected="true"]'

/** Ticks rows, singly and in ranges. Rows are named by their place in the shown order. */
export class RowSelection {
  #lastToggled = ''

  constructor(
    private readonly table: Pick<RecordTable<TableRecord>, 'getRowModel' | 'atoms' | 'setRowSelection'>,
  ) {}

  get ids(): RowSelectionState {
    return this.table.atoms.rowSelection.get()
  }

  /** With `isRange` also what lies between this row and the one that was toggled last. */
  toggle = (index: number, isRange: boolean) => {
    const { rows } = this.table.getRowModel()
    const id = rows[index]?.id
    if (!id) return
    const from = isRange ? rows.findIndex((row) => row.id === this.#lastToggled) : -1
    const isSelected = !this.ids[id]
    const ids = { ...this.ids }
    for (const changed of this.#between(from < 0 ? index : from, index)) {
      if (isSelected) ids[changed] = true
      else delete ids[changed]
    }
    this.#lastToggled = id
    this.table.setRowSelection(ids)
  }

  /** These rows and no others. */
  selectBetween(one: number, other: number) {
    this.table.setRowSelection(toSelection(this.#between(one, other)))
  }

  selectAll = () => this.selectBetween(0, Number.POSITIVE_INFINITY)

  clear = () => this.table.setRowSelection({})

  #between(one: number, other: number): string[] {
    const rows = this.table.getRowModel().rows.slice(Math.min(one, other), Math.max(one, other) + 1)
    return rows.map(({ id }) => id)
  }
}

export function useRowSelection<Item extends TableRecord>(
  table: RecordTable<Item>,
  data: Item[],
  onSelect?: (records: Item[]) => void,
): RowSelection {
  const [selection] = useState(() => new RowSelection(table as unknown as RecordTable<TableRecord>))
  const ids = table.state.rowSelection
  const selected = useMemo(() => selectedAmong(data, ids), [data, ids])
  const tell = useEffectEvent(() => onSelect?.(selected))

  useEffect(() => {
    // What has left the table would come back ticked.
    const hasLeft = Object.keys(ids).length > selected.length
    if (hasLeft) table.setRowSelection(toSelection(selected.map(recordId)))
    tell()
  }, [selected, ids, table.setRowSelection])
  usePressElsewhere(selected.length > 0, selection.clear)
  return selection
}

const none: never[] = []

/** Always the same list when there are none, so that nobody draws anything for it. */
function selectedAmong<Item extends TableRecord>(data: Item[], ids: RowSelectionState): Item[] {
  const selected = Object.keys(ids).length ? data.filter((record) => ids[recordId(record)]) : none
  return selected.length ? selected : none
}

const toSelection = (ids: string[]): RowSelectionState => Object.fromEntries(ids.map((id) => [id, true]))

function usePressElsewhere(isHeard: boolean, onPress: () => void) {
  useEffect(() => {
    if (!isHeard) return
    const listen = (event: PointerEvent) => {
      const element = event.target as Element
      const isClick = event.type === 'click'
      if (isClick && !event.detail) return // by keyboard
      if (isClick !== Boolean(element.closest(MAY_BE_DRAGGED))) return
      if (!element.closest(KEEPS_SELECTION) && !isOnScrollBar(element, event)) onPress()
    }
    // On the way down, since many parts of the window keep their presses to themselves.
    window.addEventListener('pointerdown', listen, true)
    window.addEventListener('click', listen, true)
    return () => {
      window.removeEventListener('pointerdown', listen, true)
      window.removeEventListener('click', listen, true)
    }
  }, [isHeard, onPress])
}

/** Who looks for more rows to tick must not lose those that are. */
function isOnScrollBar(element: Element, { clientX, clientY }: PointerEvent) {
  const { left, top } = element.getBoundingClientRect()
  const { clientWidth, clientHeight, scrollWidth, scrollHeight } = element
  const scrolls = scrollHeight > clientHeight || scrollWidth > clientWidth
  return scrolls && (clientX - left > clientWidth || clientY - top > clientHeight)
}
