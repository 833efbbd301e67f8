// Records that both sides use. A record whose fields only one feature reads has the type `OpenRecord` here, and the
// feature narrows it where it parses it.

import type { ErrorReason, SentError } from '../base/errors/coded-error'
import type { WebdavProfile } from './settings'

export type * from './settings'

export type OpenRecord = Record<string, unknown>

/**
 * Stored records hold dates in three forms, depending on the program that wrote them: date objects, ISO texts or
 * milliseconds.
 */
export type Time = Date | string | number

export interface Failure {
  success: false
  error: SentError & { details?: unknown; code?: number | string }
}
export type IpcResult<T = unknown> = { success: true; data: T } | Failure

// Library

export interface WorkspaceRecord {
  workspaceId: string
  name: string
  /** The library folder. */
  path: string
  icon: string
  describe: string
  isCurrent: boolean
  /** Whether the library existed when the user added it. Its records may then come from a stranger. */
  isAdded?: boolean
  webdavConfig?: Partial<WebdavConfig>
}

export interface FolderRecord {
  folderId: string
  /** The id of the parent folder, or "" at the top. */
  pid: string
  name: string
  level: number
  /** The library folder. Stored files have this spelling. */
  worspacePath: string
  workspaceId: string
  cTime: number
  icon?: string
  description?: string
  isFavorate?: boolean
  favorateTime?: number
}

export type Classify =
  'media' | 'md' | 'image' | 'pdf' | 'document' | 'spreadsheet' | 'presentation' | 'epub' | 'link' | 'unknown'

export interface VideoInfo {
  duration: number
  bitrate: number
  format: string
  codec: string
}

/** Stored records can have fields of other versions too. Whoever changes a record keeps them. */
export interface LibraryFileRecord {
  fileId: string
  name: string
  /** Relative to the library, with a leading separator. */
  path: string
  size?: number
  ext?: string
  classify: Classify
  cTime?: Time
  stat?: OpenRecord
  videoInfo?: VideoInfo
  workspaceId?: string
  folderId?: string
  /** In megabytes, with two decimals. */
  byteSize?: string
  bTime?: Time
  mTime?: Time
  coverUrl?: string
  link?: string
  pagesCount?: number
  title?: string
  author?: string
  description?: string
  /** The address of the icon of a saved page. */
  favicon?: string
  tags?: string[]
  readTime?: number
  isFavorate?: boolean
  favorateTime?: number
  parseData?: unknown
}

/** A document that is identified by its path. */
export interface DocumentPlace {
  path: string
  fileId?: string
  workspaceId?: string
}

/**
 * Reports that the current workspace's folder was missing when the host started, and which workspace was opened
 * instead.
 */
export interface WorkspaceFallback {
  missing: WorkspaceRecord
  opened: WorkspaceRecord
}

/** Reports that the list of workspaces was damaged when the host started. */
export interface WorkspaceListRepair {
  /** The copy that is kept of the damaged file. */
  copy: string
  /** Whether an earlier version of the list was restored. Otherwise only the default library is listed. */
  hasLastGood: boolean
}

export interface Tag {
  uuid: string
  text: string
  /** Absent until the user chooses a color. */
  color?: string
  cTime: number
}

export interface TrashEntry {
  id: string
  classify: Classify | 'folders'
  name: string
  cTime: Time
  workspaceId: string
  icon?: string
  tags?: string[]
  originalData: LibraryFileRecord | FolderRecord
  folders?: FolderRecord[]
  files?: LibraryFileRecord[]
}

/** The lists between which documents and folders move. */
export interface LibraryIndex {
  files: LibraryFileRecord[]
  folders: FolderRecord[]
  trash: TrashEntry[]
}

export interface NoteData {
  noteId: string
  title: string
  content: unknown
  createTime: number
  updateTime: number
  quotes?: unknown[]
  linkedFileId?: string
  workspaceId?: string
  [key: string]: unknown
}

export interface Conversation {
  chatId: string
  name: string
  chatMessages: readonly unknown[]
  updateTime: Time
  fileId?: string
  [key: string]: unknown
}

/** A stored file that cannot be parsed, and the copy that is kept of it. */
export interface DamagedFile {
  path: string
  copy: string
}

