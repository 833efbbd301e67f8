// Choosing, creating and managing workspaces.
export { IconField } from './icon-field'
export { FolderColorIcons, FolderIcons } from './icon-tables'
export { NavWorkspace } from './nav-workspace'
export { SelectIcons } from './select-icons'
export { useWorkspaceActions, type WorkspaceActions, type WorkspaceDraft } from './workspace-actions'
export { WorkspaceFields } from './workspace-fields'
export { translateWorkspaceBackendMessage } from './workspace-messages'
export { WorkspaceSign } from './workspace-sign'
