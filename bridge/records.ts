// The records that both sides know. Those that only one feature reads in depth are open records here; the feature
// narrows them where it parses them.

import type { ErrorReason, SentError } from '../base/errors/coded-error'
import type { WebdavProfile } from './settings'

export type * from './settings'

export type OpenRecord = Record<string, unknown>

/** Stored records hold dates in three forms, by who wrote them: date objects, ISO texts or milliseconds. */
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
  /** The library was there already when the user added it: what its records say may be a stranger's. */
  isAdded?: boolean
  webdavConfig?: Partial<WebdavConfig>
}

export interface FolderRecord {
  folderId: string
  /** The parent's id, empty at the top. */
  pid: string
  name: string
  level: number
  /** The library folder; the spelling is that of stored files. */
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

export interface LibraryFileRecord {
  fileId: string
  name: string
  /** Library-relative, with a leading separator. */
  path: string
  size?: number
  ext?: string
  classify: Classify
  cTime?: Time
  stat?: OpenRecord
  videoInfo?: VideoInfo
  workspaceId?: string
  folderId?: string
  /** Megabytes, with two decimals. */
  byteSize?: string
  bTime?: Time
  mTime?: Time
  coverUrl?: string
  link?: string
  tags?: string[]
  readTime?: number
  isFavorate?: boolean
  favorateTime?: number
  parseData?: unknown
  [key: string]: unknown
}

/** A document named by where it lies. */
export interface DocumentPlace {
  path: string
  fileId?: string
  workspaceId?: string
}

/** The host's start found the current workspace's folder missing, and opened another workspace. */
export interface WorkspaceFallback {
  missing: WorkspaceRecord
  opened: WorkspaceRecord
}

/** The host's start found the list of workspaces damaged. */
export interface WorkspaceListRepair {
  /** Where the damaged file is kept. */
  copy: string
  /** Whether an earlier list has taken its place. Otherwise only the default library is listed. */
  hasLastGood: boolean
}

export interface Tag {
  uuid: string
  text: string
  /** Absent until one is chosen. */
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
  /** Of those that have a name or an id. */
  names: string[]
}

/** The text in a picture. */
export interface OcrResult {
  textBoxes: OcrTextBox[]
  /** The texts of all boxes, with nothing between them. */
  textInfo: string
  /** Pixels of the picture, when it was sent as a data URL. */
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
  /** "json" when absent. */
  ext?: string
  /** Absent: the part is deleted. */
  contents?: unknown
}

export interface PanelState {
  glossaryDraft: string
  enabled: boolean
  updatedAt: number
}

export interface SaveFileOptions {
  fileName?: string
  coverUrl?: string
  /** The spelling is that of the callers. */
  worspaceName?: string
  /** Whose library takes the file; that of the current workspace without it. */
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
  /** The document is in its library's list. Until then a finished download may still fail. */
  isListed?: true
}

export interface ExportResult {
  success: boolean
  message?: string
  filePath?: string
  canceled?: boolean
  error?: string
  reason?: ErrorReason
  /** The paths in the archive of the files that were not found and are left out. */
  missing?: string[]
}

/** The window has a text for each. */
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
  /** The whole `imageDirectory` when missing or empty. */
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

/** Where a restore puts a workspace. */
export interface RestorePlace {
  workspaceId: string
  name: string
  /** The library folder. Absent while the user has to choose a place: that of the backup can't be used here. */
  path?: string
  /** This computer lists the workspace, which is restored where it is. */
  isListed: boolean
}

/** By workspace id, the folders that the user has chosen for libraries. */
export type ChosenFolders = Record<string, string>

export interface BackupContent {
  success: true
  isFullBackup: boolean
  workspaceCount: number
  workspaceNames: string[]
  places: RestorePlace[]
  /** Servers that the restored AI services and sync accounts would call, and that are not in use here yet. */
  newServers: string[]
  hasSivuData: boolean
  hasPluginData: boolean
  message: `backup.info.${'full' | 'files'}_backup_detected`
}

export type BackupTypeInfo = BackupContent | { success: false; message: BackupMessage; error?: string }

export type SyncStrategy = 'push' | 'pull' | 'both'

/** Which side wins when both have changed the same thing. */
export type ConflictStrategy = 'newer' | 'local' | 'remote'

/** How a workspace is synced. */
export interface WebdavConfig {
  /** Of the `WebdavProfile`; empty while none is chosen. */
  id: string
  syncEnabled: boolean
  /** Stored with the others, but nothing syncs by itself. */
  autoSync: boolean
  syncInterval: number
  syncStrategy: SyncStrategy
  syncStatus: 'idle' | 'error'
  /** Empty: a folder named after the library. */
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
  /** Holds over the one in `options`. */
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
  /** Always 0: counting first would take as long as the sync. */
  total: number
  /** Relative to the library. */
  currentFile?: string
}

export interface SyncProgressEvent {
  id: string
  progress: SyncProgress
}

export type SyncStatus = { progress: SyncProgress; isCancelled: boolean } | { error: string }

/** The host is about to write lists of this workspace, or has done so. */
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
  /** Names the recording in the folder of voices. */
  fileName: string
  filePath: string
  refText: string
  /** "zh", "zh-TW", "en", "ja", "ko" or "yue". */
  language?: string
  /** "♀" or "♂". */
  gender?: string
  /** Also a designed voice is "imported". */
  sourceType: 'recorded' | 'imported'
  /** ISO 8601, as `updatedAt` is. */
  createdAt: string
  updatedAt: string
}

/** As the manifest of voices holds it, which may be written by hand. */
export type StoredVoice = Partial<VoiceCloneAsset>

// Dialogs

export interface FileFilter {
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
  /** Lower case, without its dot. */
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
