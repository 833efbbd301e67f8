/*
 * Draws the body of the table and turns keys, ticks and drags into changes of the selection or
 * calls of the page's callbacks. Only the rows from `useShownRows` are mounted, each placed by its
 * index in a body that has the height of the full list. The handlers sit on the body, so they find
 * the record through the active row or the event's target. A key is offered to `step`, which moves
 * the active row, and then to `act`, which does something with it.
 */
import { type ChangeEvent, type DragEvent, type KeyboardEvent, useRef } from 'react'
import { useText } from '../../common/texts'
import { indexOf, useActiveRow } from './active-row'
import css from './data-table.module.css'
import { usePointedRow } from './pointed-row'
import type { RowSelection } from './row-selection'
import { stepTo } from './row-steps'
import { ROW_HEIGHT_PX, rowsInSight, scrollToRow, useShownRows } from './shown-rows'
import { type RecordRow, recordId, type TableColumns, type TableRecord } from './table-model'
import { TableRow } from './table-row'

interface TableRowsProps<Item extends TableRecord> {
  /** In the shown order. */
  records: Item[]
  /**
   * Must return the same row for the same record, or the memo of `TableRow` has no effect.
   */
  rowOf(record: Item): RecordRow<Item>
  columns: TableColumns<Item>
  selection: RowSelection<Item>
  scroller: HTMLElement | null
  /**
   * Without `onOpen` or `onDelete` their keys count as unhandled, and without `onDrag` the rows
   * can't be dragged.
   */
  onOpen?(record: Item): void
  onDelete?(records: Item[]): void
  onDrag?(event: DragEvent, record: Item, ticked: Item[]): void
}

export function TableRows<Item extends TableRecord>(props: TableRowsProps<Item>) {
  const { records, rowOf, columns, selection, scroller, onOpen, onDelete, onDrag } = props
  const t = useText()
  const body = useRef<HTMLTableSectionElement>(null)
  const { active, isFocused, goTo, onFocus, onBlur } = useActiveRow(records, body)
  // The row where a selection with Shift and the moving keys began; undefined when none is under
  // way.
  const extendedFrom = useRef<number>(undefined)

  // The focused row stays mounted however far the user scrolls, or the table would no longer get keys.
  const { shown, isScrolling } = useShownRows(records.length, scroller, isFocused ? active : undefined)
  const { pointed, ...pointing } = usePointedRow(body, isScrolling)
  const tickLabel = t('sivu896', '选择行')

  const step = (event: KeyboardEvent) => {
    if (!scroller) return false
    const sight = rowsInSight(scroller)
    // At the top of a scroller 400 pixels high, rows 0 to 8 are in sight, so `page` is 8, one less
    // than their number.
    const place = { from: active, last: records.length - 1, page: sight.last - sight.first }
    const next = stepTo(event.key, place)
    if (next === undefined) return false
    // The start survives as long as Shift is held: from row 1, two steps down select 1 to 2 and
    // then 1 to 3. A step without Shift forgets it.
    extendedFrom.current = event.shiftKey ? (extendedFrom.current ?? active) : undefined
    if (extendedFrom.current !== undefined) selection.selectBetween(extendedFrom.current, next)
    scrollToRow(scroller, next)
    goTo(next)
    return true
  }
  // Returns whether the key was used. Escape with nothing ticked returns false, for example, so
  // that elements around the table can still react to it.
  const act = ({ key, shiftKey, ctrlKey, metaKey, repeat }: KeyboardEvent) => {
    const isCommand = ctrlKey || metaKey
    const record = records[active]
    const ticked = selection.records
    if (!record) return false
    if (key === ' ') selection.toggle(active, shiftKey)
    else if (key === 'a' && isCommand) selection.selectAll()
    else if (key === 'Escape' && ticked.length) selection.clear()
    else if (key === 'Enter' && onOpen) onOpen(record)
    // A key that is held too long would also delete the rows that move up.
    else if (onDelete && !repeat && (key === 'Delete' || (key === 'Backspace' && isCommand)))
      onDelete(ticked.length ? ticked : [record])
    else return false
    return true
  }
  const pressKey = (event: KeyboardEvent) => {
    // The order matters: `act` runs only when `step` returned false. A used key is then stopped,
    // or the space bar would also scroll.
    if (isForControl(event) || !(step(event) || act(event))) return
    event.preventDefault()
    event.stopPropagation()
  }

  const tick = ({ target, nativeEvent }: ChangeEvent<HTMLElement>) => {
    // Changes of other inputs bubble up here too. Only a box that is a direct child of the first
    // cell ticks its row.
    const row = target.matches('td:first-child > input') && target.closest('tr')
    // React reports the change of a check box from its click, so the native event knows whether
    // Shift was held.
    if (row) selection.toggle(indexOf(row), (nativeEvent as MouseEvent).shiftKey)
  }
  const drag = (event: DragEvent) => {
    // The ticked records are passed along even if the dragged one isn't among them.
    const record = records[indexOf(event.target as HTMLElement)]
    if (record) onDrag?.(event, record, selection.records)
  }

  /**
   * The tab key focuses the table body. Its last active row gets the focus or, if that is hidden, the first visible
   * one.
   */
  const enter = () => {
    if (!scroller) return
    const { first, last } = rowsInSight(scroller)
    // `first` can lie past the end in a very low scroller: ten rows scrolled to 392 pixels give
    // 10, and the minimum makes it 9.
    goTo(active >= first && active <= last ? active : Math.min(first, records.length - 1))
  }

  // This return must stay below the hooks, which React needs to run in the same order when the
  // list becomes empty.
  if (!records.length) {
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
      style={{ height: records.length * ROW_HEIGHT_PX }}
      onKeyDown={pressKey}
      onFocus={(event) => (event.target === event.currentTarget ? enter() : onFocus(event))}
      onBlur={onBlur}
      onDragStart={drag}
      onChange={tick}
      {...pointing}
    >
      {shown.map((index) => {
        // The record's id is the key below, so a row that sorting moves keeps its element and only
        // gets a new index and `top`.
        const record = records[index]
        return (
          record && (
            <TableRow
              key={recordId(record)}
              columns={columns}
              index={index}
              row={rowOf(record)}
              top={index * ROW_HEIGHT_PX}
              isSelected={selection.has(record)}
              hasFocus={isFocused && index === active}
              isPointedAt={index === pointed}
              tickLabel={tickLabel}
              isDraggable={Boolean(onDrag)}
            />
          )
        )
      })}
    </tbody>
  )
}

/** Buttons and check boxes handle these keys themselves. */
const isForControl = ({ key, target }: KeyboardEvent) =>
  (key === 'Enter' || key === ' ') && (target as Element).matches('button, input')
