import { type PartKind, PLACE_MARK } from '../../../bridge/wire/sent-frames'

type Frame = string | Uint8Array // the host's buffers, too

/** What a page sends while it has one socket, by the socket and as last words: each frame once, in order. */
export class HeardFrames {
  #count = 0
  #nextBySocket = 0
  /** Frames that have overtaken others, by their places. */
  readonly #early = new Map<number, Frame>()
  /** The beginning of a frame that comes in several texts. */
  #begun = ''

  constructor(private readonly take: (frame: Frame) => void) {}

  get count() {
    return this.#count
  }

  hearBySocket(frame: Frame) {
    const isMark = typeof frame === 'string' && frame.startsWith(PLACE_MARK)
    if (isMark) this.#nextBySocket = Number(frame.slice(PLACE_MARK.length))
    else this.#hear(frame, this.#nextBySocket++)
  }

  hearLastWords(text: string) {
    const [place, kind] = text.split(' ', 2) as [string, PartKind]
    const all = this.#begun + text.slice(place.length + kind.length + 2)
    this.#begun = kind === 'more' ? all : ''
    if (kind !== 'more') this.#hear(kind === 'text' ? all : fromBase64(all), Number(place))
  }

  #hear(frame: Frame, place: number) {
    if (place < this.#count) return
    this.#early.set(place, frame)
    for (let next = this.#early.get(this.#count); next !== undefined; next = this.#early.get(this.#count)) {
      this.#early.delete(this.#count++)
      this.take(next)
    }
  }
}

const fromBase64 = (text: string) => new Uint8Array(Buffer.from(text, 'base64'))
