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

const KEEP_MS = 30_000 // Pages connect early, while their head is parsed.

/** The host's side of the connection to one window. It stays when the page is reloaded and opens a new socket. */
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

  /** Keeps the message for a moment if the page is still loading. */
  push(name: string, payload: unknown) {
    if (this.#isClosed) return
    const message: HostMessage = { kind: 'push', name, payload }
    if (this.#page?.isOpen) return this.#page.send(message)
    this.#dropOutdated()
    this.#kept.push({ message, until: Date.now() + KEEP_MS })
  }

  /** Called when the window has closed. The socket stays open, because unload messages may still arrive. */
  close() {
    this.#isClosed = true
    this.#kept = []
  }

  /** Pauses a reloaded page until the unload messages of the earlier one have arrived, because they may save data. */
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
      await page.answer({ kind: 'answer', id, answer }) // Throws for values that can't be sent.
    } catch (error) {
      page.send({ kind: 'failure', id, ...toSentError(error) })
    }
  }
}
