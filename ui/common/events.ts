// The one bus on which stores, components and readers talk to each other, and the names of what they say.
import { useEffect, useEffectEvent } from 'react'
import type { ChatNotifications } from '../../bridge/ai'
import type { DownloadProgress, LibraryFileRecord, OpenRecord, SyncProgressEvent } from './types'

/** Take the names from here, never spell one. The odd spellings are those of the host's pushes and of older windows. */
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

export type EventName = (typeof customEvents)[keyof typeof customEvents]

/** What an event carries. A name that is not here carries anything; the feature that needs more writes it down. */
interface Payloads {
  /** A push of the host's general stream, or what window code says in its form. */
  'renderer:message': { type: string; ipcData?: unknown }
  'hide:sidebar': { hide: boolean }
  /** The address of the page about to show. */
  'active:tab': { cacheKey: string }
  resize: { width: number; height: number }
  /** Addresses of tabs whose documents are gone; null when the workspace changed and all of them close. */
  'need:change:tab': string[] | null
  'show:setting': { tab: string; aiPluginId?: string; agentServiceView?: 'list' | 'retrieval' }
  'preference:change:tab:to': { tab?: string }
  'show:report:bug': { show: boolean }
  /** Asks for a look for updates. */
  'update:available': null
  'check:update:done': string
  'agent:services:updated': OpenRecord
  'plugin:update:failed': { pluginId: string; error: unknown }
  'plugin:update:completed': { pluginId: string }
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
}

export type EventPayload<Name extends EventName> = Name extends keyof Payloads ? Payloads[Name] : unknown

type Handler<Name extends EventName> = (payload: EventPayload<Name>) => void
type AnyHandler = (payload: never) => void

export class EventBus {
  readonly #handlers = new Map<EventName, AnyHandler[]>()

  on<Name extends EventName>(name: Name, handler: Handler<Name>) {
    this.#handlers.set(name, [...this.#of(name), handler])
  }

  off<Name extends EventName>(name: Name, handler: Handler<Name>) {
    this.#handlers.set(
      name,
      this.#of(name).filter((other) => other !== handler),
    )
  }

  /** Calls the handlers before it returns, in the order in which they were added. */
  emit<Name extends EventName>(name: Name, payload: EventPayload<Name>) {
    for (const handler of this.#of(name)) {
      try {
        ;(handler as Handler<Name>)(payload)
      } catch (error) {
        // One broken listener must not keep the others from hearing; the window reports it as any uncaught error.
        reportError(error)
      }
    }
  }

  #of = (name: EventName) => this.#handlers.get(name) ?? []
}

export const eventBus = new EventBus()

/** Listens as long as the component is mounted. */
export function useBusEvent<Name extends EventName>(name: Name, handler: Handler<Name>) {
  const latest = useEffectEvent(handler)
  useEffect(() => {
    const listener: Handler<Name> = (payload) => latest(payload)
    eventBus.on(name, listener)
    return () => eventBus.off(name, listener)
  }, [name])
}
