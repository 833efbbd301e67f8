/**
 * Fast models send hundreds of pieces a second, and each push carries the whole text. A delay of 20 ms is invisible.
 */
const PUSH_INTERVAL_MS = 20

/**
 * Pushes an answer to a window while it is streamed. Pieces that arrive in quick succession are joined into one push.
 */
export class AnswerPushes {
  #text = ''
  #pending = ''
  #timer: NodeJS.Timeout | undefined

  /** `message` is the text since the last push, `fullMessage` all text so far. */
  constructor(private readonly send: (progress: { message: string; fullMessage: string }) => void) {}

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
    if (message) this.send({ message, fullMessage: this.#text })
  }

  #flushDelayed() {
    this.#timer = undefined
    if (this.#pending) this.add('')
  }

  /** Discards the text that has not been pushed yet. */
  drop() {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#pending = ''
  }
}
