// What the other areas of the host use of the library.

export { probeAudioDuration } from './assets/media'
export { readVoiceAssets } from './assets/voice-assets'
export { saveDataUrlPng } from './disk/data-url-image'
export { downloadToFile, type FileDownload } from './disk/download-to-file'
export * from './disk/files'
export {
  copyFileWithProgress,
  sanitizeFileName,
  sha256File,
} from './disk/host-files'
export * from './disk/host-paths'
export { requireLibraryFolder } from './disk/library-presence'
export { noteNewDocument } from './disk/new-documents'
export { removeDocument } from './disk/remove-document'
export { canLoadDocuments, type LoadedDocument, loadDocuments } from './documents'
export { libraryRequests, workspaceRequests } from './register'
export { registerSyncHandlers } from './sync/sync-requests'
export { getCurrentWorkspaceRecord, listWorkspaces, updateWorkspaceList } from './workspaces/workspace-list'
