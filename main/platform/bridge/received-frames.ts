import { type PartKind, SEQUENCE_MARK } from '../../../bridge/wire/sent-frames'

type Frame = string | Uint8Array

/** Combines the frames that a page sends over its socket and as unload messages. Passes each on once and in order. */
export class ReceivedFrames {
  #count = 0
  #nextBySocket = 0
  /** Frames that arrived before earlier ones, by their places in the sequence. */
  readonly #outOfOrder = new Map<number, Frame>()
  /** The beginning of a frame that arrives in several texts. */
  #partialFrame = ''

  constructor(private readonly take: (frame: Frame) => void) {}

  get count() {
    return this.#count
  }

  receiveFromSocket(frame: Frame) {
    const isMark = typeof frame === 'string' && frame.startsWith(SEQUENCE_MARK)
    if (isMark) this.#nextBySocket = Number(frame.slice(SEQUENCE_MARK.length))
    else this.#receive(frame, this.#nextBySocket++)
  }

  receiveUnloadMessage(text: string) {
    const [place, kind] = text.split(' ', 2) as [string, PartKind]
    const all = this.#partialFrame + text.slice(place.length + kind.length + 2)
    this.#partialFrame = kind === 'more' ? all : ''
    if (kind !== 'more') this.#receive(kind === 'text' ? all : fromBase64(all), Number(place))
  }

  #receive(frame: Frame, place: number) {
    if (place < this.#count) return
    this.#outOfOrder.set(place, frame)
    for (
      let next = this.#outOfOrder.get(this.#count);
      next !== undefined;
      next = this.#outOfOrder.get(this.#count)
    ) {
      this.#outOfOrder.delete(this.#count++)
      this.take(next)
    }
  }
}

const fromBase64 = (text: string) => new Uint8Array(Buffer.from(text, 'base64'))
