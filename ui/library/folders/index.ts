// Folders wherever they are shown or chosen, and documents on their way into them.
export * from './drag-data'
export { EditableName } from './editable-name'
export { type FolderActions, useFolderActions } from './folder-actions'
export { FolderButton, type FolderButtonHandle, type FolderChoice } from './folder-button'
export { FolderSearch } from './folder-search'
export { NavFolderDialog } from './nav-folder-dialog'
export { subfoldersById } from './subfolders'
