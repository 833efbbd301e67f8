// Sends HTTP requests to one server, with authentication, redirects, the user's proxy and a timeout for silent
// connections.
import { Readable } from 'node:stream'
import type { Response } from 'node-fetch'
import { type AddressWithLogin, moveLoginOutOfAddress } from '../../../../base/address-login'
import { messageOf } from '../../../../base/values'
import { fetchOutside } from '../../../host'
import { Authorization } from './authorization'
import { StatusError, SyncError } from './errors'

const SILENCE_LIMIT_MS = 30_000
const PIECE_BYTES = 64 * 1024
const MAX_REDIRECTS = 5
const REDIRECTS = [301, 302, 307, 308]

export interface Body {
  size: number
  /** Called again when the request has to be repeated. */
  read(): AsyncIterable<Uint8Array> | Buffer
}

export const bodyOf = (bytes: Buffer): Body => ({
  size: bytes.length,
  read: () => (bytes.length > PIECE_BYTES ? inPieces(bytes) : bytes),
})

/** Splits the bytes, because each sent piece restarts the timeout. */
async function* inPieces(bytes: Buffer) {
  for (let start = 0; start < bytes.length; start += PIECE_BYTES)
    yield bytes.subarray(start, start + PIECE_BYTES)
}

export interface RequestOptions {
  headers?: Record<string, string>
  body?: Body
  /** Replaces the connection's own signal. */
  signal?: AbortSignal
}

export interface Answer {
  status: number
  headers: Response['headers']
  /** The address after all redirects. */
  url: URL
  chunks: AsyncIterable<Buffer>
}

export class Connection {
  readonly #base: URL
  readonly #authorization: Authorization

  constructor(
    account: AddressWithLogin,
    private readonly signal?: AbortSignal,
    private readonly silenceLimitMs = SILENCE_LIMIT_MS,
  ) {
    const { url, username, password } = moveLoginOutOfAddress(account)
    this.#base = parseAddress(url)
    this.#authorization = new Authorization(username, password)
  }

  /** `path` begins with "/" and is not encoded. */
  addressOf(path: string): URL {
    const address = new URL(this.#base)
    address.pathname =
      this.#base.pathname.replace(/\/+$/, '') + path.split('/').map(encodeURIComponent).join('/')
    return address
  }

  /** Throws a `StatusError` for any answer but a success. The body can be read only inside `read`. */
  async request<T>(
    method: string,
    path: string,
    { headers, body, signal = this.signal }: RequestOptions,
    read: (answer: Answer) => T | Promise<T>,
  ): Promise<T> {
    let url = this.addressOf(path)
    let hasRetriedLogin = false
    for (let redirects = 0; redirects <= MAX_REDIRECTS; ) {
      const watch = new TransferWatch(url, this.silenceLimitMs, signal)
      try {
        const response = await this.#send(method, url, headers, body, watch)
        const { status, statusText } = response
        if (response.ok) {
          const chunks = watch.incoming(response.body as AsyncIterable<Buffer>)
          return await read({ status, headers: response.headers, url, chunks })
        }
        const location = REDIRECTS.includes(status) && response.headers.get('location')
        if (location) {
          url = this.#followRedirect(url, location)
          hasRetriedLogin = false
          redirects++
          continue
        }
        const challenge = status === 401 && !hasRetriedLogin && response.headers.get('www-authenticate')
        if (!challenge || !this.#authorization.accept(challenge))
          throw new StatusError(method, path, status, statusText)
        hasRetriedLogin = true
      } finally {
        watch.dispose()
      }
    }
    throw new SyncError('webdavAddressWrong', `The server redirects "${path}" again and again`, {
      detail: path,
    })
  }

  async #send(
    method: string,
    url: URL,
    headers: RequestOptions['headers'],
    body: Body | undefined,
    watch: TransferWatch,
  ): Promise<Response> {
    const content = body?.read()
    return fetchOutside(url, {
      method,
      headers: {
        ...headers,
        ...this.#authorization.headers(method, url.pathname + url.search),
        ...(body && { 'content-length': String(body.size) }),
      },
      body:
        !content || Buffer.isBuffer(content)
          ? content
          : Readable.from(watch.outgoing(content), { objectMode: false }),
      redirect: 'manual',
      compress: false, // Sizes are compared with those in the listing.
      signal: watch.signal,
    }).catch((error) => {
      throw watch.explain(error)
    })
  }

  /** Every request carries the login, so only redirects within the user's own server are followed. */
  #followRedirect(from: URL, location: string): URL {
    const target = URL.canParse(location, from.href) ? new URL(location, from) : undefined
    if (target?.origin === this.#base.origin && !target.username && !target.password) return target
    throw new SyncError(
      'webdavAddressWrong',
      `The server redirects to ${target?.origin ?? 'an invalid address'}`,
      { detail: target?.origin },
    )
  }
}

/** Aborts a request when nothing is transferred for too long, or when the caller's signal aborts. */
class TransferWatch {
  readonly #controller = new AbortController()
  readonly #timer: NodeJS.Timeout
  #isBodyRead = false
  readonly signal = this.#controller.signal

  constructor(
    private readonly url: URL,
    limitMs: number,
    private readonly outer?: AbortSignal,
  ) {
    outer?.throwIfAborted()
    outer?.addEventListener('abort', this.#onOuterAbort)
    const message = `${url.host} has not answered for ${limitMs / 1000} s`
    this.#timer = setTimeout(
      () => this.#controller.abort(new SyncError('serverUnreachable', message, { detail: url.host })),
      limitMs,
    )
  }

  async *outgoing(chunks: AsyncIterable<Uint8Array>) {
    try {
      for await (const chunk of chunks) {
        this.#timer.refresh()
        yield chunk
      }
    } catch (error) {
      this.#controller.abort(error) // A file that can't be read is no network error.
    }
  }

  async *incoming(chunks: AsyncIterable<Buffer>) {
    try {
      for await (const chunk of chunks) {
        this.#timer.refresh()
        yield chunk
      }
    } catch (error) {
      throw this.explain(error)
    }
    this.signal.throwIfAborted()
    this.#isBodyRead = true
  }

  explain(error: unknown): unknown {
    if (this.signal.aborted) return this.signal.reason
    const detail = (error as NodeJS.ErrnoException).code ?? messageOf(error)
    return new SyncError('serverUnreachable', `The connection to ${this.url.host} failed: ${detail}`, {
      detail: `${this.url.host}: ${detail}`,
      cause: error,
    })
  }

  /** Also closes the connection of a response whose body was not read. */
  dispose() {
    clearTimeout(this.#timer)
    this.outer?.removeEventListener('abort', this.#onOuterAbort)
    if (!this.#isBodyRead) this.#controller.abort('ended')
  }

  readonly #onOuterAbort = () => this.#controller.abort(this.outer?.reason)
}

/** The error does not quote the address: a malformed one may still hold a password. */
function parseAddress(text: string): URL {
  const url = URL.canParse(text) ? new URL(text) : undefined
  if (url && /^https?:$/.test(url.protocol) && !url.username && !url.password) return url
  throw new SyncError('webdavAddressWrong', 'The address of the server is no valid http or https address')
}
