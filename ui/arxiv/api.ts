// arXiv's export API, under its terms of use: one connection, and one request in three seconds.
import { delay } from 'es-toolkit'
import type { HostChannel } from '../common/host'
import { storeMessage } from '../common/texts'
import { parseFeed } from './atom'
import type { ArxivPaper } from './paper'
import { type Query, queryString } from './query'

const API_URL = 'https://export.arxiv.org'
const SITE_URL = 'https://arxiv.org'

const MIN_REQUEST_GAP_MS = 3000
const TIMEOUT_MS = 30_000
const MAX_WAIT_MS = 60 * 60 * 1000 // A longer wait comes from a wrong clock.
/** Stored, so that the wait also holds after a reload or a restart. */
const NOT_BEFORE_KEY = 'arxiv-next-request'

interface FetchOptions {
  signal: AbortSignal
  onPause(until: number | undefined): void
}

export class ArxivApi {
  #lastRequest: Promise<unknown> = Promise.resolve()

  constructor(private readonly channel: HostChannel) {}

  /**
   * Sends one request when arXiv allows the next one, and never retries. `onPause` gets the time until which arXiv has
   * asked for a pause, and undefined once the request goes out.
   */
  fetchPage(query: Query, page: number, { signal, onPause }: FetchOptions): Promise<ArxivPaper[]> {
    const papers = this.#lastRequest.then(async () => {
      const url = `${(await this.#ownUrl()) || API_URL}/api/query?${queryString(query, page)}`
      const notBefore = Number(localStorage.getItem(NOT_BEFORE_KEY))
      const waitMs = notBefore - Date.now()
      if (waitMs > MIN_REQUEST_GAP_MS && waitMs <= MAX_WAIT_MS) onPause(notBefore)
      if (waitMs > 0 && waitMs <= MAX_WAIT_MS) await delay(waitMs, { signal })
      onPause(undefined)
      signal.throwIfAborted()
      return request(url, signal)
    })
    this.#lastRequest = Promise.allSettled([papers])
    return papers
  }

  async pdfUrl({ pdfLink, arxivId }: ArxivPaper): Promise<string> {
    return pdfLink || `${(await this.#ownUrl()) || SITE_URL}/pdf/${arxivId}.pdf`
  }

  #ownUrl = async () => String(await this.channel.invoke('get-arxiv-url'))
}

async function request(url: string, signal: AbortSignal): Promise<ArxivPaper[]> {
  const timeout = new AbortController()
  const timer = setTimeout(() => timeout.abort(), TIMEOUT_MS)
  let retryAfterMs = 0
  holdRequests(0)
  try {
    const response = await fetch(url, { signal: AbortSignal.any([signal, timeout.signal]) })
    retryAfterMs = parseRetryAfter(response.headers.get('retry-after') ?? '')
    const papers = parseFeed(await response.text())
    if (response.ok && papers) return papers
    throw new ArxivError(() => describeRefusal(response))
  } catch (cause) {
    if (!timeout.signal.aborted && !(cause instanceof TypeError)) throw cause
    throw new ArxivError(() => storeMessage('sivu2730', '无法连接 arXiv，请检查网络后重试。'), { cause })
  } finally {
    clearTimeout(timer)
    // The wait counts from the end of the request, since nobody knows when it has arrived at arXiv.
    holdRequests(retryAfterMs)
  }
}

function holdRequests(ms: number) {
  const waitMs = Math.min(Math.max(ms, MIN_REQUEST_GAP_MS), MAX_WAIT_MS)
  localStorage.setItem(NOT_BEFORE_KEY, String(Date.now() + waitMs))
}

/** The Retry-After header holds seconds or a date. */
const parseRetryAfter = (header: string): number =>
  /^\d+$/.test(header) ? Number(header) * 1000 : Date.parse(header) - Date.now() || 0

/** The message stays on the page until the next search, so its text follows the interface language. */
class ArxivError extends Error {
  constructor(
    private readonly describe: () => string,
    options?: ErrorOptions,
  ) {
    super(undefined, options)
  }

  override get message(): string {
    return this.describe()
  }
}

const describeRefusal = ({ status }: Response): string =>
  status === 429 || status === 503
    ? storeMessage('sivu2731', 'arXiv 繁忙（HTTP {{status}}），请稍后重试。', { status })
    : storeMessage('sivu2732', 'arXiv 没有返回论文列表（HTTP {{status}}）。', { status })
