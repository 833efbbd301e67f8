// Hands what the host says about AI work to those who wait for it. A new kind of push is a line in the table.
import type { ChatNotifications } from '../../bridge/ai'
import type { Notifications } from '../../bridge/pushes'
import { customEvents, eventBus } from '../common/events'
import type { Sivu } from '../common/host'

const PUSH_KEY = 'PluginMessage'
const MAX_KNOWN_SIGNALS = 500

/** Some services write an error into the text; the request fails by itself. */
const ERROR_PIECE = '\n\nError:'

type Routes = { [Type in keyof Notifications]?: (data: Notifications[Type]) => void }

export class PushRouter {
  /** Requests of chats, oldest first. What agents do for a chat goes on under its id. */
  readonly #knownChatSignals = new Set<string>()
  readonly #hasConversation: (chatId: string) => boolean
  readonly #routes: Routes = {
    'chat:progress': (piece) => {
      if (piece.message.startsWith(ERROR_PIECE)) return
      this.#remember(piece)
      eventBus.emit(customEvents.updateChat, piece)
    },
    'chat:thinking': (piece) => {
      this.#remember(piece)
      eventBus.emit(customEvents.updateChatThinking, piece)
    },
    'chat:task-state': (piece) => {
      this.#remember(piece)
      eventBus.emit(customEvents.updateChatTask, piece)
    },
  }

  constructor(host: Pick<Sivu, 'handleMessage'>, hasConversation: (chatId: string) => boolean) {
    this.#hasConversation = hasConversation
    host.handleMessage((_event, { type, data }) => {
      const route = this.#routes[type as keyof Notifications] as ((data: unknown) => void) | undefined
      route?.(data)
    }, PUSH_KEY)
  }

  /** Tells work that belongs to a chat from the tasks that the user started. */
  isChatSignal = (signalId: string): boolean =>
    this.#knownChatSignals.has(signalId) || this.#hasConversation(signalId)

  #remember({ chatId, scene }: Pick<ChatNotifications['chat:progress'], 'chatId' | 'scene'>) {
    if (!chatId || scene === 'translation' || this.#knownChatSignals.has(chatId)) return
    const [oldest] = this.#knownChatSignals
    if (oldest && this.#knownChatSignals.size >= MAX_KNOWN_SIGNALS) this.#knownChatSignals.delete(oldest)
    this.#knownChatSignals.add(chatId)
  }
}
