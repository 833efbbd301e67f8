// The loopback server for the windows. It offers a socket for messages, and addresses for local files. Requests need a
// window's secret, the right host name, and the origin of the application's own pages.
import { randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { WebSocketServer } from 'ws'
import type { PageFacts } from '../../../bridge/wire/messages'
import type { LocalFiles } from './local-files'
import type { PageChannel } from './page-channel'

const SECRET_BYTES = 24
const LONGEST_MESSAGE_BYTES = 1 << 30
const CLOSE_TIMEOUT_MS = 1000

interface Guest {
  origin: string
  channel: PageChannel
  /** File addresses end up in documents and snapshots, so they must not open the socket. */
  socketSecret: string
  filesSecret: string
}

export class BridgeServer {
  readonly #server = createServer((request, response) => {
    // Without rights a file can't be opened, for instance. The page must get an error then, instead of waiting.
    this.#sendFile(request, response).catch(() => response.destroy())
  })
  readonly #sockets = new WebSocketServer({
    noServer: true,
    maxPayload: LONGEST_MESSAGE_BYTES,
    perMessageDeflate: false, // On the same machine, compression only costs time.
    allowSynchronousEvents: false, // Otherwise all pieces of a long list would be read in one tick.
  })
  readonly #guests = new Set<Guest>()
  readonly #host: Promise<string>

  constructor(private readonly files: LocalFiles) {
    this.#server.on('upgrade', (request, connection, head) => this.#connect(request, connection, head))
    this.#server.listen(0, '127.0.0.1')
    this.#host = once(this.#server, 'listening').then(() => this.#ownHost())
    this.#host.catch(() => {}) // `admit` throws the error.
  }

  /** Returns the secret addresses for the pages of one window. They are valid until `dismiss` is called. */
  async admit(
    origin: string,
    channel: PageChannel,
  ): Promise<Pick<PageFacts, 'socketAddress' | 'filesAddress'> & { dismiss(): void }> {
    const host = await this.#host
    const guest = { origin, channel, socketSecret: newSecret(), filesSecret: newSecret() }
    this.#guests.add(guest)
    return {
      socketAddress: `ws://${host}/${guest.socketSecret}`,
      filesAddress: `http://${host}/${guest.filesSecret}/`,
      dismiss: () => {
        this.#guests.delete(guest)
        channel.close()
      },
    }
  }

  /** First waits a moment for the sockets of closed pages, which end when their last messages have arrived. */
  async close() {
    this.#server.close()
    const areClosed = Promise.all(
      [...this.#sockets.clients].map((socket) => new Promise((resolve) => socket.once('close', resolve))),
    )
    await Promise.race([areClosed, wait(CLOSE_TIMEOUT_MS, undefined, { ref: false })])
    for (const socket of this.#sockets.clients) socket.terminate()
    this.#server.closeAllConnections()
  }

  #ownHost(): string {
    return `127.0.0.1:${(this.#server.address() as AddressInfo).port}`
  }

  #connect(request: IncomingMessage, connection: Duplex, head: Buffer) {
    const guest = this.#guestFor(request, 'socketSecret')
    if (!guest || request.headers.origin !== guest.origin) {
      // The server no longer handles the errors of a connection that requests an upgrade.
      connection.on('error', () => connection.destroy())
      connection.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      return
    }
    this.#sockets.handleUpgrade(request, connection, head, (socket) => guest.channel.connect(socket))
  }

  async #sendFile(request: IncomingMessage, response: ServerResponse) {
    const guest = this.#guestFor(request, 'filesSecret')
    const { origin } = request.headers // Scripts always send an origin, pictures and media don't.
    if (!guest || (origin !== undefined && origin !== guest.origin)) return response.writeHead(403).end()
    if (request.method !== 'GET' && request.method !== 'HEAD') return response.writeHead(405).end()

    response.setHeader('access-control-allow-origin', guest.origin)
    response.setHeader('cache-control', 'no-cache')
    // The scripts of a stored web page must not run, because they could read the secret in their address.
    response.setHeader('content-security-policy', 'sandbox')
    response.setHeader('x-content-type-options', 'nosniff')
    const path = decodePath(request.url?.split('/').slice(2).join('/') ?? '')
    if (path === undefined) return response.writeHead(400).end()
    await this.files.send(path, request, response)
  }

  #guestFor(request: IncomingMessage, kind: 'socketSecret' | 'filesSecret'): Guest | undefined {
    // The name of an outside site can resolve to this machine. Without this check, its pages would count as ours.
    if (request.headers.host !== this.#ownHost()) return undefined
    const secret = request.url?.split('/')[1] ?? ''
    return [...this.#guests].find((guest) => isSame(secret, guest[kind]))
  }
}

const newSecret = () => randomBytes(SECRET_BYTES).toString('base64url')

function isSame(given: string, secret: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(secret)]
  return a.length === b.length && timingSafeEqual(a, b)
}

function decodePath(text: string): string | undefined {
  try {
    return decodeURIComponent(text)
  } catch {
    return undefined
  }
}
