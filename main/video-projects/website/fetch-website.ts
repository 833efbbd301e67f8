// Fetches a page and extracts the content for a video.
import { promiseWithTimeout } from '../../../base/timeout'
import { messageOf } from '../../../base/values'
import { fetchOutside, hostProgramPath } from '../../host'
import { Thread } from '../../library'
import { decodePage } from './decode-page'
import { readBody } from './read-body'
import type { PageContent } from './read-page'
import type { WebsiteContent } from './website-content'

const FETCH_TIMEOUT_MS = 30_000
const MAX_PAGE_BYTES = 5 * 1024 * 1024
const ARTICLE_TIMEOUT_MS = 5000
const READ_TIMEOUT_MS = 30_000 // A large page takes a second or two, and more on a busy machine.

const HEADERS = {
  'user-agent': 'Sivu Hyperframes/1.0 Website Video Generator',
  accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8',
}

const emptyPage: PageContent = {
  title: '',
  description: '',
  text: '',
  headings: [],
  paragraphs: [],
  bullets: [],
  quotes: [],
  imageUrls: [],
}

/** Never rejects: `fetchError` contains the reason of a failure. */
export async function fetchWebsiteContent(url: string): Promise<WebsiteContent> {
  const fetchedAt = new Date().toISOString()
  try {
    return { url, ...(await readPageSafely(await fetchPage(url))), fetchedAt }
  } catch (error) {
    const title = URL.canParse(url) ? new URL(url).hostname : url
    const fetchError = messageOf(error) || 'Failed to fetch website content'
    return { url, ...emptyPage, title, fetchedAt, fetchError }
  }
}

interface Page {
  html: string
  address: string
}

async function fetchPage(url: string): Promise<Page> {
  const response = await fetchOutside(url, {
    headers: HEADERS,
    signal: AbortSignal.timeout(FETCH_TIMEOUT_MS),
  })
  const type = response.headers.get('content-type') ?? ''
  const isPage = !type || /text|xml|json/i.test(type) // The bytes of a PDF or a picture would become sentences.
  const { body } = await readBody(response, response.ok && isPage ? MAX_PAGE_BYTES : 0)
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  if (!isPage) throw new Error(`The address leads to no page, but to ${type}`)
  return { html: decodePage(body, type), address: response.url || url }
}

/** Parses the page in a thread that can be ended, because a malicious page could take for ever. */
async function readPageSafely(page: Page): Promise<PageContent> {
  const thread = new Thread(hostProgramPath('page-thread'))
  const read = (findsArticle: boolean) =>
    promiseWithTimeout(
      thread.ask<PageContent>({ ...page, findsArticle }),
      findsArticle ? ARTICLE_TIMEOUT_MS : READ_TIMEOUT_MS,
      'The page takes too long to read',
    ).finally(() => thread.terminate())
  return read(true).catch(() => read(false))
}
