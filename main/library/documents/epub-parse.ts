// Reads the chapters, the table of contents and the metadata of a book.
import { Parser } from 'htmlparser2'
import type { EpubTocEntry, ParsedEpub } from '../../../bridge/epub'
import { appLogger } from '../../host'
import { readContents, resolveHref } from './epub-package'
import { readEntry, withPackage } from './zip-package'

const NCX_TYPE = 'application/x-dtbncx+xml'
const MAX_DEPTH = 500 // The parser's work for each tag grows with the number of open ones.

export const parseEpub = (epub: string): Promise<ParsedEpub> =>
  withPackage(epub, async (book) => {
    const read = async (name: string) => String(await readEntry(book, name))
    const { xml, items, spine: ids } = await readContents(book)
    const names = new Map(items.map(({ id, name }) => [id, name]))
    const spine = ids.map((id) => ({ id, href: names.get(id) ?? '' }))

    const present = items.filter(({ name }) => book.entries.has(name))
    const navigation =
      present.find((item) => item.isNavigation) ?? present.find(({ type }) => type === NCX_TYPE)
    const toc = navigation ? readToc(await read(navigation.name), navigation.name) : []
    const titles = new Map(toc.toReversed().map(({ href, title }) => [href.split('#')[0], title]))

    const chapters: ParsedEpub['chapters'] = []
    for (const [order, { id, href }] of spine.entries()) {
      // Some books list positions inside a chapter as items of their own.
      if (!book.entries.has(href)) continue
      try {
        chapters.push({
          id,
          title: titles.get(href) || `Chapter ${order + 1}`,
          href,
          content: await read(href),
          order,
        })
      } catch (error) {
        appLogger.warn(`Error loading chapter ${id}`, error)
      }
    }
    return { chapters, toc, metadata: readMetadata(xml), spine }
  })

/**
 * Returns a flat list in the order of the file. An entry is a `navPoint` of an NCX, or an `li` in the `nav` of the type
 * "toc".
 */
function readToc(xml: string, ownName: string): EpubTocEntry[] {
  const entries: EpubTocEntry[] = []
  const open: EpubTocEntry[] = []
  let isInToc = false
  const isEntry = (name: string) => name === 'navpoint' || (name === 'li' && isInToc)
  walk(xml, {
    open(name, { id = '', href, src, ...attributes }) {
      if (name === 'nav') isInToc = /\btoc\b/.test(attributes['epub:type'] ?? '')
      const entry = open.at(-1)
      const address = { a: href, content: src }[name]
      if (entry && typeof address === 'string')
        entry.href ||= address.startsWith('#') ? ownName + address : resolveHref(address, ownName)
      if (!isEntry(name)) return
      const next = { id, title: '', href: '', level: open.length }
      entries.push(next)
      open.push(next)
    },
    text(text) {
      const entry = open.at(-1)
      if (entry) entry.title += text
    },
    close(name) {
      if (isEntry(name)) open.pop()
      if (name === 'nav') isInToc = false
    },
  })
  return entries.map((entry) => ({ ...entry, title: entry.title.replace(/\s+/g, ' ').trim() }))
}

/** Returns the first value of each field. */
function readMetadata(xml: string): ParsedEpub['metadata'] {
  const metadata = { title: '', creator: '', language: '', publisher: '' }
  let text = ''
  walk(xml, {
    open() {
      text = ''
    },
    text(piece) {
      text += piece
    },
    close(name) {
      if (Object.hasOwn(metadata, name)) metadata[name as keyof typeof metadata] ||= text.trim()
    },
  })
  return metadata
}

interface Visitor {
  /** `name` is in lower case and has no prefix. */
  open(name: string, attributes: Record<string, string>): void
  text(text: string): void
  close(name: string): void
}

function walk(xml: string, visitor: Visitor) {
  const localName = (name: string) => name.slice(name.indexOf(':') + 1).toLowerCase()
  let depth = 0
  const parser = new Parser(
    {
      onopentag(name, attributes) {
        if (++depth > MAX_DEPTH) throw new Error('The book is damaged: its description is nested too deeply')
        visitor.open(localName(name), attributes)
      },
      ontext: visitor.text,
      onclosetag(name) {
        depth--
        visitor.close(localName(name))
      },
    },
    { xmlMode: true },
  )
  parser.end(xml)
}
