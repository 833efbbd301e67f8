// The event bus that stores, components and readers share, with the names and payloads of its events.

import { useEffect, useEffectEvent } from 'react'
import { Emitter } from '../../base/emitter'
import type { TransientAnnotation } from '../../base/pdf/types'
import type { MediaSubtitleRenderProps } from '../../base/subtitles/types'
import type { ChatNotifications } from '../../bridge/ai'
import type { Notifications } from '../../bridge/pushes'
import type { RichTextDocument } from './rich-text-types'
import type { TaskStatusChange } from './task-types'
import type { DownloadProgress, LibraryFileRecord, OpenRecord, SyncProgressEvent } from './types'

/**
 * Constants for event names, whose odd spellings come from the host's pushes and from older versions. A name can be written
 * out as well: the bus accepts only the names in `Payloads`.
 */
export const customEvents = {
  CancelTranscript: 'cancel:transcript',
  RendererMessage: 'renderer:message',
  AddFolder: 'add:folder',
  AddTranslate: 'add:translate',
  HideSideBar: 'hide:sidebar',
  translatePdf: 'translate:pdf',
  cancelTranslatePdf: 'translate:cancelTranslate',
  translatePagePdf: 'translate:pagepdf',
  handlePdf: 'handle:pagepdf',
  setTTSsence: 'formTTS:sence',
  selectedText: 'selected:text',
  updateAvailable: 'update:available',
  checkUpdateDone: 'check:update:done',
  activeTab: 'active:tab',
  resize: 'resize',
  annotationStatus: 'annotation:status',
  cancleAnnotation: 'cancle:annotation',
  translateUpdate: 'translate:update',
  translateProgress: 'translate:progress',
  translateStream: 'translate:stream',
  translateStop: 'translate:stop',
  completeTranslate: 'complete:translate',
  deleteCurTranslate: 'delete:cur:translate',
  exportPDF: 'export:pdf',
  openTabPage: 'open:tab:page',
  updateTabPage: 'update:tab:page',
  showSelectionPopup: 'show:selection:popup',
  updateTranslateContents: 'update:translate:contents',
  refreshTranslateContents: 'refresh:translate:contents',
  translateOcr: 'translate:ocr',
  preferenceChangeTabTo: 'preference:change:tab:to',
  showReportBug: 'show:report:bug',
  cancelSelected: 'cancel:selected',
  removeCompleteTag: 'remove:complete:tag',
  needChangeTab: 'need:change:tab',
  showSetting: 'show:setting',
  settingNotStored: 'setting:not-stored',
  agentServicesUpdated: 'agent:services:updated',
  updatePluginConfig: 'update:plugin:config',
  updateChat: 'update:chat',
  updateChatThinking: 'update:chat:thinking',
  updateChatTask: 'update:chat:task',
  chatComplete: 'chat:complete',
  updateTranslate: 'update:translate',
  switchOriginal: 'switch:original',
  updateTranslateHistory: 'update:translate:history',
  updateDownloadFileProgress: 'update:download:file:progress',
  addContext: 'chat:addContext',
  translateStart: 'translate:start',
  openLinkChange: 'open:link:change',
  insertContent: 'insert:content',
  showTextMenu: 'show:text:menu',
  updateSyncProgress: 'update:sync:progress',
  updateParsePDF: 'update:parse:pdf',
  parsePDFProgress: 'parse:pdf:progress',
  parseMdItemClick: 'parse:md:item:click',
  ttsProgress: 'tts:progress',
  modelDownloadCompleted: 'model:download:completed',
  mediaSubtitleStyleUpdated: 'media:subtitle:style:updated',
  mediaSubtitleRenderPropsUpdated: 'media:subtitle:render-props:updated',
  mediaSubtitleStateUpdated: 'media:subtitle:state:updated',
  mediaTranscriptUpdated: 'media:transcript:updated',
  mediaSubtitleTranslatesUpdated: 'media:subtitle:translates:updated',
  mediaSubtitleSeekRequested: 'media:subtitle:seek:requested',
  openMediaSubtitlePanel: 'media:subtitle:panel:open',
  whisperStart: 'whisper:start',
  whisperSegment: 'whisper:segment',
  whisperComplete: 'whisper:complete',
  whisperError: 'whisper:error',
  whisperCancelled: 'whisper:cancelled',
  taskStatusChange: 'task:status:change',
  pluginUpdateCompleted: 'plugin:update:completed',
  pluginUpdateFailed: 'plugin:update:failed',
  deleteConversationItem: 'delete:conversation:item',
} as const

