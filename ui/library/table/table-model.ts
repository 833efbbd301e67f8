// What the table library does for our tables. Pages write their columns with its helper:
//
//   const { accessor, columns } = columnsOf<LibraryFileRecord>()
//   columns([accessor('name', { header: 'Name', size: 300, cell: ({ row }) => <Name file={row.original} /> }), …])
import {
  columnSizingFeature,
  createColumnHelper,
  metaHelper,
  type ReactTable,
  type Row,
  rowSelectionFeature,
  rowSortingFeature,
  type TableOptions,
  tableFeatures,
} from '@tanstack/react-table'
import { createSortedRows } from './sorted-rows'

interface ColumnMeta {
  /** Names what the row is: in the book face, and as wide as it can be while nobody has moved a column's edge. */
  isName?: boolean
}

export const features = tableFeatures({
  rowSortingFeature,
  rowSelectionFeature,
  columnSizingFeature,
  sortedRowModel: createSortedRows(),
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
