import { encode, type Frame, GIVEN_UP, MOST_AT_ONCE } from './encoding'
import type { PageMessage } from './messages'
import { hasLongList, packInPieces, pause } from './pieces'

/** The way to the host. */
interface Way {
  send(frame: Frame): void
  /** Whether the host keeps up. What it hasn't heard yet takes memory here, in the browser and there. */
  readonly hasRoom: boolean
}

interface Waiting {
  message: PageMessage
  frames: Iterator<Frame, void>
}

/**
 * Sends in the order of the calls: a short list that replaces a long one must not overtake it. While a long list or many
 * bytes go out in pieces, all that comes later waits behind them.
 */
export class Outbox {
  #way: Way | undefined
  #waiting: Waiting[] = []
  #isRunning = false
  #hasLaterTurn = true

  /** `refuse` hears of a message that cannot be sent, when that shows only on its way. */
  constructor(private readonly refuse: (message: PageMessage, error: Error) => void) {}

  /** What was posted before there was a connection goes first. */
  connect(way: Way) {
    this.#way = way
    this.goOn()
  }

  disconnect() {
    this.#way = undefined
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

  /**
   * Throws at once what cannot be sent, long lists apart. Long lists and many bytes are read as they go out, so their
   * sender must leave them as they are until the answer; all else may change at once.
   */
  post(message: PageMessage) {
    if (hasLongList(message)) this.#waiting.push({ message, frames: framesOf(packInPieces(message)) })
    else {
      const frames = encode(message)
      const isLarge = frames.length > MOST_AT_ONCE
      if (this.#way && !this.#waiting.length && !isLarge) {
        for (const frame of frames) this.#way.send(frame)
        return
      }
      this.#waiting.push({ message, frames: (isLarge ? frames : frames.map(copy)).values() })
    }
    if (this.#hasLaterTurn) this.goOn()
    else this.#sendAll()
  }

  /** Sends what waits, bit by bit, for as long as there is room. */
  async goOn() {
    if (this.#isRunning) return
    this.#isRunning = true
    while (this.#way?.hasRoom && this.#sendNext()) await pause()
    this.#isRunning = false
  }

  #sendAll() {
    while (this.#sendNext());
  }

  /** Whether there may be more. */
  #sendNext(): boolean {
    const [first] = this.#waiting
    if (!first || !this.#way) return false
    try {
      const { value: frame, done } = first.frames.next()
      if (done) this.#waiting.shift()
      else if (frame.length) this.#way.send(frame)
      else throw new Error('Bytes were taken away before they were sent') // as posting them to a worker does
    } catch (error) {
      this.#waiting.shift()
      this.#way.send(GIVEN_UP)
      this.refuse(first.message, error as Error)
    }
    return true
  }
}

function* framesOf(pieces: Iterable<Frame[]>): Generator<Frame, void> {
  for (const frames of pieces) yield* frames
}

const copy = (frame: Frame) => (typeof frame === 'string' ? frame : frame.slice())
