// Extracts the texts and the addresses of the pictures from a page. Nothing in the page is loaded or run.
import { Readability } from '@mozilla/readability'
import { parseHTML } from 'linkedom'
import { parse, serialize } from 'parse5'
import { firstText, normalizeSourceText, resolvePageUrl, truncateText } from '../text'
import type { WebsiteContent } from './website-content'

const MAX_TEXT_CHARS = 12_000
const MAX_DESCRIPTION_CHARS = 240
const MAX_IMAGES = 8
const CLUTTER = 'script, style, noscript, svg, canvas, iframe, nav, footer, aside, form'
/** Many pages have no space between paragraphs, so the last word of one would be joined to the first of the next. */
const BLOCK_END =
  /<[bh]r\b[^>]*>|<\/(?:h[1-6]|p|li|dt|dd|td|th|div|pre|header|section|article|blockquote|figcaption)>/g

export type PageContent = Omit<WebsiteContent, 'url' | 'fetchedAt' | 'fetchError'>

interface PageSource {
  html: string
  /** The address of the page after redirects. */
  address: string
  /** Finding the article takes very long in some pages. Without it the texts come from the whole page. */
  findsArticle: boolean
}

export function readPage({ html, address, findsArticle }: PageSource): PageContent {
  // linkedom reads only pages with all their outer tags.
  const whole = serialize(parse(html)).replace(BLOCK_END, '$&\n')
  const { document } = parseHTML(whole)
  for (const element of document.querySelectorAll(CLUTTER)) element.remove()
  const base = document.querySelector('base[href]')?.getAttribute('href')
  const baseAddress = (base && resolvePageUrl(address, base)) || address
  const meta = (...selectors: string[]) =>
    firstText(...selectors.map((selector) => document.querySelector(selector)?.getAttribute('content')))

  const article = findsArticle ? new Readability(parseHTML(whole).document).parse() : null
  const content = article?.content
    ? parseHTML(`<html><body>${article.content}</body></html>`).document
    : document
  const textsOf = (selector: string, minChars: number, maxCount: number) =>
    [...content.querySelectorAll(selector)]
      .map((element) => normalizeSourceText(element.textContent))
      .filter((text) => text.length >= minChars)
      .slice(0, maxCount)

  const paragraphs = textsOf('p', 40, 28)
  const text = firstText(article?.textContent, paragraphs.join(' '), document.body?.textContent)
  const description = meta('meta[name="description"]', 'meta[property="og:description"]')
  return {
    title: firstText(
      article?.title,
      meta('meta[property="og:title"]'),
      document.querySelector('title')?.textContent,
      new URL(address).hostname,
    ),
    description:
      description || truncateText(firstText(article?.excerpt, paragraphs[0]), MAX_DESCRIPTION_CHARS),
    text: truncateText(text, MAX_TEXT_CHARS),
    headings: textsOf('h1, h2, h3', 1, 12),
    paragraphs,
    bullets: textsOf('li', 16, 12),
    quotes: textsOf('blockquote, q', 24, 6),
    imageUrls: [...document.querySelectorAll('img')]
      .map((image) => linkOf(image.getAttribute('src'), image.getAttribute('data-src')))
      .flatMap((link) => (link ? [resolvePageUrl(baseAddress, link)] : []))
      .filter(Boolean)
      .slice(0, MAX_IMAGES),
  }
}

/** Many pages show an empty picture in place of the real one until it is scrolled into view. */
const linkOf = (shown: string | null, later: string | null) =>
  later && (!shown || shown.startsWith('data:')) ? later : shown
