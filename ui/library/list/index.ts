export { FolderName } from './folder-name'
export { HomeTable } from './home-table'
export { KindFilter, TagFilter } from './list-filters'
export { ListHead } from './list-head'
