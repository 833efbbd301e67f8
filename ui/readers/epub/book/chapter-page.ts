// Creates the page of a chapter for a sealed frame. No element is removed or moved, because CFIs count them.
import { SEALED_POLICY } from '../../../kit'
import { findEarlierBlocks, findTextBlocks } from '../../text-blocks'
import type { BookResources } from './book-resources'
import { parseChapter } from './parse-chapter'

/** The position of a block among the blocks of the stored markup, which the HTML parser may nest differently. */
export const BLOCK_ATTRIBUTE = 'data-sivu-block'
/** Marks the blocks for which translations of earlier versions have no text. */
export const ADDED_BLOCK_ATTRIBUTE = 'data-sivu-added-block'

/**
 * These attributes are removed because the content policy does not cover the application's own pages, nor connections
 * made in advance.
 */
const REMOVED_ATTRIBUTES: [selector: string, names: string[]][] = [
  ['iframe, frame, object, embed', ['src', 'srcdoc', 'data']],
  ['base, link:not([rel~="stylesheet" i])', ['href']],
  ['link', ['imagesrcset']],
  ['img, source', ['srcset']],
  ['meta', ['http-equiv']],
  ['template', ['shadowrootmode']],
  ['[autofocus]', ['autofocus']],
  ['[background]', ['background']],
]

const RESOURCE_ATTRIBUTES: [selector: string, names: string[]][] = [
  ['img, audio, video, source, track, input', ['src', 'poster']],
  ['link, image, use, feImage', ['href', 'xlink:href']],
]

/** Text within a drawing is left out, because it must keep its size. */
const STYLES_WITH_ADDRESS_OR_SIZE =
  '[style*="url(" i], [style*="font" i]:not(svg *), [style*="line-height" i]:not(svg *)'

interface ChapterSource {
  markup: string
  /** The path of the chapter, against which its addresses are resolved. */
  path: string
  resources: BookResources
  /** The language of the book, for chapters that do not name theirs. */
  language?: string
}

export async function prepareChapterPage({ markup, path, resources, language }: ChapterSource) {
  const source = parseChapter(markup)
  for (const name of [BLOCK_ATTRIBUTE, ADDED_BLOCK_ATTRIBUTE])
    for (const element of source.querySelectorAll(`[${name}]`)) element.removeAttribute(name)
  const earlierCount = findEarlierBlocks(source.body).length
  for (const [index, block] of findTextBlocks(source.body).entries()) {
    block.setAttribute(BLOCK_ATTRIBUTE, String(index))
    if (index >= earlierCount) block.setAttribute(ADDED_BLOCK_ATTRIBUTE, '')
  }

  // The frame reads HTML, in which a comment or an upper-case name of the XML may turn into an element.
  const page = new DOMParser().parseFromString(`<!doctype html>${toHtml(source)}`, 'text/html')
  nameLanguages(page, language)
  for (const { element, name } of findAttributes(page, REMOVED_ATTRIBUTES)) element.removeAttribute(name)
  // Only an important inline style could win over the colours of the dark theme.
  for (const element of page.querySelectorAll('[style*="important" i]'))
    element.setAttribute('style', element.getAttribute('style')?.replace(/!\s*important/gi, '') ?? '')
  await resolveResources(page, path, resources)
  return page
}

export const sealPage = (page: Document) => `<!doctype html>${SEALED_POLICY}${page.documentElement.outerHTML}`

function toHtml(source: Document): string {
  const walker = source.createTreeWalker(source, NodeFilter.SHOW_CDATA_SECTION)
  const sections: CDATASection[] = []
  while (walker.nextNode()) sections.push(walker.currentNode as CDATASection)
  for (const section of sections) section.replaceWith(section.data)
  return document.implementation.createHTMLDocument().adoptNode(source.documentElement).outerHTML
}

/**
 * Sets the languages in the way that a browser reads in HTML. Without one, Han characters get their Japanese or Chinese
 * shapes by the settings of the system.
 */
function nameLanguages(page: Document, language = '') {
  for (const element of page.querySelectorAll(':not([lang])')) {
    const own = element.getAttribute('xml:lang')
    if (own) element.setAttribute('lang', own)
  }
  page.documentElement.lang ||= languageTag(language)
}

/** Converts names such as "zh_CN" and "chi", which browsers do not know. */
function languageTag(name: string): string {
  try {
    return new Intl.Locale(name.trim().replaceAll('_', '-')).toString()
  } catch {
    return '' // The book names none, or one that does not exist.
  }
}

function* findAttributes(page: Document, table: [selector: string, names: string[]][]) {
  for (const [selector, names] of table) {
    for (const element of page.querySelectorAll(selector)) {
      for (const name of names) if (element.hasAttribute(name)) yield { element, name }
    }
  }
}

function resolveResources(page: Document, path: string, resources: BookResources) {
  const attributes = [...findAttributes(page, RESOURCE_ATTRIBUTES)].map(async ({ element, name }) => {
    const url = await resources.urlOf(element.getAttribute(name) ?? '', path)
    if (url) element.setAttribute(name, url)
    else element.removeAttribute(name)
  })
  const sheets = [...page.querySelectorAll('style')].map(async (sheet) => {
    // A closing tag in the text would end the element when the page is parsed again.
    sheet.textContent = (await resources.resolveCss(sheet.textContent, path)).replaceAll('</', '<\\/')
  })
  const inlineStyles = [...page.querySelectorAll(STYLES_WITH_ADDRESS_OR_SIZE)].map(async (element) =>
    element.setAttribute('style', await resources.resolveCss(element.getAttribute('style') ?? '', path)),
  )
  return Promise.all([...attributes, ...sheets, ...inlineStyles])
}
