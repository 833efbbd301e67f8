/*
 * Draws the head of the table as one row: a check box for the whole selection, then a cell per
 * column with its title. It keeps no state of its own. Ticks go to `selection`, sorting goes to
 * the column and drags go to `edges`, and the result comes back with the next render.
 * `beginResize` listens in the capture phase, so it runs before the handlers of the resizer inside
 * the cell see the same press.
 */
import { ArrowDown, ArrowUp } from 'lucide-react'
import { useText } from '../../common/texts'
import { Resizer } from '../../kit'
import css from './data-table.module.css'
import type { RowSelection } from './row-selection'
import type { RecordTable, TableRecord } from './table-model'
import { TickBox } from './tick-box'

interface TableHeadProps<Item extends TableRecord> {
  table: RecordTable<Item>
  selection: RowSelection<Item>
  rowCount: number
  /**
   * The distance is signed: 16 pixels to the left arrive as -16.
   */
  edges: { beginResize(): void; resize(columnId: string, distance: number): void }
}

export function TableHead<Item extends TableRecord>(props: TableHeadProps<Item>) {
  const { table, selection, rowCount, edges } = props
  const t = useText()
  const headers = table.getFlatHeaders()
  const selectedCount = selection.records.length
  // Zero of zero rows isn't "all", so the box of an empty table stays unticked. With 2 of 3 it is
  // mixed and a click selects all; with 3 of 3 a click clears.
  const isAll = selectedCount > 0 && selectedCount === rowCount
  return (
    <thead className={css.head}>
      <tr aria-rowindex={1} className={css.cells}>
        <th>
          <TickBox
            aria-label={t('sivu22', '全选')}
            checked={isAll}
            isMixed={selectedCount > 0 && !isAll}
            onChange={isAll ? selection.clear : selection.selectAll}
          />
        </th>
        {headers.map((header, index) => {
          const { column } = header
          // False while the column is unsorted. A click then sorts ascending, and later clicks
          // alternate between the two directions without going back to unsorted.
          const order = column.getIsSorted()
          const Arrow = order === 'asc' ? ArrowUp : ArrowDown
          const title = <table.FlexRender header={header} />
          return (
            <th
              key={header.id}
              aria-sort={order ? (order === 'asc' ? 'ascending' : 'descending') : undefined}
              onPointerDownCapture={edges.beginResize}
              onKeyDownCapture={edges.beginResize}
            >
              {column.getCanSort() ? (
                <button
                  type="button"
                  className={css.sort}
                  onClick={() => column.toggleSorting(order === 'asc')}
                >
                  <span>{title}</span>
                  <Arrow size={12} />
                </button>
              ) : (
                <span>{title}</span>
              )}
              {index < headers.length - 1 && (
                <Resizer
                  onResize={({ direction, x }) => edges.resize(column.id, direction === 'right' ? x : -x)}
                />
              )}
            </th>
          )
        })}
      </tr>
    </thead>
  )
}
