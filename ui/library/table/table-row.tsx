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
  /** Pixels from the first row. */
  top: number
  isSelected: boolean
  hasFocus: boolean
  isPointedAt: boolean
  tickLabel: string
  isDraggable: boolean
}

/** Whether the pointer or the focus is on the row. */
const RowNearness = createContext({ isNear: false, hasFocus: false })

/** Buttons of a row, made only while the pointer or the focus is on it: they cost more than all the rest. */
export function RowTools({ children }: { children: ReactNode }) {
  return useContext(RowNearness).isNear ? children : null
}

/** For buttons that every row shows: the tab key leads only to those of the row with the focus. */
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
          <TickBox tabIndex={-1} aria-label={tickLabel} checked={isSelected} onChange={answeredByRows} />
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

/** One listener serves the boxes of all rows, so that rows can stay as they are when another one is ticked. */
const answeredByRows = () => {}

export const TableRow = memo(Row) as typeof Row
