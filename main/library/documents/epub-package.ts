// Reads and writes EPUB books. A book is a zip file with a fixed beginning, or the same files unpacked in a folder.
import { createWriteStream } from 'node:fs'
import { mkdir, readFile } from 'node:fs/promises'
import { dirname, join, posix } from 'node:path'
import { unescape as percentDecode } from 'node:querystring'
import type { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { sumBy } from 'es-toolkit'
import { lookup } from 'mrmime'
import type { Entry } from 'yauzl'
import yazl from 'yazl'
import { CodedError } from '../../../base/errors/coded-error'
import { appLogger, inside, pathExists, placeFile, wouldFillDisk } from '../../host'
import { listFolder } from '../disk/host-files'
import { findElements, readTags } from './xml-tags'
import { readEntry, readEntryStart, withPackage, type ZipPackage } from './zip-package'

export const EPUB_TYPE = 'application/epub+zip'
const MAX_PICTURE_BYTES = 16 * 1024 * 1024
const MAX_CONTENTS_BYTES = 2 * 1024 * 1024 // The package document of a book with ten thousand chapters fits.
const FIRST_PAGE_BYTES = 256 * 1024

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
  // Readers expect this entry at the very start of the file.
  zip.addBuffer(Buffer.from(EPUB_TYPE), 'mimetype', { compress: false })
  for (const { name, file } of await listFolder(folder))
    if (name !== 'mimetype') zip.addFile(file, name, { compressionLevel: 9 })
  zip.end()
  await placeFile(target, (path) => pipeline(zip.outputStream, createWriteStream(path)))
}

/**
 * Throws for a book with a link, with a name that leads out of the folder, or with contents that would fill the disk.
 */
export const unpackEpub = (epub: string, folder: string): Promise<void> =>
  withPackage(epub, async ({ zip, entries }) => {
    const unpackedBytes = sumBy([...entries.values()], (entry) => entry.uncompressedSize)
    if (wouldFillDisk(unpackedBytes, zip.fileSize))
      throw new CodedError(
        'bookDamaged',
        {},
        { message: 'The book is damaged: it unpacks to an absurd size' },
      )
    for (const [name, entry] of entries) {
      const target = inside(folder, name)
      if (!target || isLink(entry))
        throw new CodedError('bookDamaged', {}, { message: `The book holds an unsafe entry: "${name}"` })
      await mkdir(dirname(target), { recursive: true, mode: 0o777 })
      await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(target))
    }
  })

export interface Picture {
  /** A media type. */
  type: string
  bytes: Uint8Array
}

/**
 * Returns the picture that the book names as its cover, or else one whose name says so. Returns null when there is none
 * or it can't be read.
 */
export async function readEpubCover(epub: string): Promise<Picture | null> {
  try {
    return await withPackage(epub, async (book) => {
      const { items, coverId } = await readContents(book)
      const pictures = items.filter(({ type }) => type.startsWith('image/'))
      const cover =
        pictures.find(({ id, isCover }) => isCover || (coverId !== '' && id === coverId)) ??
        pictures.find(({ name }) => posix.basename(name) === 'cover.jpg') ??
        pictures.find(({ name }) => posix.basename(name) === 'cover.png')
      return cover ? { type: cover.type, bytes: await readEntry(book, cover.name, MAX_PICTURE_BYTES) } : null
    })
  } catch (error) {
    appLogger.warn('Error parsing epub:', error)
    return null
  }
}

/**
 * Calls `read` with the XHTML of each chapter in turn, and returns the results. With `onError`, a chapter that fails is
 * left out. Without it, the error is thrown.
 */
export const readChapters = <T>(
  epub: string,
  read: (xhtml: string) => T,
  onError?: (chapterId: string, error: unknown) => void,
): Promise<T[]> =>
  withPackage(epub, async (book) => {
    const { items, spine } = await readContents(book)
    const names = new Map(items.map(({ id, name }) => [id, name]))
    const results: T[] = []
    for (const id of spine) {
      const name = names.get(id)
      if (!name || !book.entries.has(name)) continue // Some books name chapters that they don't contain.
      try {
        results.push(read((await readEntry(book, name)).toString('utf8')))
      } catch (error) {
        if (!onError) throw error
        onError(id, error)
      }
    }
    return results
  })

/** Returns the first picture of the first chapter. Many books that name no cover begin with a page that shows it. */
export const readFirstPicture = (epub: string): Promise<Picture | undefined> =>
  withPackage(epub, async (book) => {
    const { items, spine } = await readContents(book)
    const chapter = items.find(({ id }) => id === spine[0])
    if (!chapter) throw new CodedError('bookDamaged', {}, { message: 'The book has no chapters' })
    const page = await readEntryStart(book, chapter.name, FIRST_PAGE_BYTES)
    const source = findElements(readTags(page.toString('utf8')), 'img')[0]?.get('src') ?? ''
    const name = findPicture(book, chapter.name, percentDecode(source))
    return name
      ? { type: lookup(name) ?? '', bytes: await readEntry(book, name, MAX_PICTURE_BYTES) }
      : undefined
  })

/** Finds a picture by its address or, if that is wrong, by the names of the file and the folder around it. */
function findPicture({ entries }: ZipPackage, chapter: string, source: string): string | undefined {
  const exact = posix.join(posix.dirname(chapter), source)
  if (entries.has(exact)) return exact
  const ending = `/${source.split('/').slice(-2).join('/')}`
  return [...entries.keys()].find((name) => `/${name}`.endsWith(ending))
}

const FILE_TYPE = 0o170000
const LINK = 0o120000

const isLink = (entry: Entry) => ((entry.externalFileAttributes >>> 16) & FILE_TYPE) === LINK

interface BookItem {
  id: string
  /** The file's name in the package. */
  name: string
  type: string
  isCover: boolean
  /** Whether the item is the table of contents of an EPUB 3 book. */
  isNavigation: boolean
}

interface BookContents {
  /** The package document itself. */
  xml: string
  items: BookItem[]
  /** Ids of the chapters in reading order. */
  spine: string[]
  /** The id of the cover, which EPUB 2 books name, or "". */
  coverId: string
}

export async function readContents(book: ZipPackage): Promise<BookContents> {
  const readXml = async (name: string) => String(await readEntry(book, name, MAX_CONTENTS_BYTES))
  const [rootFile] = findElements(readTags(await readXml('META-INF/container.xml')), 'rootfile')
  const packageName = rootFile?.get('full-path') ?? ''
  const xml = await readXml(packageName)
  const contents = readTags(xml)
  const coverMeta = findElements(contents, 'meta').find((meta) => meta.get('name') === 'cover')
  return {
    xml,
    items: findElements(contents, 'item').map((item) => ({
      id: item.get('id') ?? '',
      name: resolveHref(item.get('href') ?? '', packageName),
      type: item.get('media-type') ?? '',
      isCover: (item.get('properties') ?? '').split(/\s+/).includes('cover-image'),
      isNavigation: (item.get('properties') ?? '').split(/\s+/).includes('nav'),
    })),
    spine: findElements(contents, 'itemref').map((reference) => reference.get('idref') ?? ''),
    coverId: coverMeta?.get('content') ?? '',
  }
}

/**
 * Returns the name in the package to which an address in the file `base` leads. A "%" that begins no escape sequence is
 * kept.
 */
export const resolveHref = (href: string, base: string): string =>
  posix.join(posix.dirname(base), percentDecode(href))
