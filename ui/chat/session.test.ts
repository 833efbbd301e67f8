// @vitest-environment jsdom
import { autorun } from 'mobx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CodedError, reasonOf } from '../../base/errors/coded-error'
import type { AgentService } from '../../bridge/ai'
import { describeError } from '../common/errors/describe-error'
import { SettingStore } from '../common/setting-store'
import { type AskedQuestion, FakeChats, fakeService } from '../dev/fake-chats'
import { type Answers, fakeHost } from '../dev/fake-host'
import { FakeLibrary } from '../dev/fake-library'
import { WorkspaceSession } from '../library/session'
import { createLibraryStores, toTrashEntry } from '../library/stores'
import { PluginStore } from '../plugins/plugin-store'
import { PushRouter } from '../plugins/push-router'
import { ServiceChoice } from './service-choice'
import { ConversationSession } from './session'
import { createChatStores } from './stores'
import type { ChatMessage, Conversation, StoredChatScene } from './types'
import { parseUnsentQuestions, stringifyUnsentQuestions } from './unsent-questions'

/**
 * Vitest moves vi.mock above the imports, so the mock that its factory hands out has to be created
 * up there as well.
 */
const toast = vi.hoisted(() => vi.fn())
vi.mock('../kit', () => ({ toast }))

/** The window with a host in memory. */
class Window {
  readonly library = new FakeLibrary('first', 'second')
  readonly questions: AskedQuestion[] = []
  readonly chats = new FakeChats(this.library, (question) => this.questions.push(question))
  /**
   * Fields are set from top to bottom, so bridge does not exist yet here; the callback reads it
   * only when an answer is pushed. Tests replace single entries later on, which works because the
   * host looks them up when a request arrives.
   */
  readonly answers: Answers = {
    ...this.library.answers,
    ...this.chats.answers((stream, message) => this.bridge.push(stream, message)),
    'setting.changeSetting': () => ({}),
    'plugin.getAgentInfo': () => [],
  }
  readonly bridge: ReturnType<typeof fakeHost> = fakeHost(this.answers)
  readonly session = new WorkspaceSession()
  readonly libraryStores = createLibraryStores(this.bridge.host, this.session)
  readonly settingStore = new SettingStore(this.bridge.host, this.bridge.hostChannel)
  readonly pluginStore = new PluginStore(this.bridge.host, this.bridge.hostChannel, this.settingStore)
  readonly pushRouter = new PushRouter(this.bridge.host, this.pluginStore, () => false)
  readonly stores = {
    ...this.libraryStores,
    ...createChatStores(
      this.bridge.host,
      this.session,
      this.libraryStores.dataStore,
      this.settingStore,
      this.pluginStore,
    ),
  }

  /**
   * Opens a panel as the interface would. The mode is set before the services are loaded, because
   * load picks among those that are usable in the current mode. The function that disconnects the
   * panel is kept in disposers, so a test need not end it itself.
   */
  async panel(scene: StoredChatScene = 'global_chat', fileId?: string) {
    const choice = new ServiceChoice(this.bridge.host, this.settingStore)
    choice.setMode('service')
    await choice.load()
    const panel = new ConversationSession(this.bridge.host, this.stores, choice, scene)
    disposers.push(panel.connect())
    await panel.openDocument(this.file(fileId))
    return panel
  }

  file = (fileId?: string) => this.stores.dataStore.getFileData(fileId)

  /** The texts of the stored messages, chat by chat. */
  stored = (place = 'first') =>
    (this.chats.disk.get(place) ?? []).map(({ chatMessages }) => contentsOf(chatMessages))

  /** Waits for the next question that arrives at the service. */
  asked = () =>
    vi.waitFor(() => {
      // The question is taken out of the list, so whatever remains in questions has not been
      // looked at by the test. An empty list after asked therefore proves that no second question
      // was sent. Throwing makes waitFor try again.
      const next = this.questions.shift()
      if (!next) throw new Error('Nothing was asked')
      return next
    })
}

/**
 * Takes messages from the panel, from a request or from the disk, which have different types but
 * all carry a content.
 */
const contentsOf = (messages: readonly unknown[]) =>
  messages.map((one) => (one as { content: string }).content)

const disposers: (() => void)[] = []
let window: Window

// The files are added before the session enters the workspace, since that is when the library is
// read. A test that adds files later has to reload the session.
beforeEach(async () => {
  toast.mockClear()
  window = new Window()
  window.library.addFiles('first', { fileId: 'whale', name: 'Whales' }, { fileId: 'tax', name: 'Tax' })
  await window.session.enter()
})

afterEach(() => {
  // splice empties the shared list while handing out its entries, so the next test does not end
  // the same panels again.
  for (const dispose of disposers.splice(0)) dispose()
})

test('an answer shows as it comes, is stored and listed', async () => {
  const panel = await window.panel()
  panel.setInputMessage('Explain the cache design')
  // The promise is kept and not awaited here, because it settles only when the answer has ended,
  // which the test brings about further down.
  const sending = panel.sendMessage()
  const question = await window.asked()
  expect([panel.inputMessage, panel.runState]).toEqual(['', { sending: true, streaming: false }])
  // The question is on the disk before the first word of the answer, so it survives if no answer
  // ever comes.
  await vi.waitFor(() => expect(window.stored()).toEqual([['Explain the cache design']]))

  question.say('It ')
  question.say('caches.')
  await vi.waitFor(() =>
    expect(contentsOf(panel.messages)).toEqual(['Explain the cache design', 'It caches.']),
  )
  expect(panel.runState).toEqual({ sending: true, streaming: true })
  question.end({ text: 'It caches' }) // shorter than the text that has arrived
  await sending

  expect(panel.runState).toEqual({ sending: false, streaming: false })
  // The final text "It caches" lacks the full stop that has already arrived, so the longer
  // streamed text is the one that stays.
  await vi.waitFor(() => expect(window.stored()).toEqual([['Explain the cache design', 'It caches.']]))
  // The name of the chat is taken from its first question without the leading verb: "Explain the
  // cache design" becomes "the cache design".
  expect(window.stores.conversationStore.listConversations('global_chat')).toMatchObject([
    { chatId: panel.chatId, name: 'the cache design', memory: { lastAnswer: 'It caches.' } },
  ])
  expect(question.request).toMatchObject({
    serviceId: 'own',
    modelId: 'model',
    mode: 'service',
    signalId: panel.chatId,
    temperature: 0.7,
    messages: [{ role: 'user', content: 'Explain the cache design' }],
  })
  expect(question.request.contextPayload).toBeUndefined()
  expect(window.bridge.requests).toContainEqual([
    'app.actionTrack',
    'Chat',
    { provider: 'own', modelName: 'model' },
  ])
})

