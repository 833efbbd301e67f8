// What the table library does for our tables: it keeps columns, heads, cells and the sorted column. Pages write their
// columns with its helper:
//
//   const { accessor, columns } = columnsOf<LibraryFileRecord>()
//   columns([accessor('name', { header: 'Name', size: 300, cell: ({ row }) => <Name file={row.original} /> }), …])
import {
  columnSizingFeature,
  constructRow,
  createColumnHelper,
  metaHelper,
  type ReactTable,
  type Row,
  rowSortingFeature,
  type TableOptions,
  tableFeatures,
  useTable,
} from '@tanstack/react-table'
import { useState } from 'react'

interface ColumnMeta {
  /** Names what the row is: in the book face, and as wide as it can be while nobody has moved a column's edge. */
  isName?: boolean
}

const features = tableFeatures({
  rowSortingFeature,
  columnSizingFeature,
  columnMeta: metaHelper<ColumnMeta>(),
})
type Features = typeof features

/** Rows are known by these ids, in this order of preference. */
export interface TableRecord {
  fileId?: string
  id?: string
  arxivId?: string
}

/** Keep them in one place, as a module or a memo does: new columns draw every row anew. */
export type TableColumns<Item extends TableRecord> = TableOptions<Features, Item>['columns']
export type RecordTable<Item extends TableRecord> = ReactTable<Features, Item>
export type RecordRow<Item extends TableRecord> = Row<Features, Item>

export const columnsOf = <Item extends TableRecord>() => createColumnHelper<Features, Item>()

/** By position the ticks would change places when a record arrives, and the wrong ones be deleted. */
export const recordId = ({ fileId, id, arxivId }: TableRecord): string => fileId || id || arxivId || ''

const none: never[] = []

/**
 * The library would make an object for each record of the list, with each letter that is typed into a search. So it
 * gets no records, and the rows are made as they come into sight.
 */
export function useRecordTable<Item extends TableRecord>(columns: TableColumns<Item>) {
  const table = useTable<Features, Item>({ features, columns, data: none })
  const [rows] = useState(() => new WeakMap<Item, RecordRow<Item>>())
  const rowOf = (record: Item): RecordRow<Item> => {
    const row = rows.get(record) ?? constructRow(table, recordId(record), record, 0, 0)
    rows.set(record, row)
    return row
  }
  return { table, rowOf }
}
