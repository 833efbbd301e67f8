// The parts of the library that other areas may use. Pages are not exported: the route table loads each on demand.

export * from './documents'
export * from './folders'
export * from './import'
export { followLibraryPauses } from './library-pauses'
export { perWorkspace } from './per-workspace'
export { session, type WorkspaceList, type WorkspaceSession } from './session'
export { SessionNotice } from './session-notice'
export * from './stores'
export * from './table'
export * from './tags'
export * from './translates'
export * from './workspaces'
