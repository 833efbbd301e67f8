import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { type DragEvent, type KeyboardEvent, useRef } from 'react'
import { useText } from '../../common/texts'
import { indexOf, useActiveRow } from './active-row'
import css from './data-table.module.css'
import type { RowSelection } from './row-selection'
import { stepTo } from './row-steps'
import type { RecordRow, TableColumns, TableRecord } from './table-model'
import { TableRow } from './table-row'

interface TableRowsProps<Item extends TableRecord> {
  rows: RecordRow<Item>[]
  columns: TableColumns<Item>
  selection: RowSelection
  scroller: HTMLElement | null
  onOpen?(record: Item): void
  onDelete?(records: Item[]): void
  onDrag?(event: DragEvent, record: Item, ticked: Item[]): void
}

const ROW_HEIGHT_PX = 40
const HEAD_HEIGHT_PX = 32
const ROWS_BEYOND_SIGHT = 6

export function TableRows<Item extends TableRecord>(props: TableRowsProps<Item>) {
  const { rows, columns, selection, scroller, onOpen, onDelete, onDrag } = props
  const t = useText()
  const body = useRef<HTMLTableSectionElement>(null)
  const { active, isFocused, goTo, noteFocus, noteBlur } = useActiveRow(rows, body)
  const extendedFrom = useRef<number>(undefined)

  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize: () => ROW_HEIGHT_PX,
    scrollMargin: HEAD_HEIGHT_PX,
    scrollPaddingStart: HEAD_HEIGHT_PX,
    overscan: ROWS_BEYOND_SIGHT,
    // The row with the focus stays in the page however far one scrolls, or the keys would lead nowhere.
    rangeExtractor(range) {
      const shown = defaultRangeExtractor(range)
      return !isFocused || shown.includes(active) ? shown : [...shown, active].sort((a, b) => a - b)
    },
  })
  const shown = virtualizer.getVirtualItems()
  const tickLabel = t('sivu896', '选择行')

  const step = (event: KeyboardEvent) => {
    const page = Math.floor((scroller?.clientHeight ?? 0) / ROW_HEIGHT_PX) - 1
    const next = stepTo(event.key, { from: active, last: rows.length - 1, page })
    if (next === undefined) return false
    extendedFrom.current = event.shiftKey ? (extendedFrom.current ?? active) : undefined
    if (extendedFrom.current !== undefined) selection.selectBetween(extendedFrom.current, next)
    virtualizer.scrollToIndex(next)
    goTo(next)
    return true
  }
  const tickedRecords = () => rows.filter(({ id }) => selection.ids[id]).map(({ original }) => original)
  const act = ({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent) => {
    const isCommand = ctrlKey || metaKey
    const row = rows[active]
    const ticked = tickedRecords()
    if (!row) return false
    if (key === ' ') selection.toggle(active, shiftKey)
    else if (key === 'a' && isCommand) selection.selectAll()
    else if (key === 'Escape' && ticked.length) selection.clear()
    else if (key === 'Enter' && onOpen) onOpen(row.original)
    else if (onDelete && (key === 'Delete' || (key === 'Backspace' && isCommand)))
      onDelete(ticked.length ? ticked : [row.original])
    else return false
    return true
  }
  const pressKey = (event: KeyboardEvent) => {
    if (isForControl(event) || !(step(event) || act(event))) return
    event.preventDefault()
    event.stopPropagation()
  }

  const drag = (event: DragEvent) => {
    const row = rows[indexOf(event.target as HTMLElement)]
    if (row) onDrag?.(event, row.original, tickedRecords())
  }

  /** By keyboard one comes to the rows as a whole: on to the last one used or, if that is out of sight, the first. */
  const enter = () => {
    const { startIndex, endIndex } = virtualizer.range ?? { startIndex: 0, endIndex: 0 }
    goTo(active >= startIndex && active <= endIndex ? active : startIndex)
  }

  if (!rows.length) {
    return (
      <tbody>
        <tr>
          <td className={css.empty}>{t('sivu292', '暂无内容')}</td>
        </tr>
      </tbody>
    )
  }
  return (
    <tbody
      ref={body}
      className={css.rows}
      tabIndex={isFocused ? -1 : 0}
      style={{ height: virtualizer.getTotalSize() }}
      onKeyDown={pressKey}
      onFocus={(event) => (event.target === event.currentTarget ? enter() : noteFocus(event))}
      onBlur={noteBlur}
      onDragStart={drag}
    >
      {shown.map(({ index, start }) => {
        const row = rows[index]
        return (
          row && (
            <TableRow
              key={row.id}
              {...{ row, columns, index }}
              top={start - HEAD_HEIGHT_PX}
              isSelected={Boolean(selection.ids[row.id])}
              hasFocus={isFocused && index === active}
              tickLabel={tickLabel}
              isDraggable={Boolean(onDrag)}
              onToggle={selection.toggle}
            />
          )
        )
      })}
    </tbody>
  )
}

/** Buttons and boxes answer these keys themselves. */
const isForControl = ({ key, target }: KeyboardEvent) =>
  (key === 'Enter' || key === ' ') && (target as Element).matches('button, input')
