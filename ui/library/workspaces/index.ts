// Choosing, creating and managing workspaces.
export { IconField } from './icon-field'
export { FolderColorIcons, FolderIcons } from './icon-tables'
export { SelectIcons } from './select-icons'