test('Enter pressed twice before the chats have loaded sends one question, in the latest chat', async () => {
  // Chats of a document are stored under the id of the workspace followed directly by the path of
  // the file; those of the workspace itself under the id alone.
  const place = `first${window.file('whale')?.path}`
  const old = { role: 'user', content: 'Before', messageId: 'old' }
  window.chats.disk.set(place, [{ chatId: 'old', name: 'Old', chatMessages: [old], updateTime: 1 }])
  const panel = await window.panel('file_chat')
  // Not awaited, so both calls of sendMessage happen while the chats of the document are still
  // being read. The first waits for them and then continues the stored chat. The second finds a
  // question under way and leaves "Next" in the input.
  panel.openDocument(window.file('whale'))
  panel.setInputMessage('Now')
  panel.sendMessage()
  panel.setInputMessage('Next')
  panel.sendMessage()
  await window.asked()
  expect(contentsOf(panel.messages)).toEqual(['Before', 'Now'])
  expect(panel.inputMessage).toBe('Next')
  expect(window.questions).toEqual([])
})

test('a question that was not sent yet does not go to the chat that the user opens meanwhile', async () => {
  const panel = await window.panel()
  for (const text of ['One', 'Two']) {
    await panel.newChat()
    const sending = panel.sendMessage(text)
    ;(await window.asked()).end({ text: 'Yes' })
    await sending
  }
  // The panel shows the chat of "Two" at this point, so the other one is the chat of "One".
  const other = window.stores.conversationStore.conversations.find(({ chatId }) => chatId !== panel.chatId)
  panel.setInputMessage('Three')
  const sending = panel.sendMessage()
  // Runs in the same turn as sendMessage, before the question has been added to a chat. The
  // question then belongs to neither chat, so it has to be in the input again and must not reach
  // the service.
  if (other) panel.loadConversation(other)
  await sending
  expect(contentsOf(panel.messages)).toEqual(['One', 'Yes'])
  expect([panel.inputMessage, window.questions]).toEqual(['Three', []])
})

// What is sent with a question

test('the model gets the text of a document, and what the user marked, whatever their length', async () => {
  // Each whale takes two UTF-16 units, so one document has more than 40,000 and the two together
  // more than 80,000. That is far above the limit checked below, so both must be cut, and each has
  // to keep its beginning and its end.
  window.answers['plugin.getDocumentContext'] = ({ fileId, name = '' }) => ({
    success: true,
    data: {
      fileId,
      fileName: name,
      text: `${name} ${'🐋'.repeat(20_000)} end`,
      fullLength: 0,
      truncated: false,
    },
  })
  const panel = await window.panel('file_chat', 'whale')
  panel.addFileToContext({ ...window.file('tax'), fileId: 'tax' })
  panel.addSnippet({ id: 'mark', text: 'the marked passage' })
  panel.sendMessage('摘要', { fileScopeOverride: 'full_document' })
  const { request } = await window.asked()
  const { fileIndex, fileContexts = [], textContexts } = request.contextPayload ?? {}
  expect(fileIndex?.map(({ fileId }) => fileId)).toEqual(['whale', 'tax'])
  expect(textContexts).toEqual(['the marked passage'])
  expect(fileContexts.map(({ content }) => [content.split(' ')[0], content.slice(-3)])).toEqual([
    ['Whales', 'end'],
    ['Tax', 'end'],
  ])
  // The upper bound holds for both documents together and not for each. The lower bound makes sure
  // that the room is really used and not given away by cutting too much.
  const length = fileContexts.reduce((sum, { content }) => sum + content.length, 0)
  expect(length).toBeGreaterThan(27_000)
  expect(length).toBeLessThan(30_000)
  expect(JSON.stringify(request)).not.toMatch(/\\ud[89a-f]/i) // half an emoji
})

// The columns are the text that the host returns, the full length that it reports and the expected
// notes. The long paper arrives as 30,000 of 83,000 characters and is cut a little further;
// closeTo with -3 accepts a difference below 500 from 29,600. The short one has 9 of 9 characters,
// so nothing is noted.
test.each([
  ['a scan', '', 0, [{ kind: 'unreadable', fileName: 'Whales' }]],
  [
    'a long paper',
    'a'.repeat(30_000),
    83_000,
    [{ kind: 'shortened', sentChars: expect.closeTo(29_600, -3), totalChars: 83_000 }],
  ],
  ['a short paper', 'All of it', 9, undefined],
])('a question about %s records what the model did not get', async (_, text, fullLength, omissions) => {
  window.answers['plugin.getDocumentContext'] = ({ fileId }) =>
    text
      ? {
          success: true,
          data: { fileId, fileName: '', text, fullLength, truncated: text.length < fullLength },
        }
      : { success: false, error: { message: 'No text' } }
  const panel = await window.panel('file_chat', 'whale')
  const sending = panel.sendMessage('摘要', { fileScopeOverride: 'full_document' })
  ;(await window.asked()).end({ text: 'It is about whales.' })
  await sending
  // Storing goes on after sendMessage has ended, so the disk is asked until the answer is there.
  // The notes belong to the question and not to the answer.
  await vi.waitFor(() => {
    const [question, answer] =
      window.chats.disk.get(`first${window.file('whale')?.path}`)?.[0]?.chatMessages ?? []
    expect(answer).toBeDefined()
    expect((question as ChatMessage).omissions).toEqual(omissions?.map((one) => expect.objectContaining(one)))
  })
})