/** What each event carries. An event can be emitted or listened to only once it has its line here. */
interface Payloads {
  /** A push of the host's general stream, or a message that window code sends in the same form. */
  'renderer:message': { type: string; ipcData?: unknown }
  'hide:sidebar': { hide: boolean }
  /** The address of the page that is about to be shown. */
  'active:tab': { cacheKey: string }
  resize: { width: number; height: number }
  /** Addresses of tabs whose documents are gone; null when the workspace changed and all of them close. */
  'need:change:tab': string[] | null
  'show:setting': {
    tab: string
    aiPluginId?: string
    agentServiceView?: 'list' | 'retrieval'
    agentServiceId?: string
  }
  /** The host could not store a setting. The window keeps the user's value until it closes. */
  'setting:not-stored': { key: string; error: unknown }
  'preference:change:tab:to': { tab?: string }
  'show:report:bug': { show: boolean }
  /** Starts a check for updates. */
  'update:available': null
  'check:update:done': string
  'agent:services:updated': OpenRecord
  /** Sent only for tasks of the current workspace. */
  'task:status:change': TaskStatusChange
  'plugin:update:failed': { pluginId: string; error: Error }
  'plugin:update:completed': { pluginId: string }
  /** The id of the plugin whose settings were saved. */
  'update:plugin:config': string
  'model:download:completed': Notifications['model-download:completed']
  'tts:progress': Notifications['tts:progress']
  /** One finished item in `message`, a streamed piece of a plugin, or the `percentage` after a batch. */
  'translate:progress': Partial<Notifications['translate:progress']>
  /** The raw text of a translator's reply as it arrives. */
  'translate:stream': Pick<
    Notifications['translate:progress'],
    'fileId' | 'signalId' | 'translateId' | 'fullMessage'
  > & { message: string }
  /** The data as the quick-translate window sends it. */
  'update:translate:history': unknown
  /** The id of the deleted tag. */
  'remove:complete:tag': string
  'update:download:file:progress': DownloadProgress
  'update:sync:progress': SyncProgressEvent
  'open:link:change': LibraryFileRecord | null
  /** The pieces of an answer, as the host sends them. */
  'update:chat': ChatNotifications['chat:progress']
  'update:chat:thinking': ChatNotifications['chat:thinking']
  'update:chat:task': ChatNotifications['chat:task-state']
  /** A passage that the user hands to the chat. */
  'chat:addContext': { text?: string; id?: string; name?: string; classify?: string; [more: string]: unknown }
  /** The id of the deleted chat. */
  'delete:conversation:item': string
  'update:parse:pdf': { fileId: string; parseData: unknown }
  /** Content to insert into the note beside the document. */
  'insert:content': InsertedContent
  /** A passage that the quick-translate window should translate. */
  'selected:text': TransientAnnotation & { fileId: string; translateId?: string }
  /** True when the user presses into a document, false when a search within one page ends. */
  'cancel:selected': boolean
  /** The record of the tab. */
  'open:tab:page': OpenRecord
  /** A page asks the shell to replace the page's own tab, which is at `url`. */
  'update:tab:page': { url: string; tab: OpenRecord & { url: string } }
  /** Without a `fileId` it concerns the recording that is shown. */
  'media:subtitle:panel:open': { fileId?: string; openExport?: boolean }
  /** `time` is in seconds. */
  'media:subtitle:seek:requested': { fileId: string; time: number }
  'media:transcript:updated': {
    fileId: string
    transcriptInfo: unknown
    /** The stored parts that a transcription has replaced. */
    replaced?: { transcriptInfo: unknown; translates: unknown }
  }
  /** The stored form: pairs of an id and a list. */
  'media:subtitle:translates:updated': { fileId: string; translates: unknown }
  'media:subtitle:state:updated': { fileId: string; state: unknown }
  'media:subtitle:style:updated': { fileId: string; style: unknown; translationStyle: unknown }
  'media:subtitle:render-props:updated': { fileId: string; props?: MediaSubtitleRenderProps }
  /** `segment` is the whole list that a running transcription has recognised so far. */
  'whisper:segment': { fileId: string; batchId: string; segment?: unknown; progress?: unknown }
}

/** A passage from a document. Readers add the fields by which they find its place again. */
export interface NoteQuote {
  id?: string
  text?: string
  fileId?: string
  fileName?: string
  sourceLabel?: string
  from?: string
}

export type InsertedContent =
  (NoteQuote & { type?: string }) | { type: 'chat-message'; content: RichTextDocument; timestamp?: string }

export type EventName = keyof Payloads
export type EventPayload<Name extends EventName> = Payloads[Name]

/** A listener that throws is reported like any uncaught error, and the other listeners still run. */
export const eventBus = new Emitter<Payloads>((error) => reportError(error))

/** Listens as long as the component is mounted. */
export function useBusEvent<Name extends EventName>(name: Name, handler: (payload: Payloads[Name]) => void) {
  const latest = useEffectEvent(handler)
  useEffect(() => eventBus.on(name, (payload) => latest(payload)), [name])
}
