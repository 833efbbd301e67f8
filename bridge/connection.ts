// The page's end of the wire: requests with their answers, one-way messages, and pushes in the order of their arrival.
import { Decoder } from './wire/encoding'
import type { HostMessage, PageMessage } from './wire/messages'
import { Outbox } from './wire/outbox'
import { PieceJoiner } from './wire/pieces'
import { SentFrames } from './wire/sent-frames'

type Listener = (payload: unknown) => void

const LEAVING_MS = 1000 // a page that is still there by then stays: its user has chosen an outside link, for instance

export interface Connection {
  request(name: string, args: unknown[]): Promise<unknown>
  send(name: string, payload: unknown): void
  /** Answers a function that ends the listening. */
  on(stream: string, listener: Listener): () => void
}

export class SocketConnection implements Connection {
  #socket: WebSocket | undefined
  #sent: SentFrames | undefined
  #staying: ReturnType<typeof setTimeout> | undefined
  readonly #outbox = new Outbox((message, error) => {
    if (message.kind === 'request') this.#settle(message.id)?.reject(error)
  })
  #nextId = 1
  readonly #waiting = new Map<number, { resolve(answer: unknown): void; reject(error: Error): void }>()
  readonly #listeners = new Map<string, Set<Listener>>()

  /** What `sayLastWords` takes reaches the host even when the page is gone a moment later. */
  constructor(
    private readonly address: string,
    private readonly sayLastWords: (text: string) => void,
  ) {
    this.#open()
    // The first has all the time it needs, but not every way of closing brings it; the second has half a second.
    for (const event of ['beforeunload', 'pagehide'])
      globalThis.addEventListener?.(event, () => this.#leave())
  }

  request(name: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = this.#nextId++
      this.#post({ kind: 'request', id, name, args }) // throws what cannot be sent, which rejects
      this.#waiting.set(id, { resolve, reject })
    })
  }

  send(name: string, payload: unknown) {
    this.#post({ kind: 'send', name, payload })
  }

  on(stream: string, listener: Listener) {
    const listeners = this.#listeners.get(stream) ?? new Set()
    this.#listeners.set(stream, listeners.add(listener))
    return () => {
      listeners.delete(listener)
    }
  }

  #open() {
    const socket = new WebSocket(this.address)
    socket.binaryType = 'arraybuffer'
    const sent = new SentFrames((frame) => socket.send(frame), this.sayLastWords)
    socket.onopen = () => {
      this.#sent = sent
      this.#outbox.connect(sent)
    }
    const joiner = new PieceJoiner<HostMessage>((message) => {
      if (message.kind !== 'heard') return this.#receive(message)
      sent.noteHeard(message.count)
      this.#outbox.goOn()
    })
    const decoder = new Decoder((message) => joiner.take(message))
    socket.onmessage = ({ data }) => decoder.take(typeof data === 'string' ? data : new Uint8Array(data))
    socket.onclose = () => this.#lose()
    this.#socket = socket
  }

  /** All goes out at once, also what the page's own listeners send after this. */
  #leave() {
    this.#sent?.leave()
    this.#outbox.hurry()
    clearTimeout(this.#staying)
    this.#staying = setTimeout(() => {
      this.#sent?.stay()
      this.#outbox.calmDown()
    }, LEAVING_MS)
  }

  #post(message: PageMessage) {
    if (!this.#socket) this.#open()
    this.#outbox.post(message)
  }

  /** The next message opens a new socket; whether the host has done what was asked meanwhile, nobody knows. */
  #lose() {
    this.#socket = undefined
    this.#sent = undefined
    this.#outbox.disconnect()
    for (const { reject } of this.#waiting.values()) reject(new Error('The connection to the host was lost'))
    this.#waiting.clear()
  }

  #receive(message: Exclude<HostMessage, { kind: 'heard' }>) {
    if (message.kind === 'push') {
      for (const listener of [...(this.#listeners.get(message.name) ?? [])]) {
        try {
          listener(message.payload)
        } catch (error) {
          // One broken listener must not keep the others from hearing; the window reports it as any uncaught error.
          reportError(error)
        }
      }
      return
    }
    const waiting = this.#settle(message.id)
    if (message.kind === 'answer') waiting?.resolve(message.answer)
    else waiting?.reject(new Error(message.message))
  }

  #settle(id: number) {
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    return waiting
  }
}
