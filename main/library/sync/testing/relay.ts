// A proxy before a real server, which records every request and breaks those that a test chooses.
import { once } from 'node:events'
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export type Fault =
  /** The server gets half of the first piece of the body; a request without a body never reaches it. */
  | 'cutRequest'
  /** The server does the work, and the client gets at most a part of the answer. */
  | 'cutAnswer'
  /** Like `cutAnswer`, but the connection stays open and silent. */
  | 'stallAnswer'
  | { status: number; headers?: Record<string, string>; body?: string }

/** "METHOD /path", decoded and below the server's address. A MOVE shows its destination. */
export type RequestLine = string

export class Relay {
  url = ''
  requests: RequestLine[] = []
  /** The request waits until the returned promise resolves. */
  onRequest: (line: RequestLine) => Fault | undefined | Promise<Fault | undefined> = () => undefined
  /** Whether letters such as "ü" are composed in all paths, as some servers do. */
  composesNames = false
  readonly #server = createServer((incoming, outgoing) => this.#handle(incoming, outgoing))

  private constructor(private readonly target: URL) {}

  static async start(serverUrl: string): Promise<Relay> {
    const relay = new Relay(new URL(serverUrl))
    await once(relay.#server.listen(0, '127.0.0.1'), 'listening')
    relay.url = `http://127.0.0.1:${(relay.#server.address() as AddressInfo).port}${relay.target.pathname}`
    return relay
  }

  reset() {
    this.requests = []
    this.onRequest = () => undefined
    this.composesNames = false
  }

  dispose() {
    this.#server.closeAllConnections()
    this.#server.close()
  }

  async #handle(incoming: IncomingMessage, outgoing: ServerResponse) {
    const { method, headers } = incoming
    const path = this.#toServerPath(incoming.url ?? '')
    if (headers.destination) headers.destination = this.#toServerPath(String(headers.destination))
    const { pathname } = new URL(String(headers.destination ?? path), this.target)
    const line = `${method} ${decodeURIComponent(pathname.slice(this.target.pathname.length))}`
    this.requests.push(line)
    const fault = await this.onRequest(line)
    if (outgoing.destroyed) return
    if (typeof fault === 'object') {
      incoming.resume().on('end', () => outgoing.writeHead(fault.status, fault.headers).end(fault.body))
      return
    }
    if (fault === 'cutRequest' && method !== 'PUT') return void outgoing.destroy()

    const forwarded = request({
      host: this.target.hostname,
      port: this.target.port,
      method,
      path,
      headers,
      agent: false,
    })
    forwarded.on('error', () => outgoing.destroy())
    outgoing.on('close', () => forwarded.destroy())
    forwarded.on('response', (answer) => sendAnswer(answer, outgoing, fault))
    if (fault !== 'cutRequest') return void incoming.pipe(forwarded)
    incoming.once('end', () => outgoing.destroy())
    incoming.once('data', (piece: Buffer) => forwarded.write(firstHalf(piece), () => outgoing.destroy()))
  }

  #toServerPath(address: string): string {
    return this.composesNames ? encodeURI(decodeURI(address).normalize()) : address
  }
}

function sendAnswer(answer: IncomingMessage, outgoing: ServerResponse, fault: Fault | undefined) {
  answer.on('error', () => outgoing.destroy())
  if (!fault) return void answer.pipe(outgoing.writeHead(answer.statusCode ?? 502, answer.headers))
  const end = () => fault === 'stallAnswer' || outgoing.destroy()
  answer.once('end', end).once('data', (piece: Buffer) => {
    answer.pause()
    if (answer.statusCode !== 200) return end()
    outgoing.writeHead(200, answer.headers).write(firstHalf(piece), end)
  })
}

const firstHalf = (piece: Buffer) => piece.subarray(0, piece.length >> 1)
