// EPUB books as packages: a zip file with a fixed beginning, or the same files unpacked in a folder.
import { createWriteStream } from 'node:fs'
import { mkdir, readdir, readFile } from 'node:fs/promises'
import { dirname, join, posix, relative, sep } from 'node:path'
import type { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { Entry } from 'yauzl'
import yazl from 'yazl'
import { appLogger, inside, pathExists, placeFile } from '../../host'
import { readEntry, withPackage, type ZipPackage } from './zip-package'

const EPUB_TYPE = 'application/epub+zip'

export async function isUnpackedEpubFolder(folder: string): Promise<boolean> {
  const type = await readFile(join(folder, 'mimetype'), 'utf8').catch(() => '')
  return type.trim() === EPUB_TYPE && (await pathExists(join(folder, 'META-INF', 'container.xml')))
}

export async function zipEpubFolder(folder: string, target: string): Promise<void> {
  if (!(await isUnpackedEpubFolder(folder))) {
    const message = 'Invalid EPUB directory structure'
    appLogger.error(message, { folder })
    throw new Error(message)
  }
  const zip = new yazl.ZipFile()
  zip.on('error', (error) => (zip.outputStream as PassThrough).destroy(error))
  zip.addBuffer(Buffer.from(EPUB_TYPE), 'mimetype', { compress: false }) // readers look for it at the very start
  for (const path of await listFiles(folder)) {
    const name = relative(folder, path).replaceAll(sep, '/')
    if (name !== 'mimetype') zip.addFile(path, name, { compressionLevel: 9 })
  }
  zip.end()
  await placeFile(target, (path) => pipeline(zip.outputStream, createWriteStream(path)))
}

/** Without links, which may lead to any file of the user's. */
async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
}

/** Fails for a book with a link, or with a name that leads out of the folder. */
export const unpackEpub = (epub: string, folder: string): Promise<void> =>
  withPackage(epub, async ({ zip, entries }) => {
    for (const [name, entry] of entries) {
      const target = inside(folder, name)
      if (!target || isLink(entry)) throw new Error(`The book holds an unsafe entry: "${name}"`)
      await mkdir(dirname(target), { recursive: true, mode: 0o777 })
      await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(target))
    }
  })

export interface Picture {
  /** A media type. */
  type: string
  bytes: Uint8Array
}

/** The picture that the book names as its cover, else one that is called so; null when there is none to be read. */
export async function readEpubCover(epub: string): Promise<Picture | null> {
  try {
    return await withPackage(epub, async (book) => {
      const { items, coverId } = await readContents(book)
      const pictures = items.filter(({ type }) => type.startsWith('image/'))
      const cover =
        pictures.find(({ id, isCover }) => isCover || (coverId !== '' && id === coverId)) ??
        pictures.find(({ name }) => posix.basename(name) === 'cover.jpg') ??
        pictures.find(({ name }) => posix.basename(name) === 'cover.png')
      return cover ? { type: cover.type, bytes: await readEntry(book, cover.name) } : null
    })
  } catch (error) {
    appLogger.warn('Error parsing epub:', error)
    return null
  }
}

/** Hands the XHTML of the chapters to `read`, one after the other, and returns what it makes of them. */
export const readChapters = <T>(epub: string, read: (xhtml: string) => T): Promise<T[]> =>
  withPackage(epub, async (book) => {
    const { items, spine } = await readContents(book)
    const names = new Map(items.map(({ id, name }) => [id, name]))
    const results: T[] = []
    for (const id of spine) {
      const name = names.get(id)
      if (!name || !book.entries.has(name)) continue // some books name chapters that they don't hold
      results.push(read((await readEntry(book, name)).toString('utf8')))
    }
    return results
  })

/** The XHTML of the first chapter in reading order. */
export const readFirstChapter = (epub: string): Promise<string> =>
  withPackage(epub, async (book) => {
    const { items, spine } = await readContents(book)
    const chapter = items.find(({ id }) => id === spine[0])
    if (!chapter) throw new Error('The book has no chapters')
    return (await readEntry(book, chapter.name)).toString('utf8')
  })

const FILE_TYPE = 0o170000
const LINK = 0o120000

const isLink = (entry: Entry) => ((entry.externalFileAttributes >>> 16) & FILE_TYPE) === LINK

interface BookItem {
  id: string
  /** In the package. */
  name: string
  type: string
  isCover: boolean
}

interface BookContents {
  items: BookItem[]
  /** Ids of the chapters in reading order. */
  spine: string[]
  /** Where older books name their cover; else "". */
  coverId: string
}

async function readContents(book: ZipPackage): Promise<BookContents> {
  const container = await parseXml(await readEntry(book, 'META-INF/container.xml'))
  const packageName = container.all('rootfile')[0]?.getAttribute('full-path') ?? ''
  const contents = await parseXml(await readEntry(book, packageName))
  const attribute = (element: Element, name: string) => element.getAttribute(name) ?? ''
  return {
    items: contents.all('item').map((item) => ({
      id: attribute(item, 'id'),
      name: posix.join(posix.dirname(packageName), decodeURIComponent(attribute(item, 'href'))),
      type: attribute(item, 'media-type'),
      isCover: attribute(item, 'properties').split(/\s+/).includes('cover-image'),
    })),
    spine: contents.all('itemref').map((reference) => attribute(reference, 'idref')),
    coverId:
      contents
        .all('meta')
        .find((meta) => attribute(meta, 'name') === 'cover')
        ?.getAttribute('content') ?? '',
  }
}

/** Elements are found by their bare name: some books give each a prefix. */
async function parseXml(text: Buffer) {
  const { DOMParser } = await import('linkedom') // too large to load while the window starts
  const elements = [
    ...new DOMParser().parseFromString(text.toString('utf8'), 'text/xml').querySelectorAll('*'),
  ]
  return { all: (name: string) => elements.filter(({ localName }) => localName.replace(/^.*:/, '') === name) }
}
