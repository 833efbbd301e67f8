// The questions that are being answered, of all panels: who waits for an answer, what has come of it, and how it is
// stopped. Panels come and go; an answer is written into its chat all the same.
import { observable, reaction, runInAction } from 'mobx'
import type { ChatNotifications } from '../../bridge/ai'
import { customEvents, eventBus } from '../common/events'
import type { Sivu } from '../common/host'
import type { DataStore, WorkspaceSession } from '../library'
import type { ConversationStore } from './conversations'
import { ChatRun, type FinalAnswer } from './run'
import type { ChatMessage, ChatMode, ChatTaskStep, ConversationScope, Omission } from './types'

export interface ChatRunState {
  /** The question is on its way. */
  sending: boolean
  /** The answer has begun. */
  streaming: boolean
}

/** A long list takes a second to write. */
const SAVE_INTERVAL_MS = 2000

const FRAME_MS = 16

const NO_STEPS: ChatTaskStep[] = []

type Library = Pick<DataStore, 'getFileData' | 'originFileData' | 'trashData'>

export class ChatRuns {
  readonly #host: Sivu
  readonly #store: ConversationStore
  readonly #library: Library
  /** The newest request of each chat, by chat. */
  readonly #runs = observable.map<string, ChatRun>({}, { deep: false })
  /** Streams of requests that have ended. What comes late of them belongs to no later question. */
  readonly #endedStreams = new Set<string>()
  /** Why questions got no whole answer, by question. Nobody wants to read it the next day, so it is not stored. */
  readonly #failures = observable.map<string, unknown>({}, { deep: false })
  readonly #unshown = new Set<ChatRun>()
  readonly #unsaved = new Set<ChatRun>()
  #saveTimer: ReturnType<typeof setTimeout> | undefined
  #isFrameAsked = false

