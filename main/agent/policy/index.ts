// Decides which tool calls of the agent are allowed.
export type { PermissionRequest } from './permission-center'
export { BUILT_IN_TOOLS } from './security-policy'
export { type PermissionAnswer, shouldEnforceReadOnlyDocToolsOnly, ToolPermissions } from './tool-permissions'
