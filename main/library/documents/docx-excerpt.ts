// The window draws the cover of a DOCX file with a renderer that first parses the whole file and blocks the window
// meanwhile. So it gets a copy with only the beginning of each long part.
import { buffer } from 'node:stream/consumers'
import yazl from 'yazl'
import { appLogger } from '../../host'
import { closeXml } from './xml-tags'
import { readEntry, readEntryStart, withPackage, type ZipPackage } from './zip-package'

const MAX_PART_BYTES = 256 * 1024 // About ten pages of text.
const MAX_MARKUP_BYTES = 8 * MAX_PART_BYTES
const MAX_MEDIA_BYTES = 32 * 1024 * 1024
const MAX_ENTRIES = 5000
const NEVER_DRAWN = /^(?:customXml|word\/(?:charts|diagrams|embeddings|glossary|ink))\//

/**
 * Returns undefined for a file that is damaged, or whose excerpt would still be too large. It then gets no cover, which
 * is better than a blocked window.
 */
export async function readDocxExcerpt(path: string): Promise<Buffer | undefined> {
  try {
    return await withPackage(path, packExcerpt)
  } catch (error) {
    appLogger.warn('A DOCX file gets no cover:', error)
    return undefined
  }
}

async function packExcerpt(docx: ZipPackage): Promise<Buffer> {
  if (docx.entries.size > MAX_ENTRIES) throw new Error('The document has too many parts')
  const excerpt = new yazl.ZipFile()
  const add = (name: string, bytes: Buffer) => excerpt.addBuffer(bytes, name, { compress: false })
  let markupBytes = 0
  let mediaBytes = 0
  for (const [name, { uncompressedSize }] of docx.entries) {
    if (NEVER_DRAWN.test(name)) continue
    const start = await readEntryStart(docx, name, MAX_PART_BYTES)
    const isWhole = start.length === uncompressedSize
    if (isMarkup(start)) {
      markupBytes += start.length
      if (markupBytes > MAX_MARKUP_BYTES) throw new Error('The document has too much markup')
      add(name, isWhole ? start : Buffer.from(closeXml(start.toString('utf8'))))
    } else if (mediaBytes + uncompressedSize <= MAX_MEDIA_BYTES) {
      mediaBytes += uncompressedSize
      add(name, isWhole ? start : await readEntry(docx, name))
    }
  }
  excerpt.end()
  return buffer(excerpt.outputStream)
}

/**
 * Decides by the content, because the renderer parses any part that a relationship names, even one with the name of a
 * picture.
 */
const isMarkup = (bytes: Buffer) => /^\s*(?:<|$)/.test(bytes.toString('utf8', 0, 64))
