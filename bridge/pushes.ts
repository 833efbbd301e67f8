// Types for the pushes that the host sends to a page, and for one-way messages from a page.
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

/** The types of the general notification stream, each with its data. */
export interface Notifications extends ChatNotifications, PluginNotifications {
  'setting:change': SettingsRecord
  'download-file-progress': DownloadProgress
  'download-file-done': {
    /** The id of the download in `download-file-progress`. */
    uuid: string
    metadata: LibraryFileRecord
    fileBuffer?: Uint8Array
    folderId: string
    /** The workspace that was current when the download was requested. */
    workspaceId?: string
  }
  'export-media:progress': MediaExportProgress
  /** The progress of importing a large file, in percent. `fileId` is the id that came with the request. */
  'file-import-progress': { fileId: string; progress: number }
  /** The agent has created a document, which the host has already added to the list. */
  'agent:file-stored': {
    file: LibraryFileRecord
    sourcePath: string
    targetPath: string
    storageMode?: 'in-place'
  }
  /** The agent has transcribed a recording of the library. */
  'agent:transcript-stored': {
    fileId: string
    transcriptInfo: unknown[]
    /** The stored parts that the transcript has replaced, which the window can bring back. */
    replaced?: { transcriptInfo: unknown; translates: unknown }
  }
  'records-kept-aside': DamagedRecords
  'file-put-aside': DamagedFile
  /** `names` are the folders and files of an archive that can't be imported. */
  'archive-left-out': { archive: string; names: string[] }
  /** The backup copy of a new document, which the settings ask for, has failed. */
  'document-backup-failed': SentError
  /** The window must save its lists, answer with `library-paused`, and send no lists until `library:resume`. */
  'library:pause': LibraryPause
  'library:resume': LibraryPause
  /** Another computer or program has changed lists of the library at `path`. */
  'library:change': { path: string }
  /** A sync has changed the stored prompt presets. */
  'presets:change': undefined
  'from-translate-window': unknown
}

export type Notification = {
  [Type in keyof Notifications]: PushMessage<Type, Notifications[Type]>
}[keyof Notifications]

type ChildWindowCommand =
  | { type: 'export-pdf'; fileId: string; translateOpts: OpenRecord; lineHeight: number; scale: number }
  | { type: 'abort-export-pdf'; fileId: string }

/** The streams, each with its payload. `pluginStream` names the streams of plugins. */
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

/** The one-way messages from a page to the host, each with its payload. */
export interface PageMessages extends TranslateWindowMessages {
  'message-from-child': PushMessage
  /**
   * Sent once for each load of a page: by the main window when it shows its first screen, and by the quick-translate
   * window when it listens.
   */
  'window-ready': undefined
  /** Asks for the settings page of the plugins. */
  'hyperframes:open-plugin-panel': undefined
}
