export { type FolderNames, useFolderNames } from './folder-names'
export { HomeTable } from './home-table'
export { KindFilter, TagFilter } from './list-filters'
export { ListHead } from './list-head'