/** Records of one list that could not be used as they were. */
export interface DamagedRecords {
  /** The file that holds them unchanged. */
  copy: string
  count: number
  /** The names or ids of the records that have one. */
  names: string[]
}

/** The text that was recognised in a picture. */
export interface OcrResult {
  textBoxes: OcrTextBox[]
  /** The texts of all boxes, with nothing between them. */
  textInfo: string
  /** The size of the picture in pixels. Present only when it was sent as a data URL. */
  dimensions?: { width: number; height: number }
}

export interface OcrTextBox {
  index: number
  /** In pixels of the picture: top left, top right, bottom right, bottom left. */
  boxes: { x: number; y: number }[]
  text: string
}

export interface DataPart {
  fileName: string
  /** "json" by default. */
  ext?: string
  /** If this is missing, the part is deleted. */
  contents?: unknown
  /** The version that was changed, if the part has been read again for editing since then. */
  base?: unknown
}

export interface PanelState {
  glossaryDraft: string
  enabled: boolean
  updatedAt: number
}

export interface SaveFileOptions {
  fileName?: string
  coverUrl?: string
  /** The callers use this spelling. */
  worspaceName?: string
  /** The workspace into whose library the file is imported. By default it is the current one. */
  workspaceId?: string
}

export interface ImportReply {
  metadata: LibraryFileRecord | null
  fileBuffer?: Uint8Array
  coverUrl?: string
}

/** A file that can be imported, as unpacking a chosen archive lists it. */
export interface ImportableEntry {
  name: string
  extension: string
  path: string
}

export interface DownloadRequest {
  id: string
  url: string
  name: string
  ext: string
  fileId: string
  folderId: string
}

export interface DownloadProgress {
  /** Absent for a download that was cancelled before it began. */
  fileId?: string
  uuid: string
  progress: number
  status: 'downloading' | 'downloaded' | 'failed' | 'pending'
  /** Whether the document was added to the list of its library. Until then a finished download may still fail. */
  isListed?: true
}

export interface ExportResult {
  success: boolean
  message?: string
  filePath?: string
  canceled?: boolean
  error?: string
  reason?: ErrorReason
  /** The paths in the archive of files that were not found and are missing there. */
  missing?: string[]
}

/** The window has a text for each of these codes. */
export type BackupMessage =
  | `backup.error.${'path_not_found' | 'no_workspaces' | 'no_valid_backup'}`
  | `backup.error.no_workspaces_${'processed' | 'backed_up' | 'restored'}`
  | `backup.error.${'restore' | 'check_backup_type'}_failed`
  | `backup.success.${'files_success' | 'all_workspaces_completed' | 'all_workspaces_restored'}`
  | `backup.success.partial_${'completed' | 'workspaces_completed' | 'restore_completed'}`

export interface BackupDetails {
  totalWorkspaces: number
  processedWorkspaces: number
  skippedWorkspaces: number
  /** The three counts of files come only with a document backup. */
  totalFiles?: number
  processedFiles?: number
  skippedFiles?: number
  /** One English line for each problem. */
  errors: string[]
  summary?: {
    processedWorkspaces: number
    totalWorkspaces?: number
    processedFiles?: number
    totalFiles?: number
  }
}

export interface WorkspaceFolderZipOptions {
  zipName: string
  entries: FolderZipEntry[]
}

/** `zipPath` is the path inside the archive. Other paths are absolute, or relative to the library of `workspaceId`. */
export type FolderZipEntry = { zipPath: string; workspaceId?: string } & (
  | { type: 'file'; sourcePath: string }
  | {
      type: 'markdown'
      markdown?: string
      imageDirectory?: string
      usedImages?: string[]
      /** Relative to the folder of `zipPath`; "images" by default. */
      imageTargetDir?: string
    }
)

export interface MarkdownExportBundle {
  markdown: string
  /** Without extension. */
  fileName: string
  /** "md" by default. */
  documentExtension?: string
  /** If this is missing or empty, the whole `imageDirectory` is included. */
  usedImages?: string[]
  /** Absolute, or relative to the library of `workspaceId`. */
  imageDirectory?: string
  workspaceId?: string
}

export interface BackupResult {
  /** False when nothing was done. */
  success: boolean
  message: BackupMessage
  details?: BackupDetails
  error?: string
}

