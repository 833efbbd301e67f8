// Folders wherever they are shown or chosen, and documents on their way into them.
export * from './drag-data'
export { EditableName } from './editable-name'
export { countTopLevel, type EntryRow, favouriteRows, treeRows } from './entry-rows'
export { type FolderActions, useFolderActions } from './folder-actions'
export { FolderButton, type FolderButtonHandle, type FolderChoice } from './folder-button'
export { FolderSearch } from './folder-search'
export { NavFolderDialog } from './nav-folder-dialog'
export { useOpenFolders } from './use-open-folders'