test('a chat that has outgrown the model goes on without its oldest messages, and says so', async () => {
  const panel = await window.panel()
  for (const question of ['One', 'Two', 'Three']) {
    const sending = panel.sendMessage(question)
    ;(await window.asked()).end({ text: `${question}!` })
    await sending
  }
  const sending = panel.sendMessage('Four')
  ;(await window.asked()).fail(new CodedError('requestTooLong', {}))
  const second = await window.asked()
  expect(second.request.messages.map(({ content }) => content)).toEqual(['Three', 'Three!', 'Four'])
  second.end({ text: 'Four!' })
  await sending
  // Seven messages exist when "Four" is asked: three questions with their answers, and "Four"
  // itself. Four of them are left out, so index 4, the question "Three", is the first that is
  // sent.
  const firstSentId = panel.messages[4]?.messageId
  expect(panel.messages.at(-2)?.omissions).toEqual([
    { kind: 'earlierMessages', count: 4, model: 'own/model', firstSentId },
  ])
  // The start that worked is remembered in the chat. Without that, each further question would
  // first be refused again.
  const fifth = panel.sendMessage('Five')
  const next = await window.asked()
  expect(next.request.messages[0]?.content, 'what was refused is not sent again').toBe('Three')
  next.end({ text: 'Five!' })
  await fifth
  // Removing "One" moves every later message up by one. A start remembered as a position would now
  // point to the answer "Three!", while one remembered by id still finds the question.
  await panel.deleteMessage(panel.messages[0]?.messageId ?? '')
  panel.sendMessage('Six')
  const last = await window.asked()
  expect(last.request.messages[0]?.role, 'also after a message was deleted').toBe('user')
})

test('a question whose picture is refused is sent without it, and says so', async () => {
  window.library.addFiles('first', { fileId: 'photo', name: 'Photo.png', classify: 'image' })
  // The picture was added after the session had read the library, so it has to be read again
  // before the file can be found.
  await window.session.reload()
  const panel = await window.panel()
  panel.addFileToContext({ ...window.file('photo'), fileId: 'photo' })
  const sending = panel.sendMessage('What is this?')
  const first = await window.asked()
  expect(first.request.messages[0]?.content).toMatchObject([{ type: 'text' }, { type: 'image_url' }])
  // The request held a picture when it was refused, so the question goes out once more by itself,
  // now as plain text and no longer as a list of parts.
  first.fail(new CodedError('serviceRefused', { status: 400 }))
  const second = await window.asked()
  expect(second.request.messages).toMatchObject([{ role: 'user', content: 'What is this?' }])
  second.end({ text: 'I see no picture.' })
  await sending
  expect(panel.messages[0]?.omissions).toEqual([
    { kind: 'refusedImage', fileId: 'photo', fileName: 'Photo.png', model: 'own/model' },
  ])
})

// The columns are the question, the service for the search, the expected kinds of notes and the
// number of searches. In the first row the search is tried and fails. A mind map needs the whole
// text, so no search is tried or missed. In the third row "gone" is not in the list of services,
// so the missing search is noted without a request.
test.each([
  ['What sings?', '', ['search', 'shortened'], 1],
  ['Draw a mind map', '', ['shortened'], 0],
  ['What sings?', 'gone', ['search', 'shortened'], 0],
])(
  '"%s" with the search service "%s" is answered from the text when no passages come, with a line that says why',
  async (question, serviceId, kinds, searches) => {
    const model = { supportsTools: false, supportsImageGeneration: false }
    const embedder = {
      ...fakeService,
      id: 'e',
      available: false,
      sdkBaseURL: 'http://e/v1',
      models: [{ ...model, id: 'e', name: 'e', type: 'embedding', category: 'embedding' }],
    } as AgentService
    window.answers['agent.getServices'] = () => ({ success: true, data: [fakeService, embedder] })
    window.answers['plugin.retrieveContexts'] = () => ({ success: false, error: { message: 'down' } })
    // The host returns 6 of 83,000 characters, which is why "shortened" is expected in every row,
    // with or without a search.
    window.answers['plugin.getDocumentContext'] = ({ fileId }) => ({
      success: true,
      data: { fileId, fileName: '', text: 'Whales', fullLength: 83_000, truncated: true },
    })
    window.settingStore.updateSetting('qaRetrieval', {
      enabled: true,
      embedding: { serviceId },
      rerank: { enabled: false, topN: 6 },
    })
    const panel = await window.panel('file_chat', 'whale')
    // Without an override only attached files go with a question, so the open document has to be
    // attached as well.
    panel.addFileToContext({ ...window.file('whale'), fileId: 'whale' })
    const sending = panel.sendMessage(question)
    ;(await window.asked()).end({ text: 'Whales.' })
    await sending
    expect(panel.messages[0]?.omissions?.map(({ kind }) => kind).sort()).toEqual(kinds)
    expect(window.bridge.requests.filter(([name]) => name === 'plugin.retrieveContexts')).toHaveLength(
      searches,
    )
    // A new chat puts the next question at index 0 again, so the notes read below are not those of
    // the first question.
    await panel.newChat()
    panel.sendMessage(question, { fileScopeOverride: 'full_document' })
    await window.asked()
    expect(panel.messages[0]?.omissions, 'the whole text is not searched').toMatchObject([
      { kind: 'shortened' },
    ])
  },
)

