import type { ChatNotifications } from '../../bridge/ai'
import { notify } from '../host'
import type { AppWindow } from '../platform'

/** Each push carries the whole text, and quick models send hundreds of pieces a second. Nobody sees 20 ms. */
const PUSH_INTERVAL_MS = 20

/** Tells the window how an answer grows. */
export class AnswerPushes {
  #text = ''
  #waiting = ''
  #timer: NodeJS.Timeout | undefined

  constructor(
    private readonly window: AppWindow,
    private readonly answer: Pick<ChatNotifications['chat:progress'], 'chatId' | 'scene' | 'messageId'>,
  ) {}

  get text(): string {
    return this.#text
  }

  add(piece: string) {
    this.#text += piece
    this.#waiting += piece
    if (this.#timer) return
    this.flush() // the words of a slow model wait for nothing
    this.#timer = setTimeout(() => this.#goOn(), PUSH_INTERVAL_MS)
  }

  flush() {
    const message = this.#waiting
    this.drop()
    if (!message || this.window.isClosed) return
    notify(this.window, 'chat:progress', { ...this.answer, message, fullMessage: this.#text })
  }

  #goOn() {
    this.#timer = undefined
    if (this.#waiting) this.add('')
  }

  /** What has not been pushed yet never will be. */
  drop() {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#waiting = ''
  }
}
