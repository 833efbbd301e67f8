// Keeps other web pages and other users of this computer out of the video tool's servers, which ask for no login: their
// address holds a secret, and a request of another page is refused.
import type { IncomingMessage, ServerResponse } from 'node:http'

const THUMBNAIL = /^\/api\/projects\/[^/]+\/thumbnail\//

export class PreviewGuard {
  #thumbnailsInWork = 0

  /** Without a secret the server only gives files to the tool's own browser, and the origin alone counts. */
  constructor(private readonly secret: string) {}

  /** Refuses the request, or takes the secret out of its address. Returns whether the tool may answer it. */
  admit(request: IncomingMessage, response: ServerResponse): boolean {
    const { localPort } = request.socket
    const isAllowed = isOfOwnPage(request, localPort) && this.#knowsSecret(request, response, localPort)
    if (!isAllowed) response.writeHead(403).end()
    return isAllowed
  }

  #knowsSecret(request: IncomingMessage, response: ServerResponse, port: number | undefined): boolean {
    if (!this.secret) return true
    const { url = '', headers, method } = request
    const cookie = `sivu-preview-${port}=${this.secret}`
    const prefix = `/${this.secret}/`
    if (url.startsWith(prefix)) {
      // The page asks for all else by absolute paths.
      response.setHeader('Set-Cookie', `${cookie}; Path=/; HttpOnly; SameSite=Strict`)
      request.url = url.slice(prefix.length - 1)
    } else if (!headers.cookie?.split('; ').includes(cookie)) {
      // The tool takes its thumbnails with a browser of its own, which has no cookie.
      return (
        this.#thumbnailsInWork > 0 && method === 'GET' && /HeadlessChrome/.test(headers['user-agent'] ?? '')
      )
    }
    if (THUMBNAIL.test(request.url ?? '')) {
      this.#thumbnailsInWork++
      response.once('close', () => this.#thumbnailsInWork--)
    }
    return true
  }
}

/** Another site can lead its own name to this machine, so the host counts too. */
function isOfOwnPage({ headers, method = '' }: IncomingMessage, port: number | undefined): boolean {
  const { host = '', origin } = headers
  if (host !== `127.0.0.1:${port}` && host !== `localhost:${port}`) return false
  return origin === undefined ? ['GET', 'HEAD'].includes(method) : origin === `http://${host}`
}
