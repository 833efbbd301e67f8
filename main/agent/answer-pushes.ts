import type { ChatNotifications } from '../../bridge/ai'
import { notify } from '../host'
import type { AppWindow } from '../platform'

/** Each push carries the whole text, and quick models send hundreds of pieces a second. Nobody sees 20 ms. */
const PUSH_INTERVAL_MS = 20

/** Tells the window how an answer grows. */
export class AnswerPushes {
  #text = ''
  #pending = ''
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
    this.#pending += piece
    if (this.#timer) return
    this.flush() // The first piece after a pause is sent at once, so slow models get no extra delay.
    this.#timer = setTimeout(() => this.#flushDelayed(), PUSH_INTERVAL_MS)
  }

  flush() {
    const message = this.#pending
    this.drop()
    if (!message || this.window.isClosed) return
    notify(this.window, 'chat:progress', { ...this.answer, message, fullMessage: this.#text })
  }

  #flushDelayed() {
    this.#timer = undefined
    if (this.#pending) this.add('')
  }

  /** What has not been pushed yet never will be. */
  drop() {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#pending = ''
  }
}
