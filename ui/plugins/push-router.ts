// Turns the host's pushes about plugins and AI into events of the window and changes of tasks. A new kind of push is a line
// in the table.
import { isErrorResponse } from '../../base/plugin/chat'
import { firstText, isRecord } from '../../base/values'
import type { ChatNotifications } from '../../bridge/ai'
import type { Notifications } from '../../bridge/pushes'
import type { PushMessage } from '../../bridge/records'
import { customEvents, type EventPayload, eventBus } from '../common/events'
import type { Sivu } from '../common/host'
import type { OpenRecord } from '../common/types'
import type { BackgroundTasks } from './task-facade'

const PUSH_KEY = 'PluginMessage'
const YTDLP_KEY = 'YtdlpEvent'
/** Speech recognition plugins whose events report the progress of a transcription. */
const TRANSCRIPT_PLUGINS = ['Parakeet', 'FunASR', 'Whisper']
const MAX_KNOWN_SIGNALS = 500
const CHAT_SCENES = ['global_chat', 'file_chat', 'translation'] as const

type Routes = { [Type in keyof Notifications]?: (data: Notifications[Type]) => void }
type Tasks = Pick<
  BackgroundTasks,
  | 'updateFileProgress'
  | 'addWhisperSegment'
  | 'endDownload'
  | 'completeModelDownload'
  | 'failModelDownload'
  | 'endCancelledModelDownload'
>
type ChatPush = Pick<ChatNotifications['chat:progress'], 'chatId' | 'scene'>

