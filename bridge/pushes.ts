// What the host says without being asked: streams of pushes to a page, and one-way messages from a page.
import type { SentError } from '../base/errors/coded-error'
import type { ChatNotifications } from './ai'
import type { MediaExportProgress } from './media-export'
import type { PluginNotifications } from './plugins'
import type {
  DamagedFile,
  DamagedRecords,
  DeepLinkNavigation,
  DownloadProgress,
  LibraryFileRecord,
  LibraryPause,
  OpenRecord,
  PushMessage,
  SettingsRecord,
  SyncProgressEvent,
} from './records'
import type { TranslateWindowMessages } from './translate-window'
import type { UpdateStatus } from './updates'
import type { HyperframesTaskEvent } from './video-projects'
import type { WebViewPush } from './web-view'

/** The general notification stream: type → data. A feature adds the types that it sends. */
export interface Notifications extends ChatNotifications, PluginNotifications {
  'setting:change': SettingsRecord
  'download-file-progress': DownloadProgress
  'download-file-done': {
    /** By which its progress is told. */
    uuid: string
    metadata: LibraryFileRecord
    fileBuffer?: Uint8Array
    folderId: string
    /** Where the download was asked for. */
    workspaceId?: string
  }
  'export-media:progress': MediaExportProgress
  /** Of a large file, in percent; by the id that came with it. */
  'file-import-progress': { fileId: string; progress: number }
  /** The agent has made a document, and the host has listed it already. */
  'agent:file-stored': {
    file: LibraryFileRecord
    sourcePath: string
    targetPath: string
    storageMode?: 'in-place'
  }
  /** The agent has transcribed a recording of the library. */
  'agent:transcript-stored': { fileId: string; transcriptInfo: unknown[] }
  'records-kept-aside': DamagedRecords
  'file-put-aside': DamagedFile
  /** An archive that is being imported holds folders or files that are not. */
  'archive-left-out': { archive: string; names: string[] }
  /** The copy that the settings ask for with each new document. */
  'document-backup-failed': SentError
  /** The window saves its lists, answers `library-paused`, and sends none until `library:resume`. */
  'library:pause': LibraryPause
  'library:resume': LibraryPause
  /** Another computer or program has changed lists of the library at this path. */
  'library:change': { path: string }
  /** A sync has changed the stored prompt presets. */
  'presets:change': undefined
  'from-translate-window': unknown
}

export type Notification = {
  [Type in keyof Notifications]: PushMessage<Type, Notifications[Type]>
}[keyof Notifications]

export type ChildWindowCommand =
  | { type: 'export-pdf'; fileId: string; translateOpts: OpenRecord; lineHeight: number; scale: number }
  | { type: 'abort-export-pdf'; fileId: string }

/** Stream → payload. The streams of plugins are named by `pluginStream`. */
export interface PushStreams {
  'renderer-message': PushMessage
  'deeplink-navigation': DeepLinkNavigation
  'sync:progress': SyncProgressEvent
  'update-status': UpdateStatus
  'static-server-url': string
  'form-main-window': PushMessage
  'child-window-command': ChildWindowCommand
  'web-view-event': WebViewPush
  'hyperframes-task-event': HyperframesTaskEvent
  [plugin: `plugin-event:${string}`]: PushMessage
}

export const pluginStream = (pluginId: string) => `plugin-event:${pluginId}` as const

/** One-way messages that the host hears: name → payload. */
export interface PageMessages extends TranslateWindowMessages {
  'message-from-child': PushMessage
  /** Once for each load of a page: the main window shows its first screen, the quick-translate window listens. */
  'window-ready': undefined
  /** Shows the settings page of the plugins. */
  'hyperframes:open-plugin-panel': undefined
}
