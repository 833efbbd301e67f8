// A socket dies with its page, and what the browser has not passed on by then is lost: of a list of several megabytes,
// most. So a page keeps what it has sent until the host has heard it. When it leaves, it says the rest through a function
// that the host has put into it, whose texts the browser still delivers. The frames are counted, so that the host takes
// each once and in order, by whichever way it comes first.
import type { Frame } from './encoding'

/** Letters. Longer texts take the browser more time, and very long ones break the way. */
const LONGEST_PART = 1 << 14
/** Bytes or letters. Enough to keep the way busy while the host answers. */
const MOST_UNHEARD = 1 << 22
const BYTES_AT_ONCE = 24_576 // as many arguments as a function surely takes, and whole groups of three

/** "more": the frame goes on in the next text. */
export type PartKind = 'more' | 'text' | 'bytes'

/** Goes over the socket where it leaves out frames: the place of the next one. No frame begins like this. */
export const PLACE_MARK = '#'

/** What a page sends while it has one socket. */
export class SentFrames {
  #unheard: Frame[] = []
  /** How many reach the host whatever happens. */
  #safeCount = 0
  #unheardLength = 0
  #isLeaving = false

  constructor(
    private readonly sendBySocket: (frame: Frame) => void,
    private readonly say: (text: string) => void,
  ) {}

  get hasRoom() {
    return this.#unheardLength < MOST_UNHEARD
  }

  send(frame: Frame) {
    this.#unheard.push(frame)
    this.#unheardLength += frame.length
    if (this.#isLeaving) this.#sayUnheard()
    else this.sendBySocket(frame)
  }

  noteHeard(count: number) {
    if (count <= this.#safeCount) return
    for (const { length } of this.#unheard.splice(0, count - this.#safeCount)) this.#unheardLength -= length
    this.#safeCount = count
  }

  leave() {
    this.#isLeaving = true
    this.#sayUnheard()
  }

  stay() {
    this.#isLeaving = false
    this.sendBySocket(PLACE_MARK + this.#safeCount)
  }

  #sayUnheard() {
    this.#unheardLength = 0
    for (const frame of this.#unheard.splice(0)) {
      const place = this.#safeCount++
      this.#say(frame, place)
      if (frame.length > LONGEST_PART) continue
      // When another page takes its place, the browser no longer listens to this one; the socket still takes a little.
      this.sendBySocket(PLACE_MARK + place)
      this.sendBySocket(frame)
    }
  }

  #say(frame: Frame, place: number) {
    const [kind, text]: [PartKind, string] =
      typeof frame === 'string' ? ['text', frame] : ['bytes', toBase64(frame)]
    let start = 0
    for (; text.length - start > LONGEST_PART; start += LONGEST_PART) {
      this.say(`${place} more ${text.slice(start, start + LONGEST_PART)}`)
    }
    this.say(`${place} ${kind} ${text.slice(start)}`)
  }
}

function toBase64(bytes: Uint8Array): string {
  const parts: string[] = []
  for (let start = 0; start < bytes.length; start += BYTES_AT_ONCE) {
    parts.push(btoa(String.fromCharCode(...bytes.subarray(start, start + BYTES_AT_ONCE))))
  }
  return parts.join('')
}
