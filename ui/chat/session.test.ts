// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type AskedQuestion, FakeChats } from '../dev/fake-chats'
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

/** The window with a host in memory. */
class Window {
  readonly library = new FakeLibrary('first', 'second')
  readonly questions: AskedQuestion[] = []
  readonly chats = new FakeChats(this.library, (question) => this.questions.push(question))
  readonly answers: Answers = {
    ...this.library.answers,
    ...this.chats.answers((stream, message) => this.bridge.push(stream, message)),
    'setting.changeSetting': () => ({}),
  }
  readonly bridge: ReturnType<typeof fakeHost> = fakeHost(this.answers)
  readonly session = new WorkspaceSession()
  readonly libraryStores = createLibraryStores(this.bridge.host, this.session)
  readonly settingStore = new SettingStore(this.bridge.host, this.bridge.hostChannel)
  readonly stores = {
    ...this.libraryStores,
    ...createChatStores(this.bridge.host, this.session, this.libraryStores.dataStore),
  }

  async panel(scene: StoredChatScene = 'global_chat', fileId?: string) {
    const choice = new ServiceChoice(this.bridge.host, this.settingStore)
    await choice.load()
    const panel = new ConversationSession(this.bridge.host, this.stores, choice, scene)
    endings.push(panel.connect())
    await panel.openDocument(this.file(fileId))
    return panel
  }

  file = (fileId?: string) => this.stores.dataStore.getFileData(fileId)

  /** What the messages say that lie on the disk, chat by chat. */
  stored = (place = 'first') =>
    (this.chats.disk.get(place) ?? []).map(({ chatMessages }) => contentsOf(chatMessages))

  /** The next question that arrives at the service. */
  asked = () =>
    vi.waitFor(() => {
      const next = this.questions.shift()
      if (!next) throw new Error('Nothing was asked')
      return next
    })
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
