// One question on its way to its answer.
import { makeObservable, observableRef } from 'mobx'
import type { ChatNotifications } from '../../bridge/ai'
import { generatepid } from '../common/ids'
import { decorateTaskStepsForDisplay } from './steps/display-names'
import { mergeOfficialTaskSteps, normalizeOfficialTaskSteps } from './steps/task-steps'
import type { ChatMessage, ChatMode, ChatToolCall, ConversationScope } from './types'

interface Request {
  chatId: string
  /** The message that asks. */
  questionId: string
  scope: ConversationScope
  mode: ChatMode
  /** The document stands in the library. */
  isListed: boolean
}

export interface FinalAnswer {
  text: string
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
  /** Looked at after every wait: a stopped question must not be sent, and not be paid. */
  isStopped = false
  /** Nothing of it may be written any more. */
  isDiscarded = false
  /** How the host names the stream of the answer. */
  streamId: string | undefined = undefined
  /** What screens show of the answer; absent until something has come. */
  answer: ChatMessage | undefined = undefined
  #latest: ChatMessage | undefined

  constructor({ chatId, questionId, scope, mode, isListed }: Request) {
    this.chatId = chatId
    this.scope = scope
    this.mode = mode
    this.isListed = isListed
    this.questionId = questionId
    makeObservable(this, { answer: observableRef })
  }

  // These answer whether anything has changed. `show` makes it visible.

  addText({ message, fullMessage }: Pick<ChatNotifications['chat:progress'], 'message' | 'fullMessage'>) {
    return this.#change({ content: grown(this.#latest?.content, message, fullMessage) })
  }

  addReasoning({
    delta,
    fullReasoning,
  }: Pick<ChatNotifications['chat:thinking'], 'delta' | 'fullReasoning'>) {
    return this.#change({ reasoning: grown(this.#latest?.reasoning, delta, fullReasoning) })
  }

  addTasks(tasks: unknown) {
    const steps = mergeOfficialTaskSteps(this.#latest?.taskSteps ?? [], normalizeOfficialTaskSteps(tasks))
    return this.#change({ taskSteps: decorateTaskStepsForDisplay(steps) }) // what is done says so from now on
  }

  /** A final text that is shorter than what has come does not replace it. */
  settle({ text, reasoning, toolCalls }: FinalAnswer) {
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

  /** The answer stands behind its question. Nothing when one of the two was deleted. */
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

/** Each piece comes with the whole text so far, which may be behind when pieces overtake each other. */
const grown = (text = '', piece = '', whole = ''): string =>
  whole && whole.length >= text.length ? whole : text + piece