  constructor(host: Sivu, session: WorkspaceSession, store: ConversationStore, library: Library) {
    this.#host = host
    this.#store = store
    this.#library = library
    const save = () => this.#save()
    session.register({ flush: save, reload: save, leave: () => this.#leave() })
    eventBus.on(customEvents.updateChat, (piece) => this.#take(piece, (run) => run.addText(piece)))
    eventBus.on(customEvents.updateChatThinking, (piece) =>
      this.#take(piece, (run) => run.addReasoning(piece)),
    )
    eventBus.on(customEvents.updateChatTask, (piece) => this.#take(piece, (run) => run.addTasks(piece.tasks)))
    eventBus.on(customEvents.deleteConversationItem, (chatId) => this.discard(chatId))
    // A document moves between two lists, so look when both have changed.
    reaction(
      () => [library.originFileData, library.trashData],
      () => queueMicrotask(() => this.#discardErased()),
    )
  }

  /** A question was asked. The run is the request's own to the end; a newer one of the chat takes its place. */
  start(chatId: string, questionId: string, scope: ConversationScope, mode: ChatMode): ChatRun {
    const earlier = this.#runs.get(chatId)
    if (earlier) {
      earlier.isStopped = true // the host ends it when the new one comes
      this.#end(earlier)
    }
    const isListed = Boolean(this.#library.getFileData(scope.file?.fileId))
    const run = new ChatRun({ chatId, questionId, scope, mode, isListed })
    runInAction(() => this.#runs.set(chatId, run))
    return run
  }

  state(chatId: string): ChatRunState {
    const run = this.#runs.get(chatId)
    return { sending: Boolean(run), streaming: Boolean(run?.answer) }
  }

  taskSteps = (chatId: string) => this.#runs.get(chatId)?.answer?.taskSteps ?? NO_STEPS

  /** The messages of a chat with what has come of an answer, saved or not. */
  messages(chatId: string): readonly ChatMessage[] {
    const stored = this.#store.getConversation(chatId)?.chatMessages ?? []
    return this.#runs.get(chatId)?.placeIn(stored) ?? stored
  }

  /** What has come stays. Nothing more is sent, not even a question that is still being prepared. */
  async stop(chatId: string) {
    this.#runs.get(chatId)?.complete()
    await this.#abort(chatId)
  }

  /** Stops a request whose chat, or whose document, is gone. Nothing of it is written any more. */
  discard(chatId: string) {
    const run = this.#runs.get(chatId)
    if (!run) return
    run.isDiscarded = true
    this.stop(chatId)
  }

  /** A question or an answer was deleted. When it is the one under way, nothing more is to come. */
  discardMessage(chatId: string, messageId: string) {
    if (this.#runs.get(chatId)?.isAbout(messageId)) this.discard(chatId)
  }

  /** They are stored with the question: its answer must not pass for one about the whole text later either. */
  recordOmissions({ scope, chatId, questionId }: ChatRun, omissions: Omission[]) {
    const messages = this.#store
      .getConversationInScope(scope, chatId)
      ?.chatMessages.map((message) =>
        message.messageId === questionId ? { ...message, omissions } : message,
      )
    // The list keeps what could not be stored, and says so.
    if (messages) this.#store.upsertConversation(scope, chatId, { messages }).catch(() => {})
  }

  /** The request has ended. Its final answer counts where it says more than what has come until then. */
  async finish(run: ChatRun, answer?: FinalAnswer) {
    if (answer) run.settle(answer)
    if (answer && (run.isStopped || !answer.isAborted)) run.complete()
    this.#unshown.add(run)
    this.#end(run)
    if (!run.isDiscarded && answer?.sdkSessionId) await this.#write(run, answer.sdkSessionId)
  }

  /** The request has failed. What had come of the answer stays. */
  async fail(run: ChatRun, failure: unknown) {
    if (!run.isStopped) runInAction(() => this.#failures.set(run.questionId, failure))
    await this.finish(run)
  }

  failureOf = (questionId: string): unknown => this.#failures.get(questionId)

  #take<Piece extends Pick<ChatNotifications['chat:progress'], 'chatId' | 'scene' | 'messageId'>>(
    piece: Piece,
    add: (run: ChatRun) => boolean,
  ) {
    const run = this.#runs.get(piece.chatId)
    if (!run || (piece.scene && piece.scene !== run.scope.scene)) return
    if (piece.messageId && this.#endedStreams.has(piece.messageId)) return
    run.streamId ??= piece.messageId
    if (!add(run)) return
    this.#unshown.add(run)
    this.#unsaved.add(run)
    this.#showSoon()
    this.#saveTimer ??= setTimeout(() => this.#save(), SAVE_INTERVAL_MS)
  }

  /** Services send many pieces a frame. Between two slow frames the user has as much time as one of them took. */
  #showSoon() {
    if (!globalThis.requestAnimationFrame) return this.#show()
    if (this.#isFrameAsked) return
    this.#isFrameAsked = true
    requestAnimationFrame(() => {
      const started = performance.now()
      this.#show()
      const rest = () => {
        const took = performance.now() - started
        setTimeout(() => this.#endFrame(), took > FRAME_MS ? took : 0)
      }
      setTimeout(rest) // the frame is drawn when its callbacks are done
    })
  }

  #endFrame() {
    this.#isFrameAsked = false
    if (this.#unshown.size) this.#showSoon()
  }

  #show() {
    runInAction(() => {
      for (const run of this.#unshown) run.show()
    })
    this.#unshown.clear()
  }

  #end(run: ChatRun) {
    this.#unsaved.add(run)
    this.#save()
    if (run.streamId) this.#endedStreams.add(run.streamId)
    if (this.#runs.get(run.chatId) === run) runInAction(() => this.#runs.delete(run.chatId))
  }

  #save() {
    clearTimeout(this.#saveTimer)
    this.#saveTimer = undefined
    this.#show()
    for (const run of [...this.#unsaved]) {
      if (!run.isDiscarded && !this.#store.isOpen(run.scope)) continue // once the chats have been read again
      this.#unsaved.delete(run)
      // The list keeps what could not be stored, and says so.
      if (!run.isDiscarded && run.answer) this.#write(run).catch(() => {})
    }
  }

  async #write(run: ChatRun, sdkSessionId?: string) {
    const { chatId, scope } = run
    const stored = this.#store.getConversationInScope(scope, chatId)
    const messages = stored && run.placeIn(stored.chatMessages)
    if (messages) await this.#store.upsertConversation(scope, chatId, { messages, sdkSessionId })
  }

  async #abort(chatId: string) {
    const run = this.#runs.get(chatId)
    if (!run) return
    run.isStopped = true
    this.#end(run)
    await this.#cancel(run)
  }

  async #cancel({ chatId: signalId, mode }: ChatRun) {
    try {
      await this.#host.agent.cancelChat({ signalId, mode })
    } catch (error) {
      console.error('The request could not be cancelled:', error)
    }
  }

  #leave() {
    for (const [chatId, run] of [...this.#runs]) {
      this.#abort(chatId)
      run.isDiscarded = true // whatever comes late would land in another workspace
    }
  }

  #discardErased() {
    const { originFileData, trashData } = this.#library
    for (const { chatId, scope, isListed } of [...this.#runs.values()]) {
      const fileId = scope.file?.fileId
      if (!isListed || !fileId || originFileData.some((file) => file.fileId === fileId)) continue
      const isInTrash = trashData.some(
        ({ id, files }) => id === fileId || files?.some((file) => file.fileId === fileId),
      )
      if (!isInTrash) this.discard(chatId)
    }
  }
}
