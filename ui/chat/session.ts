// The state of one chat panel: the chat in it, the question that is being written, and its attachments. Chats and
// running answers belong to the whole window, so a panel may close or show another chat at any time.
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { CodedError } from '../../base/errors/coded-error'
import type { QuestionPart } from '../../bridge/ai'
import { customEvents, type EventPayload, eventBus } from '../common/events'
import type { Sivu } from '../common/host'
import { generatepid } from '../common/ids'
import { storeMessage } from '../common/texts'
import { toast } from '../kit'
import type { DataStore, WorkspaceStore } from '../library'
import { forgetAgentSession } from './agent-session'
import type { ConversationStore } from './conversations'
import { type FieldChange, QuestionEditor, questionText } from './input/question-parts'
import type { PresetChoice } from './presets/preset-choice'
import type { ChatRunState, ChatRuns } from './runs'
import { refusalOf } from './send/check'
import { contextsOfQuestion } from './send/documents'
import { sendQuestion } from './send/send'
import type { ServiceChoice } from './service-choice'
import type {
  ChatContext,
  ChatDocument,
  ChatMessage,
  ChatTaskStep,
  Conversation,
  ConversationScope,
  StoredChatScene,
} from './types'
import { UNKNOWN_PLACE, type UnsentQuestion, type UnsentQuestions } from './unsent-questions'

/** Whether the next question is about the whole document beside the panel, or only about what is attached. */
export type FileScopeKind = 'attached_only' | 'full_document'

interface SendOptions {
  fileScopeOverride?: FileScopeKind
  /** What a ready-made question is about. */
  subject?: string
}

export interface ChatStores {
  conversationStore: ConversationStore
  chatRuns: ChatRuns
  presetChoice: PresetChoice
  dataStore: DataStore
  workspaceStore: WorkspaceStore
}

export class ConversationSession {
  /** Each document keeps the question that is being written about it. */
  unsentQuestions: UnsentQuestions = {}
  /** Counts the calls of `focusInput`. The input takes the focus each time. */
  focusRequests = 0
  /** Empty for a new chat, which is stored with its first question. */
  chatId = ''
  /** The attachments that an earlier version stored with the shown chat. */
  storedContexts: readonly ChatContext[] = []
  /** The document beside the panel. */
  file: ChatDocument | undefined = undefined
  /** Why the chats of the document could not be read. `openDocument` tries again. */
  failure: Error | undefined = undefined
  /** Whether the chats of the document are being loaded. */
  isLoading = false

  readonly choice: ServiceChoice
  readonly #host: Sivu
  readonly #stores: ChatStores
  readonly #panelScene: StoredChatScene
  #opening: Promise<void> = Promise.resolve()
  #isPreparing = false
  readonly #editor = new QuestionEditor()
  /** By message. A question that is stopped before it is sent is typed all the same when it is asked again. */
  readonly #askedParts = new Map<string, readonly QuestionPart[]>()

  constructor(host: Sivu, stores: ChatStores, choice: ServiceChoice, scene: StoredChatScene) {
    this.#host = host
    this.#stores = stores
    this.choice = choice
    this.#panelScene = scene
    makeObservable(this, {
      unsentQuestions: observableRef,
      focusRequests: observableRef,
      chatId: observableRef,
      storedContexts: observableRef,
      file: observableRef,
      failure: observableRef,
      isLoading: observableRef,
      messages: computed,
      // Computed, so that each key and each piece of an answer renders only what has changed.
      contexts: computed,
      fileScopeKind: computed,
      canSend: computed,
      isSending: computed,
      isStreaming: computed,
      activeTaskSteps: computed,
      lastQuestion: computed,
    })
  }

