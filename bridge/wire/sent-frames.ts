// A socket closes with its page. Data that the browser has not passed on by then is lost, which would be most of a list
// of several megabytes. So a page keeps each frame until the host acknowledges it. When the page unloads, it sends the
// remaining frames through a function that the host has put into the page, because the browser still delivers the texts
// of its calls. The frames are numbered, so that the host takes each of them once and in order, whichever way it
// arrives first.
import type { Frame } from './encoding'

/** Longer texts take the browser more time, and very long ones break the DevTools pipe. */
const MAX_PART_CHARS = 1 << 14
/** This is enough to keep the socket busy until the ack arrives. A character of a text frame counts as one byte. */
const MAX_UNACKED_BYTES = 1 << 22
// A function can take this many arguments in every browser. The number is a multiple of three, so that the encoded
// parts can be joined.
const BASE64_CHUNK_BYTES = 24_576

/** "more" means that the frame continues in the next text. */
export type PartKind = 'more' | 'text' | 'bytes'

/**
 * Begins a text that is sent over the socket when frames are skipped there. The number of the next frame follows. No
 * frame begins with this character.
 */
export const SEQUENCE_MARK = '#'

/** The frames that a page sends over one socket. */
export class SentFrames {
  #unacked: Frame[] = []
  /** The number of frames that are sure to reach the host. */
  #ackedCount = 0
  #unackedBytes = 0
  #isUnloading = false

  constructor(
    private readonly sendBySocket: (frame: Frame) => void,
    private readonly sendByBinding: (text: string) => void,
  ) {}

  get hasRoom() {
    return this.#unackedBytes < MAX_UNACKED_BYTES
  }

  send(frame: Frame) {
    this.#unacked.push(frame)
    this.#unackedBytes += frame.length
    if (this.#isUnloading) this.#flushUnacked()
    else this.sendBySocket(frame)
  }

  ack(count: number) {
    if (count <= this.#ackedCount) return
    for (const { length } of this.#unacked.splice(0, count - this.#ackedCount)) this.#unackedBytes -= length
    this.#ackedCount = count
  }

  beginUnload() {
    this.#isUnloading = true
    this.#flushUnacked()
  }

  cancelUnload() {
    this.#isUnloading = false
    this.sendBySocket(SEQUENCE_MARK + this.#ackedCount)
  }

  #flushUnacked() {
    this.#unackedBytes = 0
    for (const frame of this.#unacked.splice(0)) {
      const sequence = this.#ackedCount++
      this.#sendInParts(frame, sequence)
      if (frame.length > MAX_PART_CHARS) continue
      // When another page replaces this one, the browser no longer delivers its calls, but the socket still accepts a
      // little.
      this.sendBySocket(SEQUENCE_MARK + sequence)
      this.sendBySocket(frame)
    }
  }

  #sendInParts(frame: Frame, sequence: number) {
    const [kind, text]: [PartKind, string] =
      typeof frame === 'string' ? ['text', frame] : ['bytes', toBase64(frame)]
    let start = 0
    for (; text.length - start > MAX_PART_CHARS; start += MAX_PART_CHARS) {
      this.sendByBinding(`${sequence} more ${text.slice(start, start + MAX_PART_CHARS)}`)
    }
    this.sendByBinding(`${sequence} ${kind} ${text.slice(start)}`)
  }
}

function toBase64(bytes: Uint8Array): string {
  const parts: string[] = []
  for (let start = 0; start < bytes.length; start += BASE64_CHUNK_BYTES) {
    parts.push(btoa(String.fromCharCode(...bytes.subarray(start, start + BASE64_CHUNK_BYTES))))
  }
  return parts.join('')
}
