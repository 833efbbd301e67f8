import { WebSocket } from 'ws'
import { encode, type Frame, MAX_FRAMES_PER_TICK } from '../../../bridge/wire/encoding'
import type { HostMessage } from '../../../bridge/wire/messages'
import { hasLongList, packInPieces, pause } from '../../../bridge/wire/pieces'

/** What the host says over one socket. */
export class PageSender {
  #lastBytes: Promise<void> = Promise.resolve()

  constructor(private readonly socket: WebSocket) {}

  get isOpen() {
    return this.socket.readyState === WebSocket.OPEN
  }

  /** In the order of the calls. Throws what cannot cross the bridge, as `answer` does. */
  send(message: HostMessage) {
    this.#sendFrames(encode(message))
  }

  /** A long list and many bytes take their time, and let pushes and shorter answers pass by. */
  async answer(message: HostMessage) {
    if (hasLongList(message)) return this.#sendWithBackpressure(packInPieces(message))
    const frames = encode(message)
    if (frames.length <= MAX_FRAMES_PER_TICK) return this.#sendFrames(frames)
    // One after the other: the page takes bytes for those of the last message that has begun.
    this.#lastBytes = this.#lastBytes.then(() => this.#sendWithBackpressure(frames.map((frame) => [frame])))
    return this.#lastBytes
  }

  /** What the page can't take yet would pile up, and be copied at one stroke. */
  async #sendWithBackpressure(steps: Iterable<Frame[]>) {
    for (const frames of steps) {
      await this.#sendFrames(frames)
      await pause()
    }
  }

  /** Resolves when they are on their way. A page that has gone meanwhile needs no answer. */
  async #sendFrames(frames: Frame[]) {
    if (!this.isOpen) return
    await Promise.all(frames.map((frame) => new Promise((sent) => this.socket.send(frame, sent))))
  }
}