test('a question without documents refers to those of the question before it', async () => {
  const read = vi.fn(() => ({ success: false, error: { message: 'No text' } }) as const)
  window.answers['plugin.getDocumentContext'] = read
  const panel = await window.panel('file_chat', 'whale')
  const first = panel.sendMessage('Explain the cache design', { fileScopeOverride: 'full_document' })
  ;(await window.asked()).end({ text: 'It caches.' })
  await first
  // Neither an attachment nor the scope names a document here. The whale in the request can only
  // come from the question before.
  panel.sendMessage('为什么？')
  const { request } = await window.asked()
  // The text of the document could not be read, but the document is still listed, so the model
  // learns which one is meant.
  expect(request.contextPayload?.fileIndex).toEqual([{ fileId: 'whale', fileName: 'Whales' }])
  expect(request.messages.map(({ content }) => content)).toEqual([
    ...['Explain the cache design', 'It caches.', '为什么？'],
  ])
})

test('a question is asked again with its own attachments, while those of the next one stay', async () => {
  window.answers['plugin.getDocumentContext'] = () => ({ success: false, error: { message: 'No text' } })
  const panel = await window.panel('file_chat', 'whale')
  panel.addSnippet({ id: 'mark', text: 'the marked passage' })
  const sending = panel.sendMessage('Why?', { fileScopeOverride: 'full_document' })
  ;(await window.asked()).fail('overloaded')
  await sending
  // From here on the panel holds a draft of its own with another file and scope. Asking again must
  // neither send these nor clear them.
  panel.setInputMessage('Next')
  panel.addFileToContext({ ...window.file('tax'), fileId: 'tax' })
  panel.setFileScopeKind('full_document')

  // In the first round the failed question has no answer text, so it is asked again in its place
  // and one message is shown. That round leaves "Because" behind, so in the second round the
  // question is added again below it and three are shown. The model gets a single "Why?" in both
  // rounds, without the failed attempt.
  for (const shown of [['Why?'], ['Why?', 'Because', 'Why?']]) {
    const question = panel.lastQuestion as ChatMessage
    const again = panel.askAgain(question)
    const { request, say, fail } = await window.asked()
    expect(contentsOf(panel.messages)).toEqual(shown)
    expect(contentsOf(request.messages)).toEqual(['Why?'])
    expect(request.contextPayload).toMatchObject({
      fileIndex: [{ fileId: 'whale' }],
      textContexts: ['the marked passage'],
    })
    // The scope is recorded with the question, so a repeated question still covers the whole text,
    // although the override was given only to the first call.
    expect(panel.lastQuestion).toMatchObject({ isAboutWholeText: true })
    say('Because')
    fail('overloaded')
    await again
  }
  expect([panel.inputMessage, panel.fileScopeKind]).toEqual(['Next', 'full_document'])
  expect(panel.contexts.map(({ fileId }) => fileId)).toEqual(['tax'])
})

test('each document keeps its unsent question with the attachments, which a ready-made one leaves there', async () => {
  window.answers['plugin.getDocumentContext'] = () => ({ success: false, error: { message: 'No text' } })
  const panel = await window.panel('file_chat', 'whale')
  panel.setInputMessage('Compare them')
  panel.addFileToContext({ ...window.file('tax'), fileId: 'tax' })
  // A text that is passed in leaves the input alone, but it does take the attachments along. The
  // request names only the tax file, because the open document is not part of the default scope.
  const sending = panel.sendMessage('摘要')
  const { request, end } = await window.asked()
  expect(request.contextPayload?.fileIndex).toEqual([{ fileId: 'tax', fileName: 'Tax' }])
  end({ text: 'Taxes.' })
  await sending
  const shown = () => [panel.inputMessage, panel.contexts.map(({ fileId }) => fileId)]
  expect(shown()).toEqual(['Compare them', ['tax']])

  // The place is kept before the panel moves on, as an action does that started beside the whale
  // and finishes later.
  const { messages: answered, place } = panel
  await panel.openDocument(window.file('tax'))
  // With the earlier place given, the file joins the draft of the whale and not that of the tax
  // document, which the panel shows now.
  panel.addFileToContext({ ...window.file('whale'), fileId: 'whale' }, place) // which took a while
  expect(shown()).toEqual(['', []])
  await panel.openDocument(window.file('whale'))
  expect([panel.messages, shown()]).toEqual([answered, ['Compare them', ['tax', 'whale']]])
  // Without a text the draft itself is sent, and this time the input and both attachments are
  // cleared.
  panel.sendMessage()
  expect((await window.asked()).request.contextPayload?.fileIndex).toHaveLength(2)
  expect(shown()).toEqual(['', []])
})

test('a recommended question replaces another one, but nothing that the user has written', async () => {
  const panel = await window.panel('file_chat', 'whale')
  panel.recommend('First?')
  await panel.openDocument(window.file('tax'))
  panel.recommend('Other?')
  await panel.openDocument(window.file('whale'))
  // Goes through the stored form and back. That form has to keep that "First?" was recommended;
  // otherwise it would pass for the user's own text and "Second?" would be added below it.
  panel.unsentQuestions = parseUnsentQuestions(stringifyUnsentQuestions(panel.unsentQuestions))
  panel.recommend('Second?')
  expect(panel.inputMessage).toBe('Second?')
  panel.setInputMessage('')
  panel.editInput({ text: 'I read that', end: 11, inputType: 'insertText', data: 'I read that' })
  panel.recommend('First?')
  panel.recommend('Second?')
  expect(panel.inputMessage).toBe('I read that\nSecond?')
  // Pasted text belongs to the user too, and still does after one of its characters has been
  // deleted, so "Third?" goes below it.
  panel.editInput({ text: 'A long paste', end: 12, inputType: 'insertFromPaste' })
  panel.editInput({ text: 'A long past', end: 11, inputType: 'deleteContentBackward' })
  panel.recommend('Third?')
  expect(panel.inputMessage).toBe('A long past\nThird?')
})

