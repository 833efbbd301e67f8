// The page's side of the connection to the host. It carries requests with their answers, one-way messages, and pushes
// in the order of their arrival.
import { Emitter } from '../base/emitter'
import { restoreError } from '../base/errors/coded-error'
import { Decoder } from './wire/encoding'
import type { HostMessage, PageMessage } from './wire/messages'
import { Outbox } from './wire/outbox'
import { PieceJoiner } from './wire/pieces'
import { SentFrames } from './wire/sent-frames'

type Push = Extract<HostMessage, { kind: 'push' }>
type Listener = (payload: unknown) => void

/** After this time an unused answer may be out of date. */
const AHEAD_MS = 5000
// A page that still exists after this time stays open. This happens when the browser asks the user, who decides to stay.
const UNLOAD_GRACE_MS = 1000

export interface Connection {
  request(name: string, args: unknown[]): Promise<unknown>
  send(name: string, payload: unknown): void
  /** Sends requests before the page makes them. The page's first request of each name then gets the answer. */
  requestAhead(names: readonly string[]): void
  /** Returns a function that removes the listener. */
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
  /** Pushes wait until the page makes its first request: it connects while its head is parsed, long before it listens. */
  #queuedPushes: Push[] | undefined = []
  /** A listener that throws is reported like any uncaught error, and the other listeners still run. */
  readonly #pushes = new Emitter<Record<string, unknown>>((error) => reportError(error))

  /** A text that is passed to `sendUnloadMessage` reaches the host even when the page closes right afterwards. */
  constructor(
    private readonly address: string,
    private readonly sendUnloadMessage: (text: string) => void,
  ) {
    this.#open()
    // `beforeunload` leaves enough time, but isn't fired for every way of closing a page. After `pagehide`, only half a
    // second is left.
    for (const event of ['beforeunload', 'pagehide'])
      globalThis.addEventListener?.(event, () => this.#beginUnload())
    // A page that has requested nothing by then may only listen.
    globalThis.addEventListener?.('load', () => {
      if (this.#nextId === 1) setTimeout(() => this.#releasePushes())
    })
  }

  requestAhead(names: readonly string[]) {
    for (const name of names) {
      const answer = this.#sendRequest(name, [])
      answer.catch(() => {}) // The page's own request gets the error.
      this.#answersAhead.set(name, answer)
    }
    setTimeout(() => this.#answersAhead.clear(), AHEAD_MS)
  }

  request(name: string, args: unknown[]): Promise<unknown> {
    // The timeout lets other code that starts at the same moment add its listeners first.
    if (this.#queuedPushes) setTimeout(() => this.#releasePushes())
    const ahead = args.length ? undefined : this.#answersAhead.get(name)
    if (!ahead) return this.#sendRequest(name, args)
    this.#answersAhead.delete(name)
    return ahead
  }

  #sendRequest(name: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = this.#nextId++
      this.#post({ kind: 'request', id, name, args }) // Throws for data that can't be sent, which rejects the promise.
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
    socket.onclose = () => this.#onClose()
    this.#socket = socket
  }

  /** Sends everything at once, including messages that the page's own listeners send after this. */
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

  /** Pending requests fail, although the host may have carried them out. The next message opens a new socket. */
  #onClose() {
    this.#socket = undefined
    this.#sent = undefined
    this.#outbox.disconnect()
    for (const { reject } of this.#waiting.values()) reject(new Error('The connection to the host was lost'))
    this.#waiting.clear()
  }

  #receive(message: Exclude<HostMessage, { kind: 'ack' }>) {
    if (message.kind === 'push') return this.#receivePush(message)
    const waiting = this.#settle(message.id)
    if (message.kind === 'answer') waiting?.resolve(message.answer)
    else waiting?.reject(restoreError(message))
  }

  #receivePush(push: Push) {
    if (this.#queuedPushes) this.#queuedPushes.push(push)
    else this.#pushes.emit(push.name, push.payload)
  }

  #releasePushes() {
    const pushes = this.#queuedPushes ?? []
    this.#queuedPushes = undefined
    for (const push of pushes) this.#receivePush(push)
  }

  #settle(id: number) {
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    return waiting
  }
}
