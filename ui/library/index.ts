// What other areas may use of the library. Pages are not here: the route table loads each by itself.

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
