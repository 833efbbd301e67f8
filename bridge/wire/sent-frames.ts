// A socket dies with its page, and what the browser has not passed on by then is lost: of a list of several megabytes,
// most. So a page keeps what it has sent until the host's ack. When it unloads, it sends the rest through a function
// that the host has put into it, whose texts the browser still delivers. The frames are counted, so that the host takes
// each once and in order, by whichever way it comes first.
import type { Frame } from './encoding'

/** Longer texts take the browser more time, and very long ones break the DevTools pipe. */
const MAX_PART_CHARS = 1 << 14
/** Enough to keep the socket busy until the ack arrives. A character of a text frame counts as one byte. */
const MAX_UNACKED_BYTES = 1 << 22
const BASE64_CHUNK_BYTES = 24_576 // as many arguments as a function surely takes, and whole groups of three

/** "more": the frame goes on in the next text. */
export type PartKind = 'more' | 'text' | 'bytes'

/** Goes over the socket where it leaves out frames: the sequence of the next one. No frame begins like this. */
export const SEQUENCE_MARK = '#'

/** What a page sends while it has one socket. */
export class SentFrames {
  #unacked: Frame[] = []
  /** How many reach the host whatever happens. */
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
      // When another page takes its place, the browser no longer listens to this one; the socket still takes a little.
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
