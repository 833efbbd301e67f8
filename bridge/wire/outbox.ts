import { ABORT_FRAME, encode, type Frame, MAX_FRAMES_PER_TICK } from './encoding'
import type { PageMessage } from './messages'
import { hasHeavyList, hasLongList, packInPieces, pause } from './pieces'

/** Sending a longer text takes as long as encoding it. Both in one task would delay a key by several frames. */
const MAX_TEXT_CHARS_PER_TICK = 1 << 18

interface Transport {
  send(frame: Frame): void
  /** Whether the host keeps up. Frames without an ack take memory here, in the browser and there. */
  readonly hasRoom: boolean
}

interface QueuedMessage {
  message: PageMessage
  frames: Iterator<Frame, void>
}

/**
 * Sends in the order of the calls: a short list that replaces a long one must not overtake it. While a long list or many
 * bytes go out in pieces, all that comes later waits behind them.
 */
export class Outbox {
  #transport: Transport | undefined
  #queue: QueuedMessage[] = []
  #isDraining = false
  #canDefer = true

  /** `onSendError` is called for a queued message that turns out to be unsendable. */
  constructor(private readonly onSendError: (message: PageMessage, error: Error) => void) {}

  /** What was posted before there was a connection goes first. */
  connect(transport: Transport) {
    this.#transport = transport
    this.drain()
  }

  disconnect() {
    this.#transport = undefined
    this.#queue = []
  }

  /** The page is going away: everything goes out at once, now and from now on. */
  flush() {
    this.#canDefer = false
    this.#sendAll()
  }

  /** The page has come back after all. */
  resume() {
    this.#canDefer = true
  }

  /**
   * Throws at once what cannot be sent, long lists apart. Long lists and many bytes are read as they go out, so their
   * sender must leave them as they are until the answer; all else may change at once.
   */
  post(message: PageMessage) {
    if (hasLongList(message)) this.#queue.push({ message, frames: framesOf(packInPieces(message)) })
    else {
      const isHeavy = hasHeavyList(message)
      const frames = isHeavy ? [...packInPieces(message)].flat() : encode(message)
      const hasManyBytes = frames.filter((frame) => typeof frame !== 'string').length >= MAX_FRAMES_PER_TICK
      const hasLongText = isHeavy || (frames[0]?.length ?? 0) > MAX_TEXT_CHARS_PER_TICK
      if (this.#transport && !this.#queue.length && !hasManyBytes && !hasLongText) {
        for (const frame of frames) this.#transport.send(frame)
        return
      }
      this.#queue.push({ message, frames: (hasManyBytes ? frames : frames.map(copy)).values() })
      if (hasLongText && this.#canDefer) return void pause().then(() => this.drain())
    }
    if (this.#canDefer) this.drain()
    else this.#sendAll()
  }

  /** Sends what waits, bit by bit, for as long as there is room. */
  async drain() {
    if (this.#isDraining) return
    this.#isDraining = true
    while (this.#transport?.hasRoom && this.#sendNext()) await pause()
    this.#isDraining = false
  }

  #sendAll() {
    while (this.#sendNext());
  }

  /** Whether there may be more. */
  #sendNext(): boolean {
    const [first] = this.#queue
    if (!first || !this.#transport) return false
    try {
      const { value: frame, done } = first.frames.next()
      if (done) this.#queue.shift()
      else if (frame.length) this.#transport.send(frame)
      else throw new Error('Bytes were taken away before they were sent') // as posting them to a worker does
    } catch (error) {
      this.#queue.shift()
      this.#transport.send(ABORT_FRAME)
      this.onSendError(first.message, error as Error)
    }
    return true
  }
}

function* framesOf(pieces: Iterable<Frame[]>): Generator<Frame, void> {
  for (const frames of pieces) yield* frames
}

const copy = (frame: Frame) => (typeof frame === 'string' ? frame : frame.slice())