test('a key renders only the text of the question, and not its attachments or buttons', async () => {
  const panel = await window.panel('file_chat', 'whale')
  const type = (text: string) => panel.editInput({ text, end: text.length, inputType: 'insertText' })
  // The first letter turns an empty input into one that can be sent, which rightly renders the
  // button. It is typed before the counting starts.
  type('W')
  const render = vi.fn(() => void [panel.contexts, panel.fileScopeKind, panel.canSend])
  // autorun runs at once and then again when something that it has read changes. One call in total
  // therefore means that the second letter touched neither the attachments, nor the scope, nor
  // canSend.
  disposers.push(autorun(render))
  type('Wh')
  expect(render).toHaveBeenCalledTimes(1)
})

test('a question that an earlier version has stored is shown beside the first document, and only there', async () => {
  const panel = await window.panel('file_chat', 'whale')
  // The stored value is the bare text of a question and names no document. It is given to the
  // document that the panel shows.
  panel.unsentQuestions = parseUnsentQuestions('Why?')
  expect(panel.inputMessage).toBe('Why?')
  panel.setFileScopeKind('full_document')
  await panel.openDocument(window.file('tax'))
  expect([panel.inputMessage, panel.fileScopeKind]).toEqual(['', 'attached_only'])
  // By now the question has an owner, which the stored form has to keep, or it would turn up
  // beside the tax document.
  panel.unsentQuestions = parseUnsentQuestions(stringifyUnsentQuestions(panel.unsentQuestions))
  await panel.openDocument(window.file('whale'))
  expect([panel.inputMessage, panel.fileScopeKind]).toEqual(['Why?', 'full_document'])
})

// Stop

test('a question that is stopped while documents are read is never sent', async () => {
  // Replaced as soon as the host is asked for the text, so the test decides when the reading ends
  // and can stop the question before that.
  let finishReading = () => {}
  window.answers['plugin.getDocumentContext'] = () =>
    new Promise((resolve) => {
      finishReading = () => resolve({ success: false, error: { message: 'No text' } })
    })
  const panel = await window.panel('file_chat', 'whale')
  panel.setFileScopeKind('full_document')
  panel.editInput({ text: 'Compare it with /data/a.pdf', end: 27, inputType: 'insertText' })
  const sending = panel.sendMessage()
  const requests = () => window.bridge.requests.map(([name]) => name)
  await vi.waitFor(() => expect(requests()).toContain('plugin.getDocumentContext'))
  await panel.stopStreaming()
  // The panel is free at once, although the host has not answered and sendMessage is still
  // waiting.
  expect(panel.isSending).toBe(false)
  // The text arrives after the stop. sendMessage has to notice this when it continues, and end
  // without asking the service or showing a notice.
  finishReading()
  await sending
  expect(requests()).not.toContain('agent.streamChat')
  expect(toast).not.toHaveBeenCalled()

  window.answers['plugin.getDocumentContext'] = () => ({ success: false, error: { message: 'No text' } })
  // The stopped question stays in the chat and can be asked again. It still knows that its text,
  // with the path in it, was typed by the user, and the request passes this on.
  panel.askAgain(panel.lastQuestion as ChatMessage)
  const parts = [{ text: 'Compare it with /data/a.pdf', origin: 'typed' }]
  expect((await window.asked()).request.parts).toEqual(parts)
})

test('a stopped answer keeps its text, and late text does not reach the next answer', async () => {
  const panel = await window.panel()
  const first = panel.sendMessage('One')
  const stopped = await window.asked()
  stopped.say('Once upon')
  // Stopping asks the host to cancel but does not wait for the stream to end, so the first
  // sendMessage is still open when the second question is sent.
  await panel.stopStreaming()
  expect(window.chats.cancelled).toEqual([{ signalId: panel.chatId, mode: 'service' }])

  const second = panel.sendMessage('Two')
  const next = await window.asked()
  // Both questions belong to the same chat, so the id of the chat can't tell their streams apart.
  // The late words still complete the first answer, while the second is not yet streaming.
  stopped.say(' a time') // late
  stopped.end({ aborted: true, text: 'Once upon a time' })
  await first
  expect(panel.runState).toEqual({ sending: true, streaming: false })
  next.end({ text: 'Second answer' })
  await second
  const messages = ['One', 'Once upon a time', 'Two', 'Second answer']
  expect(contentsOf(panel.messages)).toEqual(messages)
  await vi.waitFor(() => expect(window.stored()).toEqual([messages]))
  expect(toast).not.toHaveBeenCalled()
})

test('an answer that is stopped before its first words arrive does not count as incomplete', async () => {
  const panel = await window.panel()
  const sending = panel.sendMessage('One')
  const question = await window.asked()
  await panel.stopStreaming()
  // The words arrive only with the end, after the stop. They are kept, and since the user asked
  // for the stop, the answer is not marked as cut off.
  question.end({ aborted: true, text: 'Once' })
  await sending
  expect(contentsOf(panel.messages)).toEqual(['One', 'Once'])
  expect(panel.answerFailure).toBeUndefined()
})

test('a notice tells when an answer was aborted, but not by the user', async () => {
  const panel = await window.panel()
  const sending = panel.sendMessage('One')
  const question = await window.asked()
  // Nobody called stopStreaming, so the user has to be told why the answer is short.
  question.end({ aborted: true, text: 'Once' })
  await sending
  expect(toast).toHaveBeenCalledExactlyOnceWith({ title: 'Sending stopped' })
  expect(contentsOf(panel.messages)).toEqual(['One', 'Once'])
})

