// Chats and an AI service in memory. Chats are stored at the same places as by the real host. The function that is passed to
// `FakeChats` answers the questions.
import { toSentError } from '../../base/errors/coded-error'
import type {
  AgentService,
  AgentTaskState,
  ChatPlace,
  StreamChatRequest,
  StreamChatResult,
} from '../../bridge/ai'
import type { PushStreams } from '../../bridge/pushes'
import type { Conversation, IpcResult } from '../../bridge/records'
import type { Answers } from './fake-host'
import type { FakeLibrary } from './fake-library'

export const fakeService = {
  id: 'own',
  name: 'Own service',
  provider: 'own',
  needApiKey: true,
  apiKey: 'key',
  available: true,
  supportsAgent: false,
  supportsProvider: true,
  models: [{ id: 'model', name: 'model', type: 'chat', category: 'chat', supportsTools: true }],
} as unknown as AgentService

export interface AskedQuestion {
  request: StreamChatRequest
  /** Sends a piece of the answer. `fullMessage` is the whole text so far, unless it is given. */
  say(message: string, fullMessage?: string): void
  think(delta: string): void
  /** Sends the state of all tasks of the agent. */
  work(...tasks: Partial<AgentTaskState>[]): void
  end(result?: Partial<StreamChatResult>): void
  fail(error: string | Error): void
}

type Push = (stream: 'renderer-message', payload: PushStreams['renderer-message']) => void

export class FakeChats {
  /** The stored chats by place: the id of a workspace, followed by the path of a document for its own chats. */
  readonly disk = new Map<string, Conversation[]>()
  /** Places whose chats can be neither read nor written. */
  readonly broken = new Set<string>()
  readonly cancelled: { signalId: string; mode?: string }[] = []
  /** The chats whose agent sessions were removed. */
  readonly forgotten: ChatPlace[] = []
  readonly #library: FakeLibrary
  readonly #take: (question: AskedQuestion) => void

  constructor(library: FakeLibrary, take: (question: AskedQuestion) => void) {
    this.#library = library
    this.#take = take
  }

  answers(push: Push): Answers {
    const current = () => `${this.#library.workspaces.find(({ isCurrent }) => isCurrent)?.workspaceId}`
    return {
      'conversation.getGlobalConversations': () => this.#read(current()),
      'conversation.saveGlobalConversations': (list) => this.#write(current(), list),
      'conversation.getFileConversations': (path, workspaceId) => this.#read(`${workspaceId}${path}`),
      'conversation.saveFileConversations': (path, workspaceId, list) =>
        this.#write(`${workspaceId}${path}`, list),
      'agent.getServices': () => ({ success: true, data: [fakeService] }),
      'agent.streamChat': (request) => this.#answer(request, push),
      'agent.forgetChat': (chat) => {
        this.forgotten.push(chat)
        return { success: true, data: undefined }
      },
      'agent.cancelChat': (chat) => {
        this.cancelled.push(chat)
        return { success: true, data: { interrupted: true } }
      },
    }
  }

  #read(place: string): Conversation[] {
    if (this.broken.has(place)) throw new Error('The chats cannot be read')
    return this.disk.get(place) ?? []
  }

  #write(place: string, list: Conversation[]) {
    if (this.broken.has(place)) throw new Error('The disk is full')
    this.disk.set(place, list)
  }

  #answer(request: StreamChatRequest, push: Push) {
    const { signalId: chatId = '', scene = 'global_chat', mode = 'service' } = request
    const messageId = crypto.randomUUID()
    const place = { chatId, scene, messageId }
    let text = ''
    let reasoning = ''
    return new Promise<IpcResult<StreamChatResult>>((resolve) => {
      this.#take({
        request,
        say(message, fullMessage) {
          text += message
          const data = { ...place, message, fullMessage: fullMessage ?? text }
          push('renderer-message', { type: 'chat:progress', data })
        },
        think(delta) {
          reasoning += delta
          const data = { ...place, delta, fullReasoning: reasoning }
          push('renderer-message', { type: 'chat:thinking', data })
        },
        work(...tasks) {
          const data = { ...place, sessionId: 'agent', tasks }
          push('renderer-message', { type: 'chat:task-state', data })
        },
        end(result) {
          const data = {
            success: true,
            text,
            message: text,
            signalId: chatId,
            mode,
            scene,
            ...result,
          } as const
          resolve({ success: true, data })
        },
        fail: (error) => resolve({ success: false, error: toSentError(error) }),
      })
    })
  }
}