  /** Shows a new chat when the shown one is deleted or the workspace is left. Returns a function that ends this. */
  connect(): () => void {
    const leaveDeleted = (chatId: string) => {
      if (chatId === this.chatId) this.#show()
    }
    /** The event has no list when all documents were closed, because another workspace was opened. */
    const leaveWorkspace = (closed: string[] | null) => {
      if (!closed) this.#show()
    }
    eventBus.on(customEvents.deleteConversationItem, leaveDeleted)
    eventBus.on(customEvents.needChangeTab, leaveWorkspace)
    return () => {
      eventBus.off(customEvents.deleteConversationItem, leaveDeleted)
      eventBus.off(customEvents.needChangeTab, leaveWorkspace)
    }
  }

  /** Chats beside a page that is not in the library are stored with those about the whole library. */
  get scope(): ConversationScope {
    return this.#panelScene === 'file_chat' && this.file?.path
      ? { scene: 'file_chat', file: this.file }
      : { scene: 'global_chat' }
  }

  get inputMessage(): string {
    return questionText(this.#question.parts)
  }

  /** The attachments of the question that is being written. */
  get contexts(): readonly ChatContext[] {
    return this.#question.contexts ?? this.storedContexts
  }

  get fileScopeKind(): FileScopeKind {
    return this.#question.isAboutWholeText ? 'full_document' : 'attached_only'
  }

  get #question(): UnsentQuestion {
    const { unsentQuestions } = this
    return unsentQuestions[this.place] ?? unsentQuestions[UNKNOWN_PLACE] ?? { parts: [] }
  }

  /** Where the question is kept that is being written: with the document or, without one, with the workspace. */
  get place(): string {
    const { file } = this.scope
    const workspaceId = file?.workspaceId || this.#stores.workspaceStore.curWorkspace?.workspaceId
    return `${workspaceId}/${file?.fileId ?? ''}`
  }

  get messages(): readonly ChatMessage[] {
    return this.#stores.chatRuns.messages(this.chatId)
  }

  get runState(): ChatRunState {
    return this.#stores.chatRuns.state(this.chatId)
  }

  /** Also true without a usable service: sending looks for one again, and says what is missing. */
  get canSend(): boolean {
    return this.inputMessage.trim() !== ''
  }

  get isSending() {
    return this.runState.sending
  }

  get isStreaming() {
    return this.runState.streaming
  }

  get activeTaskSteps(): ChatTaskStep[] {
    return this.#stores.chatRuns.taskSteps(this.chatId)
  }

  get lastQuestion(): ChatMessage | undefined {
    return this.messages.findLast(({ role }) => role === 'user')
  }

  /** Why the answer to the last question is missing or incomplete. */
  get answerFailure(): unknown {
    const failure = this.lastQuestion && this.#stores.chatRuns.failureOf(this.lastQuestion.messageId)
    if (failure || this.isSending || !this.messages.at(-1)?.isUnfinished) return failure
    return UNFINISHED
  }

  // Which chat is shown

  /** Called when another document is beside the panel. The panel of a reader then shows the latest chat about it. */
  openDocument(file: ChatDocument | undefined): Promise<void> {
    const isSame = file && isSameDocument(file, this.file) && !this.failure
    const isOfDocument = this.#panelScene === 'file_chat'
    runInAction(() => {
      this.file = file
    })
    if (isSame || !isOfDocument) return this.#opening
    this.#show() // at once, so that a question in the meantime is not asked about the last document
    this.#opening = this.#openNewest()
    return this.#opening
  }

  loadConversation(conversation: Conversation) {
    this.#showConversation(conversation)
    this.focusInput()
  }

