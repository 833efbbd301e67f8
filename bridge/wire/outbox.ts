import { ABORT_FRAME, encode, type Frame, MAX_FRAMES_PER_TICK } from './encoding'
import type { PageMessage } from './messages'
import { hasHeavyList, hasLongList, packInPieces, pause } from './pieces'

/**
 * Sending a longer text takes as long as encoding it. Doing both in one task would delay a keystroke by several frames.
 */
const MAX_TEXT_CHARS_PER_TICK = 1 << 18

interface Transport {
  send(frame: Frame): void
  /** Whether more may be sent. Frames without an ack take up memory in the page, the browser and the host. */
  readonly hasRoom: boolean
}

interface QueuedMessage {
  message: PageMessage
  frames: Iterator<Frame, void>
}

/**
 * Sends messages in the order of the calls, so that a short list can't overtake the long one that it replaces. While a
 * long list or many bytes are sent in pieces, all later messages wait.
 */
export class Outbox {
  #transport: Transport | undefined
  #queue: QueuedMessage[] = []
  #isDraining = false
  #canDefer = true

  /** `onSendError` is called for a queued message that can't be sent. */
  constructor(private readonly onSendError: (message: PageMessage, error: Error) => void) {}

  /** Messages that were posted before are sent first. */
  connect(transport: Transport) {
    this.#transport = transport
    this.drain()
  }

  disconnect() {
    this.#transport = undefined
    this.#queue = []
  }

  /** Sends everything at once, and all later messages too, because the page is closing. */
  flush() {
    this.#canDefer = false
    this.#sendAll()
  }

  /** Ends the effect of `flush`, when the page hasn't closed after all. */
  resume() {
    this.#canDefer = true
  }

  /**
   * Throws for data that can't be sent, except in long lists. Long lists and many bytes are read while they are sent,
   * so the caller must not change them until the answer arrives. All other data may be changed at once.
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

  /** Sends the queued frames one by one, as long as there is room. */
  async drain() {
    if (this.#isDraining) return
    this.#isDraining = true
    while (this.#transport?.hasRoom && this.#sendNext()) await pause()
    this.#isDraining = false
  }

  #sendAll() {
    while (this.#sendNext());
  }

  /** Returns whether there may be more to send. */
  #sendNext(): boolean {
    const [first] = this.#queue
    if (!first || !this.#transport) return false
    try {
      const { value: frame, done } = first.frames.next()
      if (done) this.#queue.shift()
      else if (frame.length) this.#transport.send(frame)
      else throw new Error('Bytes were taken away before they were sent') // Posting them to a worker does this.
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
