// Moves page breaks to the start of paragraphs. Word stores where its pages last began. The renderer splits the
// paragraph there, and a numbered one would be drawn and counted twice.
import { paragraphProperties, wordElement } from './word-elements'

export function moveRenderedBreaks(source: Document) {
  const paragraphs = [...(bodyOf(source)?.children ?? [])]
  let isAtPageStart = true
  let isBreakDue = false
  for (const paragraph of paragraphs) {
    if (paragraph.localName !== 'p') {
      // The renderer cannot start a page with a table. Bookmarks between paragraphs take no space.
      if (paragraph.getElementsByTagNameNS('*', 'p').length) isAtPageStart = false
      continue
    }
    const breaks = [...paragraph.getElementsByTagNameNS('*', 'lastRenderedPageBreak')]
    const isBreakFirst = breaks.some((one) => !hasContentBefore(one, paragraph))
    if ((isBreakDue || isBreakFirst) && !isAtPageStart) beginPageWith(paragraph)
    isBreakDue = breaks.length > 0 && !isBreakFirst
    for (const one of breaks) one.remove()
    isAtPageStart = endsPage(paragraph)
  }
}

const bodyOf = (source: Document) => source.getElementsByTagNameNS('*', 'body').item(0)

const CONTENT = new Set(['t', 'drawing', 'pict', 'object', 'oMath', 'tab', 'sym'])

function hasContentBefore(place: Element, paragraph: Element): boolean {
  return [...paragraph.getElementsByTagNameNS('*', '*')].some(
    (element) =>
      CONTENT.has(element.localName) &&
      !element.closest('pPr') &&
      Boolean(place.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_PRECEDING),
  )
}

/** Returns whether the paragraph contains a page break that the author inserted, or the end of a section. */
const endsPage = (paragraph: Element): boolean =>
  paragraph.getElementsByTagNameNS('*', 'sectPr').length > 0 ||
  [...paragraph.getElementsByTagNameNS('*', 'br')].some(
    (one) => one.getAttributeNS(one.namespaceURI, 'type') === 'page',
  )

const beginPageWith = (paragraph: Element) =>
  paragraphProperties(paragraph).append(wordElement(paragraph.ownerDocument, 'pageBreakBefore'))
