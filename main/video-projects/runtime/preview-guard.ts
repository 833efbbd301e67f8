// Protects the video tool's servers, which have no login, from other web pages and other users of this computer. Their
// address contains a secret, and requests from other pages are refused.
import type { IncomingMessage, ServerResponse } from 'node:http'

const THUMBNAIL = /^\/api\/projects\/[^/]+\/thumbnail\//

export class PreviewGuard {
  #runningThumbnails = 0

  /**
   * With an empty secret only the host and the origin are checked, for servers that only the tool's own browser uses.
   */
  constructor(private readonly secret: string) {}

  /** Returns true and removes the secret from the address if the tool may answer. Otherwise answers with 403 itself. */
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
      // The page requests its other files by absolute paths, which don't contain the secret.
      response.setHeader('Set-Cookie', `${cookie}; Path=/; HttpOnly; SameSite=Strict`)
      request.url = url.slice(prefix.length - 1)
    } else if (!headers.cookie?.split('; ').includes(cookie)) {
      // The tool takes its thumbnails with a browser of its own, which has no cookie.
      return (
        this.#runningThumbnails > 0 && method === 'GET' && /HeadlessChrome/.test(headers['user-agent'] ?? '')
      )
    }
    if (THUMBNAIL.test(request.url ?? '')) {
      this.#runningThumbnails++
      response.once('close', () => this.#runningThumbnails--)
    }
    return true
  }
}

/** Checks the host too, because another site can make its own name resolve to this machine. */
function isOfOwnPage({ headers, method = '' }: IncomingMessage, port: number | undefined): boolean {
  const { host = '', origin } = headers
  if (host !== `127.0.0.1:${port}` && host !== `localhost:${port}`) return false
  return origin === undefined ? ['GET', 'HEAD'].includes(method) : origin === `http://${host}`
}
