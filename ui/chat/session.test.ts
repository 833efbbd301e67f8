// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentService, StreamChatRequest, StreamChatResult } from '../../bridge/ai'
import type { IpcResult, Conversation as StoredConversation } from '../../bridge/records'
import { type Answers, fakeHost } from '../dev/fake-host'
import { FakeLibrary } from '../dev/fake-library'
import { WorkspaceSession } from '../library/session'
import { createLibraryStores } from '../library/stores'
import { SettingStore } from '../settings/setting-store'
import { ServiceChoice } from './service-choice'
import { ConversationSession } from './session'
import { createChatStores } from './stores'
import type { StoredChatScene } from './types'

const toast = vi.hoisted(() => vi.fn())
vi.mock('../kit', () => ({ toast }))

const service = {
  id: 'own',
  name: 'Own',
  needApiKey: true,
  apiKey: 'key',
  available: true,
  supportsAgent: false,
  supportsProvider: true,
  models: [{ id: 'model', name: 'model', type: 'chat' }],
} as unknown as AgentService

/** What a scripted service does with the next question. */
interface Asked {
  request: StreamChatRequest
  say(message: string, fullMessage?: string): void
  end(result?: Partial<StreamChatResult>): void
  fail(message: string): void
}

/** The window with a host in memory. Chats on the disk are what has really been sent there. */
class Window {
  readonly library = new FakeLibrary('first', 'second')
  readonly disk = new Map<string, StoredConversation[]>()
  readonly cancelled: unknown[] = []
  readonly broken = new Set<string>()
  readonly questions: Asked[] = []
  readonly #current = () => this.library.workspaces.find(({ isCurrent }) => isCurrent)?.workspaceId
  readonly answers: Answers = {
    ...this.library.answers,
    'agent.getServices': () => ({ success: true, data: [service] }),
    'setting.changeSetting': () => ({}),
    'conversation.migrateLegacyChatList': () => ({ migrated: false, globalCount: 0, fileCount: 0 }),
    'conversation.getGlobalConversations': () => this.#read(`${this.#current()}`),
    'conversation.saveGlobalConversations': (list) => this.#write(`${this.#current()}`, list),
    'conversation.getFileConversations': (path, workspaceId) => this.#read(`${workspaceId}${path}`),
    'conversation.saveFileConversations': (path, workspaceId, list) =>
      this.#write(`${workspaceId}${path}`, list),
    'agent.cancelChat': (chat) => {
      this.cancelled.push(chat)
      return { success: true, data: { interrupted: true } }
    },
    'agent.streamChat': (request) => this.#answer(request),
  }
  readonly bridge = fakeHost(this.answers)
  readonly session = new WorkspaceSession()
  readonly libraryStores = createLibraryStores(this.bridge.host, this.session)
  readonly settingStore = new SettingStore(this.bridge.host, this.bridge.hostChannel)
  readonly stores = {
    ...this.libraryStores,
    ...createChatStores(this.bridge.host, this.session, this.libraryStores.dataStore),
  }

  async panel(scene: StoredChatScene = 'global_chat') {
    const choice = new ServiceChoice(this.bridge.host, this.settingStore)
    await choice.load()
    const panel = new ConversationSession(this.bridge.host, this.stores, choice, scene)
    endings.push(panel.connect())
    return panel
  }

  stored = (place = 'first') =>
    (this.disk.get(place) ?? []).map(({ chatMessages }) => contentsOf(chatMessages))

  /** The next question that arrives at the service. */
  async asked(): Promise<Asked> {
    return vi.waitFor(() => {
      const next = this.questions.shift()
      if (!next) throw new Error('Nothing was asked')
      return next
    })
  }

  #read(place: string) {
    if (this.broken.has(place)) throw new Error(`${place} cannot be read`)
    return this.disk.get(place) ?? []
  }

  #write(place: string, list: StoredConversation[]) {
    if (this.broken.has(place)) throw new Error('The disk is full')
    this.disk.set(place, list)
  }

  #answer(request: StreamChatRequest) {
    const { signalId: chatId = '', scene = 'global_chat' } = request
    const messageId = crypto.randomUUID()
    let text = ''
    return new Promise<IpcResult<StreamChatResult>>((resolve) => {
      this.questions.push({
        request,
        say: (message, fullMessage) => {
          text += message
          const data = { chatId, scene, messageId, message, fullMessage: fullMessage ?? text }
          this.bridge.push('renderer-message', { type: 'chat:progress', data })
        },
        end: (result) =>
          resolve({
            success: true,
            data: { success: true, text, message: text, ...result } as StreamChatResult,
          }),
        fail: (message) => resolve({ success: false, error: { message } }),
      })
    })
  }
}

const contentsOf = (messages: readonly unknown[]) =>
  messages.map((one) => (one as { content: string }).content)

const endings: (() => void)[] = []
let window: Window

beforeEach(async () => {
  toast.mockClear()
  window = new Window()
  window.library.addFiles('first', { fileId: 'whale', name: 'Whales' }, { fileId: 'tax', name: 'Tax' })
  await window.session.enter()
})

afterEach(() => {
  for (const end of endings.splice(0)) end()
})

test('an answer shows as it comes, is stored and listed', async () => {
  const panel = await window.panel()
  panel.setInputMessage('Explain the cache design')
  const sending = panel.sendMessage()
  const question = await window.asked()
  expect([panel.inputMessage, panel.runState]).toEqual(['', { sending: true, streaming: false }])
  await vi.waitFor(() => expect(window.stored()).toEqual([['Explain the cache design']]))

  question.say('It ')
  question.say('caches.')
  await vi.waitFor(() =>
    expect(contentsOf(panel.messages)).toEqual(['Explain the cache design', 'It caches.']),
  )
  expect(panel.runState).toEqual({ sending: true, streaming: true })
  question.end({ text: 'It caches' }) // shorter than what has come
  await sending

  expect(panel.runState).toEqual({ sending: false, streaming: false })
  await vi.waitFor(() => expect(window.stored()).toEqual([['Explain the cache design', 'It caches.']]))
  expect(window.stores.conversationStore.listConversations('global_chat')).toMatchObject([
    { chatId: panel.chatId, name: 'the cache design', memory: { lastAnswer: 'It caches.' } },
  ])
  expect(question.request).toMatchObject({
    ...{ serviceId: 'own', modelId: 'model', mode: 'service', signalId: panel.chatId, temperature: 0.7 },
    messages: [{ role: 'user', content: 'Explain the cache design' }],
  })
  expect(question.request.contextPayload).toBeUndefined()
})
