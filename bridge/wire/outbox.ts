import { encode, type Frame } from './encoding'
import type { PageMessage } from './messages'
import { hasLongList, packInPieces, pause } from './pieces'

type Send = (frame: Frame) => void

interface Waiting {
  message: PageMessage
  steps: Iterator<Frame[], void>
}

/**
 * Sends in the order of the calls: a short list that replaces a long one must not overtake it. While a long list goes
 * out in pieces, all that comes later waits behind it.
 */
export class Outbox {
  #send: Send | undefined
  #waiting: Waiting[] = []
  #isRunning = false
  #hasLaterTurn = true

  /** `refuse` hears of a long list that turns out to hold what cannot be sent. */
  constructor(private readonly refuse: (message: PageMessage, error: Error) => void) {}

  /** What was posted before there was a connection goes first. */
  connect(send: Send) {
    this.#send = send
    this.#run()
  }

  disconnect() {
    this.#send = undefined
    this.#waiting = []
  }

  /** The page is going away: everything goes out at once, now and from now on. */
  hurry() {
    this.#hasLaterTurn = false
    this.#sendAll()
  }

  /** The page has come back after all. */
  calmDown() {
    this.#hasLaterTurn = true
  }

  /** Throws at once what cannot be sent, long lists apart. */
  post(message: PageMessage) {
    if (hasLongList(message)) this.#waiting.push({ message, steps: packInPieces(message) })
    else {
      // Packed at once, since the sender may change the message afterwards.
      const frames = encode(message)
      if (this.#send && !this.#waiting.length) return frames.forEach(this.#send)
      this.#waiting.push({ message, steps: [structuredClone(frames)].values() })
    }
    if (this.#hasLaterTurn) this.#run()
    else this.#sendAll()
  }

  async #run() {
    if (this.#isRunning) return
    this.#isRunning = true
    while (this.#sendNext()) await pause()
    this.#isRunning = false
  }

  #sendAll() {
    while (this.#sendNext());
  }

  /** Whether there may be more. */
  #sendNext(): boolean {
    const [first] = this.#waiting
    if (!first || !this.#send) return false
    try {
      const { value, done } = first.steps.next()
      if (done) this.#waiting.shift()
      else value.forEach(this.#send)
    } catch (error) {
      this.#waiting.shift()
      this.refuse(first.message, error as Error)
    }
    return true
  }
}
