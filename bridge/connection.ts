// The page's end of the wire: requests with their answers, one-way messages, and pushes in the order of their arrival.
import { Emitter } from '../base/emitter'
import { restoreError } from '../base/errors/coded-error'
import { Decoder } from './wire/encoding'
import type { HostMessage, PageMessage } from './wire/messages'
import { Outbox } from './wire/outbox'
import { PieceJoiner } from './wire/pieces'
import { SentFrames } from './wire/sent-frames'

type Push = Extract<HostMessage, { kind: 'push' }>
type Listener = (payload: unknown) => void

/** An answer that nobody has asked for by then may be out of date. */
const AHEAD_MS = 5000
const UNLOAD_GRACE_MS = 1000 // a page that is still there by then stays: its user has chosen an outside link, for instance

export interface Connection {
  request(name: string, args: unknown[]): Promise<unknown>
  send(name: string, payload: unknown): void
  /**
   * Sends requests before they are made: the first one of each name gets the answer. Pushes wait until the page makes a
   * request itself, for it may not listen before.
   */
  requestAhead(names: readonly string[]): void
  /** Returns a function that ends the listening. */
  on(stream: string, listener: Listener): () => void
}

export class SocketConnection implements Connection {
  #socket: WebSocket | undefined
  #sent: SentFrames | undefined
  #resumeTimer: ReturnType<typeof setTimeout> | undefined
  readonly #outbox = new Outbox((message, error) => {
    if (message.kind === 'request') this.#settle(message.id)?.reject(error)
  })
  #nextId = 1
  readonly #waiting = new Map<number, { resolve(answer: unknown): void; reject(error: Error): void }>()
  readonly #answersAhead = new Map<string, Promise<unknown>>()
  #heldPushes: Push[] | undefined
  /** A listener that throws is reported like any uncaught error, and the other listeners still run. */
  readonly #pushes = new Emitter<Record<string, unknown>>((error) => reportError(error))

  /** What `sendUnloadMessage` takes reaches the host even when the page is gone a moment later. */
  constructor(
    private readonly address: string,
    private readonly sendUnloadMessage: (text: string) => void,
  ) {
    this.#open()
    // The first has all the time it needs, but not every way of closing brings it; the second has half a second.
    for (const event of ['beforeunload', 'pagehide'])
      globalThis.addEventListener?.(event, () => this.#beginUnload())
  }

  requestAhead(names: readonly string[]) {
    this.#heldPushes = []
    for (const name of names) {
      const answer = this.#ask(name, [])
      answer.catch(() => {}) // whoever makes the request hears of it
      this.#answersAhead.set(name, answer)
    }
    setTimeout(() => this.#answersAhead.clear(), AHEAD_MS)
  }

  request(name: string, args: unknown[]): Promise<unknown> {
    // Whoever else begins at the same moment shall listen as well.
    if (this.#heldPushes) setTimeout(() => this.#releasePushes())
    const ahead = args.length ? undefined : this.#answersAhead.get(name)
    if (!ahead) return this.#ask(name, args)
    this.#answersAhead.delete(name)
    return ahead
  }

  #ask(name: string, args: unknown[]): Promise<unknown> {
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
    return this.#pushes.on(stream, listener)
  }

  #open() {
    const socket = new WebSocket(this.address)
    socket.binaryType = 'arraybuffer'
    const sent = new SentFrames((frame) => socket.send(frame), this.sendUnloadMessage)
    socket.onopen = () => {
      this.#sent = sent
      this.#outbox.connect(sent)
    }
    const joiner = new PieceJoiner<HostMessage>((message) => {
      if (message.kind !== 'ack') return this.#receive(message)
      sent.ack(message.count)
      this.#outbox.drain()
    })
    const decoder = new Decoder((message) => joiner.take(message))
    socket.onmessage = ({ data }) => decoder.take(typeof data === 'string' ? data : new Uint8Array(data))
    socket.onclose = () => this.#lose()
    this.#socket = socket
  }

  /** All goes out at once, also what the page's own listeners send after this. */
  #beginUnload() {
    this.#sent?.beginUnload()
    this.#outbox.flush()
    clearTimeout(this.#resumeTimer)
    this.#resumeTimer = setTimeout(() => {
      this.#sent?.cancelUnload()
      this.#outbox.resume()
    }, UNLOAD_GRACE_MS)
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

  #receive(message: Exclude<HostMessage, { kind: 'ack' }>) {
    if (message.kind === 'push') return this.#hear(message)
    const waiting = this.#settle(message.id)
    if (message.kind === 'answer') waiting?.resolve(message.answer)
    else waiting?.reject(restoreError(message))
  }

  #hear(push: Push) {
    if (this.#heldPushes) this.#heldPushes.push(push)
    else this.#pushes.emit(push.name, push.payload)
  }

  #releasePushes() {
    const pushes = this.#heldPushes ?? []
    this.#heldPushes = undefined
    for (const push of pushes) this.#hear(push)
  }

  #settle(id: number) {
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    return waiting
  }
}
