/** Each push carries the whole text, and quick models send hundreds of pieces a second. Nobody sees 20 ms. */
const PUSH_INTERVAL_MS = 20

/** Tells a window how an answer grows. Pieces that arrive in quick succession are joined into one push. */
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

  /** What has not been pushed yet never will be. */
  drop() {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#pending = ''
  }
}