export class PushRouter {
  /** The ids of chat requests, oldest first. Work that an agent starts for a chat has the chat's id. */
  readonly #knownChatSignals = new Set<string>()
  /** The last reported numbers of each video download, oldest first. */
  readonly #ytdlpProgressSnapshot = new Map<string, string>()
  readonly #tasks: Tasks
  readonly #hasConversation: (chatId: string) => boolean
  readonly #routes: Routes = {
    'chat:progress': (piece) => {
      // Some services write an error into the text. The request then fails anyway, and reports it.
      if (isErrorResponse(piece.message)) return
      eventBus.emit(customEvents.updateChat, this.#rememberChat(piece))
    },
    'chat:thinking': (piece) => eventBus.emit(customEvents.updateChatThinking, this.#rememberChat(piece)),
    'chat:task-state': (piece) => eventBus.emit(customEvents.updateChatTask, this.#rememberChat(piece)),
    'translate:progress': emitTranslationPiece,
    'plugin:translate:progress': (report) => this.#tasks.updateFileProgress(report, 'translate'),
    'parsePDF:progress': (report) => this.#tasks.updateFileProgress(report, 'toMd'),
    'tts:progress': (report) => {
      this.#tasks.updateFileProgress(report, 'tts')
      eventBus.emit(customEvents.ttsProgress, report)
    },
    'model-download:progress': (report) =>
      this.#tasks.updateFileProgress({ ...report, signalId: report.modelValue }, 'modelDownload'),
    'model-download:completed': (model) => {
      this.#tasks.completeModelDownload(model)
      eventBus.emit(customEvents.modelDownloadCompleted, model)
    },
    'model-download:failed': (failure) => this.#tasks.failModelDownload(failure),
    'model-download:cancelled': (model) => this.#tasks.endCancelledModelDownload(model),
    'ytdlp:progress': (report) => this.#routeVideoProgress(report),
    'ytdlp:ended': (end) => this.#tasks.endDownload(end),
    'plugin-update:progress': (report) => this.#tasks.updateFileProgress(report, 'pluginUpdate'),
    'agent:transcript-stored': (change) => eventBus.emit(customEvents.mediaTranscriptUpdated, change),
    'from-translate-window': emitTranslateWindowMessage,
  }

  constructor(
    host: Pick<Sivu, 'handleMessage' | 'handlePluginEvent'>,
    tasks: Tasks,
    hasConversation: (chatId: string) => boolean,
  ) {
    this.#tasks = tasks
    this.#hasConversation = hasConversation
    host.handleMessage((_event, { type, data }) => {
      const route = this.#routes[type as keyof Notifications] as ((data: unknown) => void) | undefined
      route?.(data)
    }, PUSH_KEY)
    host.handlePluginEvent(
      'Ytdlp',
      (_event, { type, data }) => {
        if (/(^|:)progress$/.test(type)) this.#routeVideoProgress(isRecord(data) ? data : {})
      },
      YTDLP_KEY,
    )
    for (const pluginId of TRANSCRIPT_PLUGINS) {
      const key = `${pluginId}TranscriptEvent`
      host.handlePluginEvent(pluginId, (_event, message) => this.#routeTranscript(pluginId, message), key)
    }
  }

  /** Whether a signal id belongs to the work of a chat, not to a task that the user has started. */
  isChatSignal = (signalId: string): boolean => {
    const id = signalId.trim()
    if (id && this.#hasConversation(id)) this.#remember(id)
    return this.#knownChatSignals.has(id)
  }

  /**
   * Passes the events of a transcription to its task. Transcriptions without a task, such as the agent's, are ignored
   * there.
   */
  #routeTranscript(pluginId: string, { type, data }: PushMessage) {
    const report = isRecord(data) ? data : {}
    const signalId = firstText(report.uuid, report.signalId)
    if (!signalId) return
    if (type === 'transcriptProgress') {
      this.#tasks.updateFileProgress({ ...report, signalId }, 'transcript')
    } else if (type === 'segment') {
      const { segment, progress } = report
      this.#tasks.addWhisperSegment({ batchId: signalId, segment, progress })
    } else if (type === 'error') {
      // This is only logged, since the request for the transcription fails too.
      console.warn('[transcript][plugin:event:error]', { pluginId, signalId, data })
    }
  }

  #routeVideoProgress(report: OpenRecord) {
    const figures = isRecord(report.progress) ? report.progress : report
    const signalId = firstText(report.uuid, report.signalId, figures.uuid, figures.signalId)
    if (!signalId) {
      console.warn('[ytdlp-trace][store:progress:miss-signal-id]', Object.keys(report))
      return
    }
    // Each report arrives twice: as the plugin's event and as the host's push.
    const snapshots = this.#ytdlpProgressSnapshot
    const snapshot = JSON.stringify([figures.percentage ?? figures.percent, figures.speed, figures.eta])
    if (snapshots.get(signalId) === snapshot) return
    snapshots.set(signalId, snapshot)
    const [oldest] = snapshots.keys()
    if (oldest && snapshots.size > MAX_KNOWN_SIGNALS) snapshots.delete(oldest)
    if (!this.isChatSignal(signalId))
      this.#tasks.updateFileProgress({ ...report, signalId, progress: figures }, 'linkParse')
  }

  /** Remembers the chat's id. Returns the push, without a scene that is unknown to the window. */
  #rememberChat<Push extends ChatPush>(push: Push): Push {
    const scene = CHAT_SCENES.find((known) => known === push.scene?.trim())
    if (scene !== 'translation') this.#remember(push.chatId?.trim())
    return { ...push, scene }
  }

  #remember(chatId: string | undefined) {
    if (!chatId || this.#knownChatSignals.has(chatId)) return
    const [oldest] = this.#knownChatSignals
    if (oldest && this.#knownChatSignals.size >= MAX_KNOWN_SIGNALS) this.#knownChatSignals.delete(oldest)
    this.#knownChatSignals.add(chatId)
  }
}

function emitTranslationPiece(piece: Notifications['translate:progress']) {
  const { fileId, signalId, translateId, message, fullMessage = message } = piece
  if (typeof message === 'string') {
    eventBus.emit(customEvents.translateStream, { fileId, signalId, translateId, message, fullMessage })
  }
  eventBus.emit(customEvents.translateProgress, piece)
}

function emitTranslateWindowMessage(message: unknown) {
  if (!isRecord(message)) return
  if (message.type === 'show-setting') {
    eventBus.emit(customEvents.showSetting, message.data as EventPayload<'show:setting'>)
  } else if (message.type === 'update-translate-history') {
    eventBus.emit(customEvents.updateTranslateHistory, message.data)
  }
}
