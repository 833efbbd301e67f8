// Reads the Atom feed with which arXiv answers a query.
import { type ArxivPaper, idInAddress, joinLines, NOT_DOWNLOADED } from './paper'

/** Returns undefined for a text that is no feed. Throws arXiv's own message when the feed reports a bad query. */
export function parseFeed(xml: string): ArxivPaper[] | undefined {
  const feed = new DOMParser().parseFromString(xml, 'text/xml')
  if (feed.documentElement.localName !== 'feed' || feed.querySelector('parsererror')) return undefined
  const entries = elementsIn(feed.documentElement, 'entry')
  const error = entries.find((entry) => textIn(entry, 'id').includes('/api/errors'))
  if (error) throw new Error(joinLines(textIn(error, 'summary').trim()))
  return entries.map(toPaper)
}

function toPaper(entry: Element): ArxivPaper {
  const linkTitled = (title: string) =>
    elementsIn(entry, 'link')
      .findLast((link) => (link.getAttribute('title') ?? '') === title)
      ?.getAttribute('href') ?? ''
  return {
    arxivId: idInAddress(textIn(entry, 'id')),
    title: textIn(entry, 'title').trim(),
    authors: elementsIn(entry, 'author').flatMap((author) =>
      elementsIn(author, 'name').map((name) => name.textContent ?? ''),
    ),
    summary: textIn(entry, 'summary').trim(),
    published: textIn(entry, 'published'),
    updated: textIn(entry, 'updated'),
    categories: elementsIn(entry, 'category').map((category) => category.getAttribute('term') ?? ''),
    pdfLink: linkTitled('pdf'),
    absLink: linkTitled(''),
    ...NOT_DOWNLOADED,
  }
}

/** Compares the whole name, so that elements with the prefix "arxiv:" don't count. */
const elementsIn = (parent: Element, name: string) => [...parent.getElementsByTagName(name)]

const textIn = (parent: Element, name: string) => elementsIn(parent, name)[0]?.textContent ?? ''