/** The place to which a restore copies a workspace. */
export interface RestorePlace {
  workspaceId: string
  name: string
  /** The library folder. Absent when the backup's path can't be used here and the user has to choose another. */
  path?: string
  /** The library folder when it is missing, probably because its drive isn't connected. `path` is absent then. */
  missingPath?: string
  /** Whether this computer has the workspace. It is then restored where it is. */
  isListed: boolean
}

/** The folders that the user has chosen for libraries, by workspace id. */
export type ChosenFolders = Record<string, string>

export interface BackupContent {
  success: true
  isFullBackup: boolean
  workspaceCount: number
  workspaceNames: string[]
  places: RestorePlace[]
  /** The servers to which restored AI services and sync accounts would connect, and which are not in use here yet. */
  newServers: string[]
  hasSivuData: boolean
  hasPluginData: boolean
  message: `backup.info.${'full' | 'files'}_backup_detected`
}

export type BackupTypeInfo = BackupContent | { success: false; message: BackupMessage; error?: string }

export type SyncStrategy = 'push' | 'pull' | 'both'

/** Decides which side's version is kept when both have changed the same thing. */
export type ConflictStrategy = 'newer' | 'local' | 'remote'

/** The settings for syncing a workspace. */
export interface WebdavConfig {
  /** The id of the `WebdavProfile`, or "" while none is chosen. */
  id: string
  syncEnabled: boolean
  /** This setting is stored but has no effect: a sync only runs when the user starts it. */
  autoSync: boolean
  syncInterval: number
  syncStrategy: SyncStrategy
  syncStatus: 'idle' | 'error'
  /** If this is empty, a folder with the name of the library is used. */
  remotePath: string
  conflictStrategy: ConflictStrategy
}

export interface SyncConfig {
  id: string
  type?: 'webdav'
  credentials: Pick<WebdavProfile, 'url' | 'username' | 'password'>
  localPath: string
  remotePath: string
  strategy: SyncStrategy
  /** Takes precedence over the one in `options`. */
  conflictStrategy?: ConflictStrategy
  options?: { conflictStrategy?: ConflictStrategy; syncHiddenFiles?: boolean }
}

export interface SyncResult {
  success: boolean
  error?: string
  reason?: ErrorReason
}

export interface SyncProgress {
  type: 'preparing' | 'syncing' | 'completed' | 'error'
  /** Files and folders visited so far. */
  current: number
  /** Always 0, because counting the files first would take as long as the sync. */
  total: number
  /** Relative to the library. */
  currentFile?: string
}

export interface SyncProgressEvent {
  id: string
  progress: SyncProgress
}

export type SyncStatus = { progress: SyncProgress; isCancelled: boolean } | { error: string }

/** Reports that the host is going to write lists of this workspace, or has written them. */
export interface LibraryPause {
  pauseId: string
  workspaceId: string
}

export interface VoiceAsset {
  path: string
  fileName: string
}

/** A custom voice: a short recording, and the words spoken in it. */
export interface VoiceCloneAsset {
  id: string
  name: string
  /** The file name of the recording in the folder of voices. */
  fileName: string
  filePath: string
  refText: string
  /** "zh", "zh-TW", "en", "ja", "ko" or "yue". */
  language?: string
  /** "♀" or "♂". */
  gender?: string
  /** A voice that was designed from a description also counts as "imported". */
  sourceType: 'recorded' | 'imported'
  /** `createdAt` and `updatedAt` are in ISO 8601. */
  createdAt: string
  updatedAt: string
}

/** A voice in the manifest of voices. Fields can be missing, because users may edit the manifest by hand. */
export type StoredVoice = Partial<VoiceCloneAsset>

// Dialogs

interface FileFilter {
  name: string
  extensions: string[]
}

export interface DialogOptions {
  title?: string
  buttonLabel?: string
  defaultPath?: string
  filters?: FileFilter[]
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory' | 'showHiddenFiles')[]
}

export interface PickedPath {
  path: string
  /** In lower case and without the dot. */
  extension: string
  name: string
}

export interface DeepLinkNavigation {
  route: string
  params: Record<string, string>
}

/** One message of the general notification stream, or of a plugin's event stream. */
export interface PushMessage<Type extends string = string, Data = unknown> {
  type: Type
  data: Data
}
