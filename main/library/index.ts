// What the other areas of the host use of the library.
export { type LoadedDocument, loadDocuments } from './documents'
export * from './files'
export {
  copyFileWithProgress,
  extractArchive,
  sanitizeFileName,
  sha256File,
} from './host-files'
export { libraryRequests, workspaceRequests } from './register'
export { getCurrentWorkspaceRecord, listWorkspaces, updateWorkspaceList } from './workspace-list'
