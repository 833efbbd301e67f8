export { DataTable, type DataTableHandle, isNearEnd } from './data-table'
export { SelectionBar } from './selection-bar'
export { columnsOf } from './table-model'
export { RowTools, useRowTabIndex } from './table-row'
