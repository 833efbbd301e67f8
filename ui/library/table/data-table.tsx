import {
  type CSSProperties,
  type DragEvent,
  type ReactNode,
  type Ref,
  type UIEvent,
  useImperativeHandle,
  useMemo,
  useState,
} from 'react'
import { cn } from '../../common/class-names'
import { useText } from '../../common/texts'
import { type ColumnSize, total, useColumnWidths } from './column-widths'
import css from './data-table.module.css'
import { useRowSelection } from './row-selection'
import { useSortedRecords } from './sorted-records'
import { TableHead } from './table-head'
import { type TableColumns, type TableRecord, useRecordTable } from './table-model'
import { TableRows } from './table-rows'

export interface DataTableHandle {
  cancelSelected(): void
}

interface DataTableProps<Item extends TableRecord> {
  columns: TableColumns<Item>
  /** In the order that is shown while no column is sorted. */
  data: Item[]
  /** The widths of the columns are stored under this name. */
  tableId: string
  /** Names the content for assistive technology. */
  label: string
  /** On the element that scrolls. */
  className?: string
  style?: CSSProperties
  /** Gets the ticked records, in the order of `data`, whenever they change. */
  onSelect?(records: Item[]): void
  /** Called for each scroll event near the end of the list. */
  onScrollEnd?(): void
  /** Called with the focused record when the user presses Enter. */
  onOpen?(record: Item): void
  /** Called for the delete key, with the ticked records or, if there are none, the focused one. */
  onDelete?(records: Item[]): void
  /** Called when a drag begins. Without this, rows cannot be dragged. */
  onDrag?(event: DragEvent, record: Item, ticked: Item[]): void
  ref?: Ref<DataTableHandle>
  /** A `SelectionBar`, which covers the head. */
  children?: ReactNode
}

const SELECT_COLUMN: ColumnSize = { id: 'select', size: 30, minSize: 30 }
const NEAR_END_PX = 50

/** A table with rows that can be sorted and ticked. Only the visible rows are mounted. */
export function DataTable<Item extends TableRecord>(props: DataTableProps<Item>) {
  // Another list gets a new table, because the ticks and the sorting belong to the old one.
  return <Table key={props.tableId} {...props} />
}

function Table<Item extends TableRecord>(props: DataTableProps<Item>) {
  const { columns, data, tableId, label, className, style, onSelect, onScrollEnd, ref, children } = props
  const t = useText()
  // State instead of a ref, because the rows can be drawn only when the element exists.
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const { table, rowOf } = useRecordTable(columns)
  const records = useSortedRecords(table, data)
  const sizes = useMemo(() => [SELECT_COLUMN, ...columns.map(toSize)], [columns])
  const { widths, ...edges } = useColumnWidths(tableId, sizes, scroller)
  const selection = useRowSelection(data, records, onSelect)
  useImperativeHandle(ref, () => ({ cancelSelected: selection.clear }))

  const measures = {
    '--columns': widths.map(({ width }) => `${width}px`).join(' '),
    '--table-width': `${total(widths)}px`,
  } as CSSProperties
  const checkForEnd = ({ currentTarget }: UIEvent) => {
    if (isNearEnd(currentTarget)) onScrollEnd?.()
  }
  return (
    <div
      ref={setScroller}
      className={cn(css.scroller, className)}
      style={style}
      onScroll={onScrollEnd && checkForEnd}
    >
      <div className={css.overHead}>{children}</div>
      <table
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the arrow keys move through its rows
        role="grid"
        aria-label={label}
        aria-rowcount={records.length + 1}
        aria-multiselectable
        className={css.table}
        style={measures}
      >
        <TableHead table={table} selection={selection} edges={edges} rowCount={records.length} />
        <TableRows
          records={records}
          rowOf={rowOf}
          columns={columns}
          selection={selection}
          scroller={scroller}
          onOpen={props.onOpen}
          onDelete={props.onDelete}
          onDrag={props.onDrag}
        />
      </table>
      <div className={css.count}>{t('sivu293', '计数 {{count}}', { count: records.length })}</div>
    </div>
  )
}

export const isNearEnd = ({ scrollTop, clientHeight, scrollHeight }: Element): boolean =>
  scrollTop + clientHeight >= scrollHeight - NEAR_END_PX

function toSize<Item extends TableRecord>(column: TableColumns<Item>[number]): ColumnSize {
  const { size = 150, minSize = 100, meta } = column
  const id = column.id ?? ('accessorKey' in column ? String(column.accessorKey) : '')
  return { id, size, minSize, takesSpareWidth: meta?.isName }
}
