// The questions of all panels that are being answered. An answer is stored in its chat even when the panel has closed
// or shows another chat.
import { observable, reaction, runInAction } from 'mobx'
import { CodedError } from '../../base/errors/coded-error'
import type { ChatNotifications } from '../../bridge/ai'
import { customEvents, eventBus } from '../common/events'
import type { Sivu } from '../common/host'
import type { DataStore, WorkspaceSession } from '../library'
import type { ConversationStore } from './conversations'
import { ChatRun, type FinalAnswer } from './run'
import type { ChatMessage, ChatMode, ChatTaskStep, ConversationScope, Omission } from './types'

export interface ChatRunState {
  /** The question is being sent or answered. */
  sending: boolean
  /** The answer has begun. */
  streaming: boolean
}

/** A growing answer is saved at this interval, because writing a long list takes a second. */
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
  /** The streams of ended requests. Text that arrives late from them must not be added to a later answer. */
  readonly #endedStreams = new Set<string>()
  /** Why answers are missing or incomplete, by question. Not stored, because it is of no interest the next day. */
  readonly #failures = observable.map<string, unknown>({}, { deep: false })
  readonly #unshown = new Set<ChatRun>()
  readonly #unsaved = new Set<ChatRun>()
  #saveTimer: ReturnType<typeof setTimeout> | undefined
  #isFrameRequested = false

  constructor(host: Sivu, session: WorkspaceSession, store: ConversationStore, library: Library) {
    this.#host = host
    this.#store = store
    this.#library = library
    const save = () => this.#save()
    session.register({ flush: save, reload: save, leave: () => this.#leave() })
    eventBus.on(customEvents.updateChat, (piece) => this.#onPiece(piece, (run) => run.addText(piece)))
    eventBus.on(customEvents.updateChatThinking, (piece) =>
      this.#onPiece(piece, (run) => run.addReasoning(piece)),
    )
    eventBus.on(customEvents.updateChatTask, (piece) =>
      this.#onPiece(piece, (run) => run.addTasks(piece.tasks)),
    )
    eventBus.on(customEvents.deleteConversationItem, (chatId) => this.discard(chatId))
    // A move to the trash changes both lists, so the check waits until both have changed.
    reaction(
      () => [library.originFileData, library.trashData],
      () => queueMicrotask(() => this.#discardErased()),
    )
  }

  /**
   * Registers a new question. The returned run belongs to its request until the end. A newer question in the same chat
   * replaces it in the list.
   */
  start(chatId: string, questionId: string, scope: ConversationScope, mode: ChatMode): ChatRun {
    const earlier = this.#runs.get(chatId)
    if (earlier) {
      earlier.isStopped = true // the host aborts its request when the new one arrives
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

  /** Returns the messages of a chat, including the answer that is being written. */
  messages(chatId: string): readonly ChatMessage[] {
    const stored = this.#store.getConversation(chatId)?.chatMessages ?? []
    return this.#runs.get(chatId)?.placeIn(stored) ?? stored
  }

  /** Stops a request. The text that has arrived is kept. A question that is still being prepared is not sent. */
  async stop(chatId: string) {
    this.#runs.get(chatId)?.complete()
    await this.#abort(chatId)
  }

  /** Stops a request whose chat or document was deleted. Nothing more of it is stored. */
  discard(chatId: string) {
    const run = this.#runs.get(chatId)
    if (!run) return
    run.isDiscarded = true
    this.stop(chatId)
  }

  /** Called when a message was deleted. Stops the running request if the message belongs to it. */
  discardMessage(chatId: string, messageId: string) {
    if (this.#runs.get(chatId)?.isAbout(messageId)) this.discard(chatId)
  }

  /** Stores the omissions with the question, so that its answer is never mistaken for one about the whole text. */
  recordOmissions({ scope, chatId, questionId }: ChatRun, omissions: Omission[]) {
    const messages = this.#store
      .getConversationInScope(scope, chatId)
      ?.chatMessages.map((message) =>
        message.messageId === questionId ? { ...message, omissions } : message,
      )
    // If the list cannot be stored, the window's notice says so and the list retries.
    if (messages) this.#store.upsertConversation(scope, chatId, { messages }).catch(() => {})
  }

  /** Ends a request. Its final answer replaces the text that has arrived, unless it is shorter. */
  async finish(run: ChatRun, answer?: FinalAnswer) {
    if (answer) run.applyFinal(answer)
    if (answer && !answer.isAborted && !run.isStopped) this.#endAnswer(run, answer)
    else if (answer && run.isStopped) run.complete()
    this.#unshown.add(run)
    this.#end(run)
    if (!run.isDiscarded && answer?.sdkSessionId) await this.#write(run, answer.sdkSessionId)
  }

  /** Ends a failed request. The text that has arrived is kept. */
  async fail(run: ChatRun, failure: unknown) {
    if (!run.isStopped) this.#setFailure(run, failure)
    await this.finish(run)
  }

  #endAnswer(run: ChatRun, { earlyEnd }: FinalAnswer) {
    const failure = earlyEnd ?? (run.hasText ? undefined : new CodedError('chatFailed', {}))
    if (failure) this.#setFailure(run, failure)
    else run.complete()
  }

  #setFailure({ questionId }: ChatRun, failure: unknown) {
    runInAction(() => this.#failures.set(questionId, failure))
  }

  failureOf = (questionId: string): unknown => this.#failures.get(questionId)

  #onPiece<Piece extends Pick<ChatNotifications['chat:progress'], 'chatId' | 'scene' | 'messageId'>>(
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
    this.#scheduleShow()
    this.#saveTimer ??= setTimeout(() => this.#save(), SAVE_INTERVAL_MS)
  }

  /**
   * Shows new text in the next frame, because services send many pieces per frame. After a slow frame it pauses for as
   * long as the frame took, so that the window can react to the user.
   */
  #scheduleShow() {
    if (!globalThis.requestAnimationFrame) return this.#show()
    if (this.#isFrameRequested) return
    this.#isFrameRequested = true
    requestAnimationFrame(() => {
      const started = performance.now()
      this.#show()
      const pause = () => {
        const took = performance.now() - started
        setTimeout(() => this.#endFrame(), took > FRAME_MS ? took : 0)
      }
      setTimeout(pause) // runs after the frame has been drawn
    })
  }

  #endFrame() {
    this.#isFrameRequested = false
    if (this.#unshown.size) this.#scheduleShow()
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
      if (!run.isDiscarded && !this.#store.isOpen(run.scope)) continue // saved when the chats have been loaded again
      this.#unsaved.delete(run)
      // If the list cannot be stored, the window's notice says so and the list retries.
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
      run.isDiscarded = true // text that arrives late would be written into another workspace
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
