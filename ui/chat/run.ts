// A question that is being answered, with the answer as far as it has arrived.
import { makeObservable, observableRef } from 'mobx'
import { splitThinking } from '../../base/thinking'
import type { ChatNotifications } from '../../bridge/ai'
import { generatepid } from '../common/ids'
import { decorateTaskStepsForDisplay } from './steps/display-names'
import { mergeOfficialTaskSteps, normalizeOfficialTaskSteps } from './steps/task-steps'
import type { ChatMessage, ChatMode, ChatToolCall, ConversationScope } from './types'

interface Request {
  chatId: string
  /** The id of the message with the question. */
  questionId: string
  scope: ConversationScope
  mode: ChatMode
  /** Whether the document is in the list of the library. */
  isListed: boolean
}

export interface FinalAnswer {
  text: string
  /** Why the service ended the answer before it was complete. */
  earlyEnd?: Error
  /** The request was ended before the answer was complete. */
  isAborted?: boolean
  reasoning?: string
  toolCalls?: ChatToolCall[]
  sdkSessionId?: string
}

export class ChatRun {
  readonly chatId: string
  readonly questionId: string
  readonly scope: ConversationScope
  readonly mode: ChatMode
  readonly isListed: boolean
  /** To be checked after every await: a stopped question must not be sent, because the service would charge for it. */
  isStopped = false
  /** Whether nothing more of the answer may be stored. */
  isDiscarded = false
  /** The host's id for the stream of the answer. */
  streamId: string | undefined = undefined
  /** The answer as screens show it, or undefined until something has arrived. */
  answer: ChatMessage | undefined = undefined
  #latest: ChatMessage | undefined
  /** What has arrived of the reply, with the thinking that some models write in it. */
  #reply = ''

  constructor({ chatId, questionId, scope, mode, isListed }: Request) {
    this.chatId = chatId
    this.scope = scope
    this.mode = mode
    this.isListed = isListed
    this.questionId = questionId
    makeObservable(this, { answer: observableRef })
  }

  get hasText(): boolean {
    return Boolean(this.#latest?.content.trim())
  }

  // The following functions return whether the answer has changed. `show` makes the change visible.

  addText({ message, fullMessage }: Pick<ChatNotifications['chat:progress'], 'message' | 'fullMessage'>) {
    this.#reply = appendPiece(this.#reply, message, fullMessage)
    const { thinking, answer = '' } = splitThinking(this.#reply)
    return this.#change({ content: answer, ...(thinking && { reasoning: thinking }) })
  }

  addReasoning({
    delta,
    fullReasoning,
  }: Pick<ChatNotifications['chat:thinking'], 'delta' | 'fullReasoning'>) {
    return this.#change({ reasoning: appendPiece(this.#latest?.reasoning, delta, fullReasoning) })
  }

  addTasks(tasks: unknown) {
    const steps = mergeOfficialTaskSteps(this.#latest?.taskSteps ?? [], normalizeOfficialTaskSteps(tasks))
    return this.#change({ taskSteps: decorateTaskStepsForDisplay(steps) }) // updates the names of completed steps
  }

  /** Applies the final answer, unless its text is shorter than the text that has arrived. */
  applyFinal({ text, reasoning, toolCalls }: FinalAnswer) {
    if (text.length < (this.#latest?.content.length ?? 0) || !text) return
    this.#change({
      content: text,
      reasoning: reasoning?.trim() || this.#latest?.reasoning,
      toolCalls: toolCalls ?? this.#latest?.toolCalls,
    })
  }

  /** Marks the answer as complete, because the service has ended it or the user has stopped it. */
  complete() {
    if (this.#latest) this.#change({ isUnfinished: undefined })
  }

  show() {
    this.answer = this.#latest
  }

  isAbout = (messageId: string): boolean =>
    messageId === this.questionId || messageId === this.#latest?.messageId

  /** Returns the messages with the answer after its question, or undefined when the question was deleted. */
  placeIn(messages: readonly ChatMessage[]): readonly ChatMessage[] | undefined {
    const { answer } = this
    if (!answer) return messages
    const at = messages.findIndex(({ messageId }) => messageId === answer.messageId)
    if (at >= 0) return messages.with(at, answer)
    const question = messages.findIndex(({ messageId }) => messageId === this.questionId)
    return question < 0 ? undefined : messages.toSpliced(question + 1, 0, answer)
  }

  #change(fields: Partial<ChatMessage>): boolean {
    const latest: ChatMessage = this.#latest ?? {
      role: 'assistant',
      content: '',
      timestamp: new Date(),
      messageId: this.streamId || generatepid(),
      isUnfinished: true,
    }
    const keys = Object.keys(fields) as (keyof ChatMessage)[]
    if (keys.every((key) => (latest[key] || undefined) === (fields[key] || undefined))) return false
    this.#latest = { ...latest, ...fields }
    return true
  }
}

/** Each piece comes with the whole text so far, which is outdated when pieces arrive in the wrong order. */
const appendPiece = (text = '', piece = '', whole = ''): string =>
  whole && whole.length >= text.length ? whole : text + piece