test('a failure is shown, never stored as an answer, and the text before it is kept', async () => {
  const panel = await window.panel()
  const sending = panel.sendMessage('One')
  const question = await window.asked()
  question.say('One two')
  // The stream carries the error as a last paragraph of the text before the failure itself
  // arrives. That paragraph is removed from the answer, so that only "One two" remains.
  question.say('\n\nError: overloaded')
  const refusal = new CodedError('serviceRefused', { status: 429 }, { detail: 'slow down' })
  question.fail(refusal)
  await sending
  expect(contentsOf(panel.messages)).toEqual(['One', 'One two'])
  expect(panel.isSending).toBe(false)
  expect(toast).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ description: refusal }))
  // It is still shown when the notice has gone.
  expect(describeError(panel.answerFailure)).toBe('The service refused the request (429): slow down')

  // The reason stays with the latest answer until another question is asked.
  panel.sendMessage('Two')
  await window.asked()
  expect(panel.answerFailure).toBeUndefined()
})

// Agents

test.each([
  [{ text: 'One', earlyEnd: { code: 'answerTooLong', values: {} } } as const, 'answerTooLong'],
  [{ text: '' }, 'chatFailed'],
  [{ text: '<think>Hm.</think>' }, 'chatFailed'],
])('an answer that ends with %j is incomplete and says why', async (result, code) => {
  const panel = await window.panel()
  const sending = panel.sendMessage('Count')
  const question = await window.asked()
  question.say(result.text)
  question.end(result)
  await sending
  expect(reasonOf(panel.answerFailure)?.code).toBe(code)
  // Messages of the assistant without content are filtered out, so the last two rows expect an
  // empty list, whether or not such a message is kept.
  expect(panel.messages.filter(({ role, content }) => role === 'assistant' && content)).toMatchObject(
    result.text === 'One' ? [{ content: 'One', isUnfinished: true }] : [],
  )
  expect(toast, 'the question was sent').not.toHaveBeenCalled()
})

test('what a model thinks in its answer is shown as its thinking, and not sent again', async () => {
  const stored = { role: 'assistant', content: '<think>Old.</think>\n\nYes.', messageId: 'b' }
  const question = { role: 'user', content: 'Is it?', messageId: 'a' }
  window.chats.disk.set('first', [
    { chatId: 'old', name: 'Old', chatMessages: [question, stored], updateTime: 1 },
  ])
  await window.session.reload()
  const panel = await window.panel()
  panel.loadConversation(window.stores.conversationStore.getConversation('old') as Conversation)
  const sending = panel.sendMessage('Why?')
  const asked = await window.asked()
  // The stored answer still has its thinking in front. It is taken out for the request together
  // with the empty line after it, so the model gets "Yes.".
  expect(asked.request.messages.map(({ content }) => content)).toEqual(['Is it?', 'Yes.', 'Why?'])
  // The opening tag is split between two pieces, so it can be recognised only in the joined text.
  // None of it may show up in the answer meanwhile.
  for (const piece of ['<thi', 'nk>Because', ' it is']) asked.say(piece)
  await vi.waitFor(() => expect(panel.messages[3]).toMatchObject({ content: '', reasoning: 'Because it is' }))
  asked.say('.</think>It is.')
  asked.end({ text: '<think>Because it is.</think>It is.' })
  await sending
  expect(panel.messages[3]).toMatchObject({ content: 'It is.', reasoning: 'Because it is.' })
})

test('a question is answered once the service runs, which was not there when the panel opened', async () => {
  const stopped = { ...fakeService, id: 'ollama', available: false, supportsProvider: false, models: [] }
  const services = [{ ...stopped }]
  window.answers['agent.getServices'] = () => ({ success: true, data: services as AgentService[] })
  window.settingStore.updateSetting('agentChatCached', { serviceId: 'ollama', modelId: 'model' })
  const panel = await window.panel()
  panel.recommend('Why?')
  // The question can be sent although the chosen service does not run, because sending is what
  // finds out whether it runs by now.
  expect(panel.canSend).toBe(true)
  await panel.sendMessage()
  expect(toast).toHaveBeenCalledWith(
    expect.objectContaining({ description: expect.stringContaining('Ollama') }),
  )
  expect(panel.inputMessage).toBe('Why?')
  // The refused question went back into the input and still counts as recommended, so another
  // recommendation replaces it.
  panel.recommend('How?')
  expect(panel.inputMessage).toBe('How?')
  // No event announces the change. The next question gets through only because sending loads the
  // services again.
  services[0] = { ...fakeService, id: 'ollama' } as never
  panel.sendMessage()
  expect((await window.asked()).request.serviceId).toBe('ollama')
})

test('the reasoning and steps of an agent are shown while it works, and stored with its answer', async () => {
  const panel = await window.panel()
  const sending = panel.sendMessage('One')
  const agent = await window.asked()
  const shown = () => panel.activeTaskSteps.map(({ displayName }) => displayName)
  agent.think('Hard')
  agent.think(' work')
  // The second step has a blank name and is left out, since there would be nothing to show for it.
  agent.work({ id: 'a', name: 'doc.read', status: 'running' }, { name: ' ', status: 'running' })
  await vi.waitFor(() => expect(shown()).toEqual(['In progress: Read Document']))
  // No message says that the first step has ended. It counts as done because the agent reports a
  // later one.
  agent.work({ id: 'b', kind: 'todo', name: 'Compare', status: 'pending' })
  await vi.waitFor(() => expect(shown()).toEqual(['Done: Read Document', 'To do: Compare']))

  // The tool call has no id and an unknown status, hence the cast. It is stored with an id made
  // from its position, tool-call-0, and as pending.
  agent.end({ text: 'Done', toolCalls: [{ name: 'Read', status: 'odd' }], sdkSessionId: 'resume' } as never)
  await sending
  // The steps leave the panel when the answer ends, and from then on belong to the stored message.
  expect(panel.activeTaskSteps).toEqual([])
  await vi.waitFor(() =>
    expect(window.chats.disk.get('first')?.[0]).toMatchObject({ sdkSessionId: 'resume' }),
  )
  expect(window.chats.disk.get('first')?.[0]?.chatMessages[1]).toMatchObject({
    content: 'Done',
    reasoning: 'Hard work',
    taskSteps: [{ id: 'a', status: 'completed' }, { id: 'b' }],
    toolCalls: [{ id: 'tool-call-0', name: 'Read', status: 'pending' }],
  })
})

