// What the table library does for our tables. Pages write their columns with its helper:
//
//   const { accessor, columns } = columnsOf<LibraryFileRecord>()
//   columns([accessor('name', { header: 'Name', size: 300, cell: ({ row }) => <Name file={row.original} /> }), …])
import {
  columnSizingFeature,
  createColumnHelper,
  createSortedRowModel,
  metaHelper,
  type ReactTable,
  type Row,
  rowSelectionFeature,
  rowSortingFeature,
  type TableOptions,
  tableFeatures,
} from '@tanstack/react-table'

interface ColumnMeta {
  /** Takes what the others leave of the table's width, as long as nobody has moved a column's edge. */
  takesSpareWidth?: boolean
}

export const features = tableFeatures({
  rowSortingFeature,
  rowSelectionFeature,
  columnSizingFeature,
  sortedRowModel: createSortedRowModel(),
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

const { compare } = new Intl.Collator(undefined, { numeric: true })

/** Texts as people sort them, "Volume 2" before "Volume 10"; numbers by size. */
export function inNaturalOrder<Item extends TableRecord>(
  one: RecordRow<Item>,
  other: RecordRow<Item>,
  columnId: string,
) {
  const [a, b] = [one.getValue<unknown>(columnId), other.getValue<unknown>(columnId)]
  return typeof a === 'number' && typeof b === 'number' ? a - b : compare(String(a ?? ''), String(b ?? ''))
}
