import type { WebSocket } from 'ws'
import { toSentError } from '../../../base/errors/coded-error'
import { Decoder } from '../../../bridge/wire/encoding'
import type { HostMessage, PageMessage } from '../../../bridge/wire/messages'
import { PieceJoiner, type ShareItem } from '../../../bridge/wire/pieces'
import { PageSender } from './page-sender'
import { ReceivedFrames } from './received-frames'

export interface PageListener {
  request(name: string, args: unknown[]): Promise<unknown>
  message(name: string, payload: unknown): void
  /** Resolves when the unload messages of an earlier page must have arrived. */
  unloadMessagesReceived(): Promise<unknown>
}

const KEEP_MS = 10_000 // a page connects while its head is read, so this is long even for a slow start

/** The host's end of one window's wire. A reload brings a new socket; the window's channel stays. */
export class PageChannel {
  #page: PageSender | undefined
  #frames: ReceivedFrames | undefined
  #kept: { message: HostMessage; until: number }[] = []
  readonly #sharers = new Map<string, ShareItem>()
  #isClosed = false

  constructor(private readonly listener: PageListener) {}

  connect(socket: WebSocket) {
    const page = new PageSender(socket)
    this.#page = page
    const joiner = new PieceJoiner<PageMessage>((message) => this.#receive(page, message), this.#sharers)
    const decoder = new Decoder((message) => joiner.take(message))
    const frames = new ReceivedFrames((frame) => decoder.take(frame))
    socket.on('message', (data: Buffer, isBinary) => {
      frames.receiveFromSocket(isBinary ? data : data.toString())
      page.send({ kind: 'ack', count: frames.count })
    })
    this.#follow(socket, frames)
    socket.on('close', () => {
      if (this.#page === page) this.#page = undefined
    })
    socket.on('error', () => socket.terminate())
    this.#dropOutdated()
    for (const { message } of this.#kept.splice(0)) page.send(message)
  }

  receiveUnloadMessage(text: string) {
    this.#frames?.receiveUnloadMessage(text)
  }

  shareItems(request: string, share: ShareItem) {
    this.#sharers.set(request, share)
  }

  /** Kept for a moment when the page is just loading. */
  push(name: string, payload: unknown) {
    if (this.#isClosed) return
    const message: HostMessage = { kind: 'push', name, payload }
    if (this.#page?.isOpen) return this.#page.send(message)
    this.#dropOutdated()
    this.#kept.push({ message, until: Date.now() + KEEP_MS })
  }

  /** The window has gone. Its unload messages may still be on their way, so the socket ends by itself. */
  close() {
    this.#isClosed = true
    this.#kept = []
  }

  /** What a page still stored while it was reloaded must be in place before the next one reads it. */
  async #follow(socket: WebSocket, frames: ReceivedFrames) {
    if (this.#frames) {
      socket.pause()
      await this.listener.unloadMessagesReceived()
      socket.resume()
    }
    this.#frames = frames
  }

  #dropOutdated() {
    const now = Date.now()
    while (this.#kept[0] && this.#kept[0].until < now) this.#kept.shift()
  }

  #receive(page: PageSender, message: PageMessage) {
    if (message.kind === 'send') this.listener.message(message.name, message.payload)
    else this.#answer(page, message)
  }

  async #answer(page: PageSender, { id, name, args }: PageMessage & { kind: 'request' }) {
    try {
      const answer = await this.listener.request(name, args)
      await page.answer({ kind: 'answer', id, answer }) // throws what cannot cross the bridge
    } catch (error) {
      page.send({ kind: 'failure', id, ...toSentError(error) })
    }
  }
}