test('a deleted message or chat leaves no session of the agent, whose messages are known by their ids', async () => {
  const panel = await window.panel('file_chat', 'whale')
  const sending = panel.sendMessage('One')
  const { request, end } = await window.asked()
  end({ text: 'Once' })
  await sending
  const { chatId, messages } = panel
  expect(request.messages.map(({ messageId }) => messageId)).toEqual([messages[0]?.messageId])
  const { path, workspaceId } = window.file('whale') ?? {}
  // A session of an agent is found by the chat together with the path and workspace of its
  // document. The same pair has to be given when it is to be forgotten.
  const place = { signalId: chatId, chatDocument: { path, workspaceId } }
  expect(request).toMatchObject(place)
  // The session would still remember the deleted message, so it is dropped as a whole while the
  // chat itself stays.
  await panel.deleteMessage(messages[0]?.messageId ?? '')
  expect(window.chats.forgotten).toEqual([place])
  await window.stores.conversationStore.deleteConversation(panel.scope, chatId)
  expect(window.chats.forgotten).toEqual([place, place])
})

// Where chats are stored

test('chats that could not be read are never written over', async () => {
  const old = { chatId: 'old', name: 'Old', chatMessages: [], updateTime: 1 }
  for (const place of ['first', `first${window.file('whale')?.path}`]) {
    window.chats.disk.set(place, [old])
    // A place that is marked as broken can't be read, although its old chat is still on the disk
    // and could be overwritten.
    window.chats.broken.add(place)
  }
  vi.spyOn(console, 'error').mockReturnValue()
  // The chats of the workspace were already read when the session entered it, so they have to be
  // read again to run into the failure.
  await window.session.reload()
  for (const [scene, fileId, place] of [
    ['global_chat', undefined, 'first'],
    ['file_chat', 'whale', `first${window.file('whale')?.path}`],
  ] as const) {
    const panel = await window.panel(scene, fileId)
    panel.setInputMessage('Lost?')
    await panel.sendMessage()
    // The question is given back, since it could not be added to any chat.
    expect(panel.inputMessage).toBe('Lost?')
    expect(toast.mock.lastCall?.[0].description).toEqual(new Error('The chats cannot be read'))

    window.chats.broken.delete(place)
    // Sending tries to read the chats once more. Only when that succeeds is the new chat stored,
    // beside the old one and not in its place.
    panel.sendMessage()
    await window.asked()
    await vi.waitFor(() => expect(window.stored(place)).toHaveLength(2))
    expect(window.chats.disk.get(place)?.[0]?.chatId).toBe('old')
  }
})

test("a question that can't be stored for a missing library says so in the interface's words", async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  window.chats.broken.add('first')
  await window.session.reload()
  const panel = await window.panel('global_chat')
  // The store itself refuses with a code here, so the notice can be worded from the code and its
  // path and need not repeat a message from the host.
  vi.spyOn(window.stores.conversationStore, 'ensureOpen').mockRejectedValue(
    new CodedError('libraryMissing', { path: '/Books.library' }),
  )
  await panel.sendMessage('Lost?')
  expect(describeError(toast.mock.lastCall?.[0].description)).toContain('“/Books.library”')
})

// Both workspaces hold a file with the same id and the same path, so only the id of the workspace
// in the key keeps their chats apart.
test('a saved page has its own chats in each workspace', async () => {
  const page = { fileId: 'page', path: '/page/page.pdf' }
  window.library.addFiles('first', page)
  window.library.addFiles('second', page)
  await window.session.reload()
  const panel = await window.panel('file_chat', 'page')
  const sending = panel.sendMessage('Here')
  ;(await window.asked()).end({ text: 'Yes' })
  await sending

  const [, second] = window.stores.workspaceStore.spaceList
  if (second) await window.stores.workspaceStore.selectCurrentWorkspace(second)
  await panel.openDocument(window.file('page'))
  expect(panel.messages).toEqual([])
  panel.sendMessage('There')
  await window.asked()
  await vi.waitFor(() => expect(window.stored('second/page/page.pdf')).toEqual([['There']]))
  expect(window.stored('first/page/page.pdf')).toEqual([['Here', 'Yes']])
})

test('an answer goes to the document that was asked about, whatever the panel shows by then', async () => {
  const panel = await window.panel('file_chat', 'whale')
  const sending = panel.sendMessage('About whales')
  const question = await window.asked()
  // Not awaited, so the next line sees the panel in the same turn: the other document shows no
  // messages and is not sending, while the question about the first one goes on.
  const opening = panel.openDocument(window.file('tax'))
  expect([panel.messages, panel.isSending]).toEqual([[], false]) // at once
  question.say('They swim.')
  question.end()
  await Promise.all([opening, sending])
  const place = `first${window.file('whale')?.path}`
  await vi.waitFor(() => expect(window.stored(place)).toEqual([['About whales', 'They swim.']]))
  // A single key proves that nothing was written for the tax document, not even an empty list of
  // chats.
  expect([...window.chats.disk.keys()]).toEqual([place])
  await panel.openDocument(window.file('whale'))
  expect(contentsOf(panel.messages)).toEqual(['About whales', 'They swim.'])
})

