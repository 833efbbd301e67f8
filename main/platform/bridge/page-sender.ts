import { WebSocket } from 'ws'
import { encode, type Frame, MAX_FRAMES_PER_TICK } from '../../../bridge/wire/encoding'
import type { HostMessage } from '../../../bridge/wire/messages'
import { hasLongList, packInPieces, pause } from '../../../bridge/wire/pieces'

/** Sends the host's messages over one socket. */
export class PageSender {
  #lastBytes: Promise<void> = Promise.resolve()

  constructor(private readonly socket: WebSocket) {}

  get isOpen() {
    return this.socket.readyState === WebSocket.OPEN
  }

  /** Messages are sent in the order of the calls. Throws for values that can't be sent, as `answer` does. */
  send(message: HostMessage) {
    this.#sendFrames(encode(message))
  }

  /** Sends long lists and many bytes in steps, so that pushes and shorter answers can be sent in between. */
  async answer(message: HostMessage) {
    if (hasLongList(message)) return this.#sendWithBackpressure(packInPieces(message))
    const frames = encode(message)
    if (frames.length <= MAX_FRAMES_PER_TICK) return this.#sendFrames(frames)
    // These answers are sent one after another, because the page adds bytes to the message that has begun last.
    this.#lastBytes = this.#lastBytes.then(() => this.#sendWithBackpressure(frames.map((frame) => [frame])))
    return this.#lastBytes
  }

  /** Waits after each step. Otherwise data that the page can't take yet would pile up, and be copied in one tick. */
  async #sendWithBackpressure(steps: Iterable<Frame[]>) {
    for (const frames of steps) {
      await this.#sendFrames(frames)
      await pause()
    }
  }

  /** Resolves when the frames are sent. Does nothing when the page has closed. */
  async #sendFrames(frames: Frame[]) {
    if (!this.isOpen) return
    await Promise.all(frames.map((frame) => new Promise((sent) => this.socket.send(frame, sent))))
  }
}
