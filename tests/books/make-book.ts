// Books for journeys and benchmarks.
import { readFileSync } from 'node:fs'
import { buffer } from 'node:stream/consumers'
import yazl from 'yazl'
import { samplePath } from '../samples'

export const sampleBook = (debianPackage: string, name: string) =>
  readFileSync(samplePath(debianPackage, name))

interface BookOptions {
  /** The bodies of "c0.xhtml", "c1.xhtml" …, which the table of contents calls "Chapter 1", "Chapter 2" … */
  chapters: string[]
  /**
   * Put unescaped into the head of every page, the table of contents included, so it must be
   * well-formed XML.
   */
  head?: string
  /**
   * Becomes "style.css", which all generated pages link to.
   */
  css?: string
  /**
   * The direction in which the pages progress. Without it the spine says "ltr".
   */
  direction?: 'rtl'
  /** More files, by name. Names that end in ".png" are listed as pictures. */
  files?: Record<string, string | Buffer>
}

/** Returns an EPUB 3 file, which is valid if its chapters are. */
export function makeBook({
  chapters,
  head = '',
  css = '',
  direction,
  files = {},
}: BookOptions): Promise<Buffer> {
  // Joins one text per chapter: with two chapters, an item for c0 is followed by one for c1. The
  // manifest, the spine and the table of contents all use it, which keeps their numbers in step.
  const each = (toText: (index: number) => string) => chapters.map((_, index) => toText(index)).join('')
  // For "a.png" and "b.js", the manifest lists "a.png" as p0, while "b.js" is in the archive
  // without an item.
  const pictures = Object.keys(files).filter((name) => name.endsWith('.png'))
  // The body is inserted as it is, so a bare "&" or an unclosed tag in a chapter makes the page
  // invalid XHTML.
  const page = (body: string) => `<?xml version="1.0" encoding="utf-8"?>
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops">
<head><title>Book</title>${head}<link rel="stylesheet" href="style.css"/></head><body>${body}</body></html>`
  // The order matters: EPUB wants "mimetype" as the first file of the archive, and the entries are
  // written in the order of these keys. The caller's files come last, so one named "style.css"
  // replaces the generated one. The spine ends with the table of contents, which a reader
  // therefore reaches after the last chapter.
  const entries = {
    mimetype: 'application/epub+zip',
    'META-INF/container.xml': `<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
      <rootfiles><rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>`,
    'book.opf': `<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="id">
      <metadata xmlns:dc="http://purl.org/dc/elements/1.1/">
        <dc:identifier id="id">book</dc:identifier><dc:title>Book</dc:title><dc:language>en</dc:language>
        <meta property="dcterms:modified">2026-01-01T00:00:00Z</meta>
      </metadata>
      <manifest>
        <item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/>
        <item id="style" href="style.css" media-type="text/css"/>
        ${pictures.map((name, index) => `<item id="p${index}" href="${name}" media-type="image/png"/>`).join('')}
        ${each((index) => `<item id="c${index}" href="c${index}.xhtml" media-type="application/xhtml+xml"/>`)}
      </manifest>
      <spine page-progression-direction="${direction ?? 'ltr'}">
        ${each((index) => `<itemref idref="c${index}"/>`)}<itemref idref="nav"/>
      </spine>
    </package>`,
    'nav.xhtml': page(
      `<nav epub:type="toc"><ol>${each((index) => `<li><a href="c${index}.xhtml">Chapter ${index + 1}</a></li>`)}</ol></nav>`,
    ),
    'style.css': css,
    ...Object.fromEntries(chapters.map((body, index) => [`c${index}.xhtml`, page(body)])),
    ...files,
  }
  // Nothing is compressed, which EPUB demands for "mimetype".
  const zip = new yazl.ZipFile()
  for (const [name, content] of Object.entries(entries))
    zip.addBuffer(Buffer.from(content), name, { compress: false })
  // Says that no more files follow. Without it the stream would not end, and buffer() would wait
  // forever.
  zip.end()
  return buffer(zip.outputStream)
}

/**
 * The space at the end keeps the sentences apart when they are repeated.
 */
const SENTENCE =
  'The keeper climbs the ninety-one steps and trims the wick while the fog comes in from the sea. '

/** Returns paragraphs with the ids "A0", "A1" … Each begins with its id. */
export const paragraphs = (prefix: string, count: number) =>
  Array.from(
    { length: count },
    (_, index) => `<p id="${prefix}${index}">${prefix}${index} ${SENTENCE.repeat(3)}</p>`,
  ).join('')

/** One grey pixel. */
export const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg==',
  'base64',
)