test('the page of all chats keeps its chat when a document opens beside it', async () => {
  const panel = await window.panel()
  const sending = panel.sendMessage('One')
  ;(await window.asked()).end({ text: 'First' })
  // A panel for all chats does not follow the open document. The document opens while the answer
  // is still being finished, and neither the chat nor the answer may get lost.
  await panel.openDocument(window.file('whale'))
  await sending
  expect(contentsOf(panel.messages)).toEqual(['One', 'First'])
})

test('leaving the workspace stops its questions, and no answer reaches the next workspace', async () => {
  const panel = await window.panel()
  const sending = panel.sendMessage('One')
  const question = await window.asked()
  question.say('Once')
  const [, second] = window.stores.workspaceStore.spaceList
  if (second) await window.stores.workspaceStore.selectCurrentWorkspace(second)
  expect(window.chats.cancelled).toHaveLength(1)
  // The question was cancelled on leaving, so these words come too late. "Once" had arrived before
  // and is stored in the first workspace, without " upon".
  question.say(' upon')
  question.end({ aborted: true })
  await sending
  // Waits for the writes that are still due, so that an answer stored in the wrong workspace would
  // show up below.
  await window.session.flush()
  expect([window.stored('first'), window.stored('second')]).toEqual([[['One', 'Once']], []])
  expect([panel.chatId, panel.messages]).toEqual(['', []])
})

test.each(['chat', 'document'])('a deleted %s ends its questions and does not come back', async (deleted) => {
  const panel = await window.panel('file_chat', 'whale')
  const { path = '' } = window.file('whale') ?? {}
  const sending = panel.sendMessage('One')
  const question = await window.asked()
  question.say('Once')
  // Puts the chat on the disk first, so that there is something to delete and a late write would
  // be noticed.
  await window.session.flush()
  if (deleted === 'chat') {
    await window.stores.conversationStore.deleteConversation(panel.scope, panel.chatId)
  } else {
    const { dataStore } = window.stores
    const file = window.file('whale')
    if (file) await dataStore.deleteFile([toTrashEntry(file)])
    // A document in the trash keeps its chats and its running question; only its final removal
    // cancels the question.
    expect(window.chats.cancelled).toEqual([]) // it can be brought back
    await dataStore.removeCompletelyFile(dataStore.trashData)
    // The test clears the entry itself, so whatever is found there afterwards must have been
    // written by the late answer.
    window.chats.disk.delete(`first${path}`)
  }
  expect(window.chats.cancelled).toHaveLength(1)
  question.say(' upon')
  question.end({ aborted: true })
  await sending
  await window.session.flush()
  expect(window.stored(`first${path}`)).toEqual([])
})

test('a long answer is stored at intervals while it grows, not with every word', async () => {
  // Only the timeouts are replaced, because the writes are delayed with them. Promises go on by
  // themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const panel = await window.panel()
    panel.sendMessage('One')
    const question = await window.asked()
    const writes = () =>
      window.bridge.requests.filter(([name]) => name === 'conversation.saveGlobalConversations')
    await window.session.flush()
    const before = writes().length
    // Ten words at 450 ms make 4.5 seconds and cause two writes. A timer that started anew with
    // each word would either write every time or not until the words stop.
    for (let word = 0; word < 10; word++) {
      question.say('word ')
      await vi.advanceTimersByTimeAsync(450)
    }
    expect(writes().length - before).toBe(2)
    expect(window.stored()[0]?.[1]).toMatch(/^(word ){8,}/)

    question.say('last')
    // The last word has not waited for its interval yet, so flush has to write at once what is
    // still due.
    await window.session.flush() // as when the window closes
    expect(window.stored()[0]?.[1]).toMatch(/last$/)

    // A second window gets what is on the disk while the answer is still unfinished, as after a
    // restart. It has no running question to go with that answer, so it shows it as incomplete.
    const nextStart = new Window()
    nextStart.chats.disk.set('first', window.chats.disk.get('first') ?? [])
    await nextStart.session.enter()
    const nextPanel = await nextStart.panel()
    nextPanel.loadConversation(nextStart.stores.conversationStore.conversations[0] as Conversation)
    expect(describeError(nextPanel.answerFailure)).toContain('incomplete')
    // In the first window the answer does reach its end, which removes the mark that it was stored
    // with.
    question.end({ text: 'All' })
    await window.session.flush()
    expect(panel.answerFailure).toBeUndefined()
  } finally {
    vi.useRealTimers()
  }
})

test('beside a page that is not in the library the panel keeps its chat', async () => {
  const panel = await window.panel('file_chat')
  await panel.openDocument({ fileId: '', name: 'A web page', classify: 'link' })
  const sending = panel.sendMessage('What is this?')
  const { request, end } = await window.asked()
  end({ text: 'A page.' })
  await sending
  // A page without an entry in the library has no place for chats of its own, so the question
  // counts as one of the general chats and is stored with the workspace.
  expect(request.scene).toBe('global_chat')
  await vi.waitFor(() => expect(window.stored()).toEqual([['What is this?', 'A page.']]))
})

test('chats that could not be stored are kept, reported and sent again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The chats have been read already, so only writing fails from here on. The answer itself
  // arrives as usual.
  window.chats.broken.add('first')
  const panel = await window.panel()
  const sending = panel.sendMessage('One')
  ;(await window.asked()).end({ text: 'First' })
  await sending
  await vi.waitFor(() =>
    expect(window.session.failed.map(({ failure }) => failure?.message)).toEqual(['The disk is full']),
  )
  window.chats.broken.clear()
  // Reading the workspace again must not replace the unsaved chat with the older state of the
  // disk. The flush after it then writes that chat, and the failure is no longer listed.
  await window.session.reload()
  await window.session.flush()
  expect(window.session.failed).toEqual([])
  expect(window.stored()).toEqual([['One', 'First']])
})