  #showConversation({ chatId, contexts }: Conversation) {
    const isOwnDocument = (context: ChatContext) =>
      'useContext' in context && context.useContext === true && context.fileId === this.file?.fileId
    this.#show(
      chatId,
      contexts.filter((context) => !isOwnDocument(context)), // older versions attached it automatically
    )
  }

  /** Shows a new chat and stops a running answer. The question that is being written stays, with its attachments. */
  async newChat() {
    const stopping = this.stopStreaming()
    this.#show()
    this.focusInput()
    await stopping
  }

  async #openNewest() {
    const { scope } = this
    if (scope.scene === 'global_chat' || !scope.file) return
    const { file } = scope
    const { conversationStore } = this.#stores
    this.#setLoading(true)
    let failure: Error | undefined
    await conversationStore.ensureFileConversations(file).catch((error: Error) => {
      console.error('The chats of the document could not be read:', error)
      failure = error
    })
    if (!isSameDocument(file, this.file)) return
    this.#setLoading(false, failure)
    const [newest] = conversationStore.listConversations('file_chat', file)
    if (newest && !this.chatId) this.#showConversation(newest)
  }

  #setLoading(isLoading: boolean, failure?: Error) {
    runInAction(() => {
      this.isLoading = isLoading
      this.failure = failure
    })
  }

  #show(chatId = '', storedContexts: readonly ChatContext[] = []) {
    runInAction(() => {
      this.chatId = chatId
      this.storedContexts = storedContexts
      this.failure = undefined
      this.isLoading = false
    })
  }

  // The question that is being written, and what is attached to it

  /**
   * Replaces the question by a text that the user hasn't typed. Part of the session's contract, like `clearContext`: nothing
   * in the window calls it.
   */
  setInputMessage = (text: string) => this.#changeQuestion({ parts: [{ text, origin: 'other' }] })

  /** Replaces the question that was recommended before, but nothing that the user has written or pasted. */
  recommend(question: string) {
    const { parts, recommended } = this.#question
    const others = parts.at(-1)?.text === recommended ? parts.slice(0, -1) : parts
    const text = others.length ? `\n${question}` : question
    this.#changeQuestion({ parts: [...others, { text, origin: 'other' }], recommended: text })
  }

  /** Called when the user has changed the text in the input. */
  editInput = (change: FieldChange) =>
    this.#changeQuestion({ parts: this.#editor.change(this.#question.parts, change) })

  /**
   * Called after the user has chosen something for the next question, so that the next keys are typed into the input.
   */
  focusInput = () =>
    runInAction(() => {
      this.focusRequests += 1
    })

  setFileScopeKind = (kind: FileScopeKind) =>
    this.#changeQuestion({ isAboutWholeText: kind === 'full_document' })

  /** A file from outside the library takes a while. Another question may be shown by then, so its place is given. */
  addFileToContext(file: ChatDocument, place = this.place) {
    const contexts = place === this.place ? this.contexts : (this.unsentQuestions[place]?.contexts ?? [])
    if (contexts.some(({ fileId }) => fileId === file.fileId)) return
    this.#changeQuestion({ contexts: [...contexts, { ...file, parsed: true } as ChatContext] }, place)
  }

  /** Part of the session's contract, like `clearContext`. Nothing in the window calls them yet. */
  addTextToContext(text: string, name = storeMessage('sivu67', '文本内容'), classify = 'text') {
    this.addSnippet({ id: generatepid(), text, name, classify })
  }

  /** Attaches a passage that the user has marked. */
  addSnippet({ id = generatepid(), text = '', name, classify }: EventPayload<'chat:addContext'>) {
    if (this.contexts.some((context) => context.id === id)) {
      toast({ title: storeMessage('sivu56', '内容已存在') })
      return
    }
    this.#setContexts([...this.contexts, { id, text, name, classify, parsed: true }])
    if (text && this.scope.scene === 'file_chat') this.setFileScopeKind('attached_only')
  }

  clearContext = () => this.#setContexts([])
  removeFile = (fileId: string) => this.#setContexts(this.contexts.filter((one) => one.fileId !== fileId))
  removeContext = (id: string) => this.#setContexts(this.contexts.filter((one) => one.id !== id))

  #setContexts(contexts: readonly ChatContext[]) {
    this.#changeQuestion({ contexts: contexts.length || this.storedContexts.length ? contexts : undefined })
  }

  #changeQuestion(changes: Partial<UnsentQuestion>, place = this.place) {
    const shownPlace = place in this.unsentQuestions ? place : UNKNOWN_PLACE
    const { [shownPlace]: shown, ...others } = this.unsentQuestions
    const question = { parts: [], ...shown, ...changes }
    const isEmpty = !questionText(question.parts) && !question.contexts && !question.isAboutWholeText
    runInAction(() => {
      this.unsentQuestions = isEmpty ? others : { ...others, [place]: question }
    })
  }

  // Asking

  /** Resolves when the answer is complete, or when the user was told why there is none. */
  async sendMessage(given?: string, { fileScopeOverride, subject }: SendOptions = {}) {
    const text = given ?? this.inputMessage
    if (!text.trim() || this.#isPreparing) return
    const { scope, place } = this
    const unsent = this.#question
    if (given === undefined) this.#changeQuestion({ parts: [] }) // what is typed from now on belongs to the next question
    if (!(await this.#prepareOnce(scope))) {
      if (given === undefined) this.#putBack(unsent, place)
      return
    }
    const isAboutWhole = (fileScopeOverride ?? this.fileScopeKind) === 'full_document'
    const attached = contextsOfQuestion(
      this.contexts,
      isAboutWhole ? (scope.file ?? undefined) : undefined,
      this.resolveContextFileData,
    )
    this.#show(this.chatId)
    // A ready-made question leaves the attachments to the one that is being written.
    if (given === undefined || !this.canSend)
      this.#changeQuestion({ contexts: undefined, isAboutWholeText: undefined })
    const question = { content: text, subject, ...attached }
    await this.#ask(question, scope, this.messages, given === undefined ? unsent.parts : undefined)
  }

  /** Puts a question that was not sent before what the user has written since. */
  #putBack({ parts, recommended }: UnsentQuestion, place: string) {
    const next = this.unsentQuestions[place]?.parts ?? []
    const lineBreak: QuestionPart = { text: '\n', origin: 'typed' }
    const together = next.length ? [...parts, lineBreak, ...next] : parts
    this.#changeQuestion({ parts: together, recommended }, place)
  }

  /**
   * Asks a question again, with what was attached to it. Attachments of the next question stay in the input. A question
   * without any answer is replaced. An incomplete answer stays, because the next one may fail even earlier.
   */
  async askAgain({
    messageId,
    content,
    contextFiles,
    contextItems,
    isAboutWholeText,
    subject,
    repeatedId,
  }: ChatMessage) {
    const { scope } = this
    if (this.#isPreparing || !(await this.#prepareOnce(scope))) return
    const isReplaced = this.messages.at(-1)?.messageId === messageId
    const question = { content, contextFiles, contextItems, isAboutWholeText, subject }
    await this.#ask(
      { ...question, repeatedId: isReplaced ? repeatedId : messageId },
      scope,
      isReplaced ? this.messages.slice(0, -1) : this.messages,
      this.#askedParts.get(messageId),
    )
  }

  stopStreaming = () => this.#stores.chatRuns.stop(this.chatId)

  async deleteMessage(messageId: string) {
    const { conversationStore, chatRuns } = this.#stores
    const { scope, chatId } = this
    const messages = this.messages.filter((message) => message.messageId !== messageId)
    chatRuns.discardMessage(chatId, messageId)
    await conversationStore
      .upsertConversation(scope, chatId, { messages })
      .finally(() => forgetAgentSession(this.#host, scope, chatId))
  }

  /** Also returns false when the panel shows another document or chat by now. A new chat may become the latest one. */
  async #prepareOnce(scope: ConversationScope): Promise<boolean> {
    const { chatId } = this
    this.#isPreparing = true // a second key press must not send the question twice
    const isReady = await this.#prepare(scope).finally(() => {
      this.#isPreparing = false
    })
    const isSameChat = !chatId || chatId === this.chatId
    return isReady && isSameChat && scope.file?.fileId === this.scope.file?.fileId
  }

  /** Loads what a question needs, if it is not loaded yet. Returns false after telling the user what is missing. */
  async #prepare(scope: ConversationScope): Promise<boolean> {
    const { conversationStore, presetChoice } = this.#stores
    const { choice } = this
    await presetChoice.load()
    if (!choice.isLoaded) await choice.load()
    if (refusalOf(choice)) await choice.load() // a local service may have been started meanwhile
    const refusal = refusalOf(choice)
    if (refusal) {
      reportFailure(storeMessage(...refusal.text))
      if (refusal.opensSettings) choice.openAgentServiceSettings()
      return false
    }
    if (conversationStore.isOpen(scope) && !this.isLoading) return true
    try {
      await this.#opening
      await conversationStore.ensureOpen(scope)
      return true
    } catch (error) {
      reportFailure(error)
      return false
    }
  }

  async #ask(
    question: Omit<ChatMessage, 'role' | 'timestamp' | 'messageId'>,
    scope: ConversationScope,
    earlier: readonly ChatMessage[],
    parts?: readonly QuestionPart[],
  ) {
    const { conversationStore, chatRuns, presetChoice, workspaceStore } = this.#stores
    const { storedContexts: contexts, choice } = this
    const system = presetChoice.presetFor(choice.mode)?.description
    const known = conversationStore.getConversationInScope(scope, this.chatId)
    const chatId = known?.chatId ?? generatepid()
    const message: ChatMessage = {
      role: 'user',
      timestamp: new Date(),
      messageId: generatepid(),
      ...question,
    }
    if (parts) this.#askedParts.set(message.messageId, parts)
    const run = chatRuns.start(chatId, message.messageId, scope, choice.mode)
    // Stored before anything is sent. If that fails, the window's notice says so and the list retries.
    const update = { messages: [...earlier, message], contexts }
    conversationStore.upsertConversation(scope, chatId, update).catch(() => {})
    runInAction(() => {
      this.chatId = chatId
    })

    try {
      const answer = await sendQuestion(this.#host, run, {
        message,
        parts,
        earlier,
        system,
        serviceId: choice.serviceId,
        modelId: choice.modelId,
        services: choice.aiServices,
        retrieval: choice.retrieval,
        sdkSessionId: known?.sdkSessionId,
        workspacePathOf: (workspaceId = '') =>
          (workspaceStore.getWorkspaceFromId(workspaceId) ?? workspaceStore.curWorkspace)?.path,
        reportOmissions: (omissions) => chatRuns.recordOmissions(run, omissions),
        refuseImage: () =>
          reportFailure(storeMessage('sivu2339', 'Agent 模式图片附件仅支持 JPEG、PNG、GIF、WebP。')),
      })
      await chatRuns.finish(run, answer)
      // After stopping an answer, the user needs no notice.
      if (answer?.isAborted && !run.isStopped) toast({ title: storeMessage('sivu65', '已停止发送') })
    } catch (error) {
      await chatRuns.fail(run, error)
      if (!run.isStopped) reportFailure(error, SHORT_NOTICE_MS)
    }
  }

  /** Returns the document of an attachment. If the attachment has no path, the document is taken from the library. */
  resolveContextFileData = (context: ChatContext): ChatDocument | undefined => {
    if (!context.fileId) return undefined
    return context.path ? context : this.#stores.dataStore.getFileData(context.fileId)
  }
}

const UNFINISHED = new CodedError('answerUnfinished', {})

/** For failures that the chat shows too: in a small window the notice covers the input. */
const SHORT_NOTICE_MS = 4000

const reportFailure = (description: unknown, duration?: number) =>
  toast({ title: storeMessage('sivu66', '发送消息失败'), description, variant: 'destructive', duration })

const isSameDocument = (a: ChatDocument, b: ChatDocument | undefined) =>
  a.fileId === b?.fileId && a.path === b.path && a.workspaceId === b.workspaceId
