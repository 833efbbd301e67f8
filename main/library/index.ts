// The parts of the library that other areas of the host use.

export { probeAudioDuration, readFrame } from './assets/media'
export { readVoiceAssets } from './assets/voice-assets'
export { makeDocumentFolder } from './disk/document-folder'
export {
  isDocumentIn,
  isSideFileOf,
  placeKey,
  SPOKEN_TEXT_FILE,
} from './disk/document-places'
export { downloadToFile, type FileDownload } from './disk/download-to-file'
export { onDocumentsErased } from './disk/erased-documents'
export * from './disk/files'
export {
  copyFileWithProgress,
  sanitizeFileName,
  sha256File,
} from './disk/host-files'
export * from './disk/host-paths'
export { requireInLibrary, requireLibraryFolder, writtenInLibrary } from './disk/library-presence'
export { noteNewDocument } from './disk/new-documents'
export { rememberOutsideFiles, requireOutsideFile } from './disk/outside-files'
export { isDocumentFolder, removeDocument } from './disk/remove-document'
export { ReplacedFiles } from './disk/replaced-files'
export { Thread } from './disk/thread'
export * from './documents'
export { VIDEO_EXTENSIONS } from './import/cover'
export { METADATA } from './import/stored-document'
export { isKeptByLibrary } from './lists/library-lists'
export { readMessageIds, type StoredChat, storedChatOf } from './records/conversations'
export { libraryRequests, workspaceRequests } from './register'
export { documentsInTrash } from './sync/merge/trash-places'
export { registerSyncHandlers } from './sync/sync-requests'
export { listWorkspaces, onWorkspaceListChange } from './workspaces/workspace-list'
