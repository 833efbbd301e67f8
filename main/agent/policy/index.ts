// What the agent may do.
export type { PermissionRequest } from './permission-center'
export { BUILT_IN_TOOLS } from './security-policy'
export { type PermissionAnswer, shouldEnforceReadOnlyDocToolsOnly, ToolPermissions } from './tool-permissions'
