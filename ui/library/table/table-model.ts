// The table library manages columns, headers, cells and the sorted column. Pages define their columns with `columnsOf`:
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
  /** The column with the record's name has the book face, and takes the spare width until the user drags an edge. */
  isName?: boolean
}

const features = tableFeatures({
  rowSortingFeature,
  columnSizingFeature,
  columnMeta: metaHelper<ColumnMeta>(),
})
type Features = typeof features

/** A row is identified by the first of these ids that its record has. */
export interface TableRecord {
  fileId?: string
  id?: string
  arxivId?: string
}

/** Define them in a module or a memo: a new array makes every row render again. */
export type TableColumns<Item extends TableRecord> = TableOptions<Features, Item>['columns']
export type RecordTable<Item extends TableRecord> = ReactTable<Features, Item>
export type RecordRow<Item extends TableRecord> = Row<Features, Item>

export const columnsOf = <Item extends TableRecord>() => createColumnHelper<Features, Item>()

/** Rows need ids: with indexes, the ticks would move to other records when a new one is added. */
export const recordId = ({ fileId, id, arxivId }: TableRecord): string => fileId || id || arxivId || ''

const none: never[] = []

/**
 * The library creates an object for every record whenever the list changes, as it does with each letter of a search. So
 * it gets no records, and its rows are created when they become visible.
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
