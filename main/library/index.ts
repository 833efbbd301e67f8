// What the other areas of the host use of the library.
export { canLoadDocuments, type LoadedDocument, loadDocuments } from './documents'
export { downloadToFile, type FileDownload } from './download-to-file'
export * from './files'
export {
  copyFileWithProgress,
  extractArchive,
  sanitizeFileName,
  sha256File,
} from './host-files'
export { ffmpegPath, ffprobePath } from './media'
export { libraryRequests, workspaceRequests } from './register'
export { removeDocument } from './remove-document'
export { getCurrentWorkspaceRecord, listWorkspaces, updateWorkspaceList } from './workspace-list'
