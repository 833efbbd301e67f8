// Reads the metadata of the page, and its text as blocks with stable ids.
import { hashCode } from '../../../common/ids'
import { buildDomPath, collapseWhitespace, findContentRoot, NON_TEXT_SELECTOR } from './dom'
import { encloseLooseText } from './loose-text'
import { pageState } from './page-state'
import type { BlockMarkup, WebPageBlock, WebPageDocument, WebPageMeta } from './types'

export const BLOCK_ID_ATTRIBUTE = 'data-sivu-block-id'

/**
 * A change after this many characters of a block leaves its id as it is.
 */
const BLOCK_ID_CHARS = 500
const VERSION_ID_CHARS = 1000
/**
 * Matches any part of the class attribute, so "SideBar" and "overflow-hidden" both exclude a
 * block. Loose text is not tested against it.
 */
const SKIPPED_CLASSES = /hidden|advert|cookie|banner|sidebar/i

/**
 * The keys also form `BLOCK_SELECTOR`, so a tag added here becomes a block.
 */
const roles: Record<string, WebPageBlock['role']> = {
  h1: 'heading',
  h2: 'heading',
  h3: 'heading',
  h4: 'heading',
  h5: 'heading',
  h6: 'heading',
  p: 'paragraph',
  li: 'list-item',
  blockquote: 'quote',
  pre: 'code',
  td: 'table-cell',
  th: 'table-cell',
}

const BLOCK_SELECTOR = Object.keys(roles).join()

export const readPageMeta = (): WebPageMeta => ({
  ...readHead(),
  textContent: renderedText(document.body),
})

export function extractPageDocument(): WebPageDocument {
  const { url, canonicalUrl, title } = readHead()
  const root = findContentRoot()
  const blocks = collectBlocks(root)
  // The ids are already set on the elements at this point, so `articleHtml` below contains them.
  const articleText = renderedText(root)
  const pageId = idOf(canonicalUrl ?? url)
  return {
    pageId,
    versionId: idOf(`${pageId}::${title}::${articleText.slice(0, VERSION_ID_CHARS)}`),
    url,
    title,
    capturedAt: Date.now(),
    blockCount: blocks.length,
    blocks,
    articleText,
    articleHtml: root.innerHTML,
  }
}

/** Also returns text that stands outside the blocks of a saved page. */
export function extractBlockMarkup(): BlockMarkup[] {
  const root = findContentRoot()
  // This has to come before the blocks are collected, because it can insert wrappers, which then
  // need ids and paths of their own.
  const looseText = new Set(encloseLooseText(root, BLOCK_SELECTOR))
  return collectBlocks(root, looseText).map(({ blockId, html }) => ({ blockId, html }))
}

function readHead(): Omit<WebPageMeta, 'textContent'> {
  const canonicalUrl = document.querySelector('link[rel="canonical"]')?.getAttribute('href')
  const description = collapseWhitespace(
    document.querySelector('meta[name="description"]')?.getAttribute('content'),
  )
  return {
    url: location.href,
    title: collapseWhitespace(document.title),
    ...(canonicalUrl && { canonicalUrl }),
    ...(description && { description }),
  }
}

/**
 * The root itself is listed only if it is loose text. Nested blocks are each listed, such as a
 * list item and the paragraph in it.
 */
function collectBlocks(root: HTMLElement, looseText: ReadonlySet<Element> = new Set()): WebPageBlock[] {
  // All elements are read before the first gets its id, because each change could force a new layout.
  const readable = [root, ...root.querySelectorAll<HTMLElement>('*')]
    .filter((element) => looseText.has(element) || (element !== root && isBlock(element)))
    .filter((element) => !isHidden(element))
    .map((element) => ({ element, text: renderedText(element) || collapseWhitespace(element.textContent) }))
    .filter(({ text }) => text)
  // Keeps the raw text, not the collapsed one, as it was at this collection. Each collection
  // replaces the whole map, and the weak keys do not hold on to elements that the site removes.
  pageState.__sivuCollectedTexts = new WeakMap(readable.map(({ element }) => [element, element.textContent]))
  // One map can serve all blocks, because the loop only sets attributes and no element changes its
  // position meanwhile.
  const positions = new Map<Element, number>()
  return readable.map(({ element, text }) => {
    const domPath = buildDomPath(element, positions)
    // The path separates blocks with equal text. The same place and text give the same id again,
    // so a repeated extraction matches an earlier one.
    const blockId = idOf(`${domPath}::${text.slice(0, BLOCK_ID_CHARS)}`)
    element.setAttribute(BLOCK_ID_ATTRIBUTE, blockId)
    return { blockId, role: roles[element.localName] ?? 'text', text, html: cleanMarkup(element), domPath }
  })
}

const isBlock = (element: Element) =>
  element.matches(BLOCK_SELECTOR) && !SKIPPED_CLASSES.test(element.getAttribute('class') ?? '')

function isHidden(element: Element): boolean {
  if (element.hasAttribute('hidden') || element.getAttribute('aria-hidden') === 'true') return true
  // The computed visibility includes what is inherited, while display and opacity are those of the
  // element itself.
  const { display, visibility, opacity } = getComputedStyle(element)
  return display === 'none' || visibility === 'hidden' || opacity === '0'
}

function cleanMarkup(element: Element): string {
  if (!element.querySelector(NON_TEXT_SELECTOR)) return element.innerHTML
  // A copy in the page's own document would load its pictures and construct its custom elements.
  const copy = document.implementation.createHTMLDocument().importNode(element, true)
  // The list is static, so removing elements during the loop skips none.
  for (const unwanted of copy.querySelectorAll(NON_TEXT_SELECTOR)) unwanted.remove()
  return copy.innerHTML
}

// biome-ignore lint/performance/useDomNodeTextContent: hidden text and scripts must be left out
const renderedText = (element: HTMLElement | null) => collapseWhitespace(element?.innerText)

/**
 * The sign is dropped, so a hash and its negative give the same id.
 */
const idOf = (text: string) => `sivu-${Math.abs(hashCode(text)).toString(16)}`
