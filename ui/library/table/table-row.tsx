import { FlexRender } from '@tanstack/react-table'
import { createContext, memo, type ReactNode, useContext, useMemo } from 'react'
import { rowNumber } from './active-row'
import css from './data-table.module.css'
import type { RecordRow, TableColumns, TableRecord } from './table-model'
import { TickBox } from './tick-box'

interface TableRowProps<Item extends TableRecord> {
  row: RecordRow<Item>
  columns: TableColumns<Item>
  /** In the shown order. */
  index: number
  /** In pixels from the first row. */
  top: number
  isSelected: boolean
  hasFocus: boolean
  isPointedAt: boolean
  tickLabel: string
  isDraggable: boolean
}

/** Whether the pointer or the focus is on the row. */
const RowNearness = createContext({ isNear: false, hasFocus: false })

/** Buttons of a row, mounted only while the pointer or the focus is on it: they take longer to draw than the rest. */
export function RowTools({ children }: { children: ReactNode }) {
  return useContext(RowNearness).isNear ? children : null
}

/** The tab index of buttons that every row shows. The tab key reaches only those of the focused row. */
export const useRowTabIndex = () => (useContext(RowNearness).hasFocus ? 0 : -1)

function Row<Item extends TableRecord>(props: TableRowProps<Item>) {
  const { row, index, top, isSelected, hasFocus, isPointedAt, tickLabel, isDraggable } = props
  const isNear = isPointedAt || hasFocus
  const nearness = useMemo(() => ({ isNear, hasFocus }), [isNear, hasFocus])
  return (
    <tr
      aria-rowindex={rowNumber(index)}
      aria-selected={isSelected}
      tabIndex={hasFocus ? 0 : -1}
      className={css.cells}
      draggable={isDraggable}
      style={{ top }}
    >
      <RowNearness value={nearness}>
        <td>
          <TickBox tabIndex={-1} aria-label={tickLabel} checked={isSelected} onChange={handledByTableRows} />
        </td>
        {row.getAllCells().map((cell) => (
          <td key={cell.id} className={cell.column.columnDef.meta?.isName ? css.name : undefined}>
            <FlexRender cell={cell} />
          </td>
        ))}
      </RowNearness>
    </tr>
  )
}

/**
 * React wants a handler here. The changes of all check boxes are handled by one listener in `TableRows`, so that
 * ticking a row doesn't render the others again.
 */
const handledByTableRows = () => {}

export const TableRow = memo(Row) as typeof Row
