// An opened EPUB file: its chapters, its table of contents and its files.
import { Book, type Packaging, type Section } from '@likecoin/epub-ts'
import { findBookFolder } from '../../../../base/book-folder'
import { type BookAddress, normalizeHref, resolveAddress } from './book-paths'
import { BookResources } from './book-resources'
import type { Chapter, ChapterTarget } from './chapter'
import { buildContents, type TocEntry } from './contents'

const RIGHT_TO_LEFT_LANGUAGE = /^(ar|dv|fa|he|ps|ur|yi)\b/i

export class BookPackage {
  readonly resources: BookResources
  /** The items of the spine that have a file. */
  readonly chapters: Chapter[]
  readonly contents: TocEntry[]

  /** Rejects for a file that is no book, has no chapter or is encrypted. */
  static async open(bytes: ArrayBuffer): Promise<BookPackage> {
    // By default the library would unpack every picture before the first page, and replace their names in the text of
    // the book too.
    const book = new TolerantBook({ replacements: 'none' })
    try {
      await Promise.all([book.open(bytes), book.opened, book.ready, book.loaded.pageList])
      const opened = new BookPackage(book)
      await opened.#requireReadable()
      return opened
    } catch (error) {
      book.destroy()
      throw error
    }
  }

  private constructor(readonly book: Book) {
    const { archive, packaging, navigation } = book
    this.resources = new BookResources((path) => archive?.zip?.file(path) ?? undefined)
    this.chapters = book.spine.spineItems.flatMap((section) => this.#toChapter(section) ?? [])
    this.#linkChapters()
    const navigationPath = this.#pathOf(packaging.navPath || packaging.ncxPath)
    this.contents = buildContents(navigation.toc, (href) => this.findTarget(href, navigationPath))
  }

  get direction(): 'ltr' | 'rtl' {
    const { direction, language = '' } = this.book.packaging.metadata
    const isRightToLeft =
      direction === 'rtl' || (direction !== 'ltr' && RIGHT_TO_LEFT_LANGUAGE.test(language))
    return isRightToLeft ? 'rtl' : 'ltr'
  }

  get language(): string | undefined {
    return this.book.packaging.metadata.language
  }

  get coverPath(): string {
    return this.#pathOf(this.book.packaging.coverPath)
  }

  /**
   * Returns the target of a link in the file at `basePath`. If the folder is wrong, a chapter with the same file name
   * is used.
   */
  findTarget(href: string, basePath: string): ChapterTarget | undefined {
    const address = href ? resolveAddress(href, basePath) : undefined
    const chapter = address && this.#findChapter(address)
    return chapter && { chapter, fragment: address.fragment }
  }

  dispose() {
    this.resources.dispose()
    this.book.destroy()
  }

  #findChapter({ path }: BookAddress) {
    const name = path.split('/').at(-1)
    return (
      this.chapters.find((chapter) => chapter.path === path) ??
      this.chapters.find((chapter) => chapter.path.split('/').at(-1) === name)
    )
  }

  /**
   * Returns the path of an item in the zip. An item such as "chapter.xhtml#part" names no file, and gets a path that
   * does not exist.
   */
  #pathOf(itemHref: string | undefined): string {
    const packagePath = this.book.container?.packagePath ?? ''
    return (itemHref && resolveAddress(itemHref.replaceAll('#', '%23'), packagePath)?.path) || ''
  }

  #toChapter(section: Section): Chapter | undefined {
    const { idref: id = '', index = 0, href = '', linear, properties = [] } = section
    const path = this.#pathOf(href)
    if (!this.resources.has(path)) return undefined
    const { packaging, displayOptions } = this.book
    const isFixedBook =
      packaging.metadata.layout === 'pre-paginated' || displayOptions?.fixedLayout === 'true'
    const isFixedLayout = isFixedBook
      ? !properties.includes('rendition:layout-reflowable')
      : properties.includes('rendition:layout-pre-paginated')
    return { id, index, href: normalizeHref(href), path, isLinear: Boolean(linear), isFixedLayout, section }
  }

  /**
   * Links each chapter to the next and the previous one. The library's own links stop at an item without a file, and
   * are missing for a chapter outside the reading order.
   */
  #linkChapters() {
    const linear = this.chapters.filter(({ isLinear }) => isLinear)
    for (const { section, index } of this.chapters) {
      section.next = () => linear.find((other) => other.index > index)?.section
      section.prev = () => linear.findLast((other) => other.index < index)?.section
    }
  }

  /**
   * Throws if the book has no chapters or encrypted ones. Encrypted fonts are common, and a book can be read without
   * them.
   */
  async #requireReadable() {
    if (!this.chapters.length) throw new Error('The book has no chapters')
    const listPath = 'META-INF/encryption.xml'
    if (!this.resources.has(listPath)) return
    const list = new DOMParser().parseFromString(await this.resources.readText(listPath), 'text/xml')
    const encrypted = [...list.getElementsByTagNameNS('*', 'CipherReference')].map(
      (reference) => resolveAddress(reference.getAttribute('URI') ?? '', '')?.path,
    )
    if (this.chapters.some(({ path }) => encrypted.includes(path))) throw new Error('The book is encrypted')
  }
}

class TolerantBook extends Book {
  /** The library looks for the book only at the root of the zip file. */
  override async unarchive(...given: Parameters<Book['unarchive']>) {
    const zip = await super.unarchive(...given)
    const folder = findBookFolder(Object.keys(zip.files))
    if (folder && this.archive) this.archive.zip = zip.folder(folder) ?? zip
    return zip
  }

  /** The library finds the parent of an entry in the contents by its id. In some books all share one id, or have none. */
  override async load(...given: Parameters<Book['load']>) {
    const content = await super.load(...given)
    const entries = content instanceof Document ? content.querySelectorAll('navPoint') : []
    for (const [index, entry] of entries.entries()) entry.id = `entry-${index}`
    return content
  }

  /** The library never finishes opening a book whose table of contents is missing or damaged. */
  override loadNavigation(packaging: Packaging) {
    return super.loadNavigation(packaging).catch((error) => {
      console.warn('The table of contents could not be read:', error)
      return super.loadNavigation({} as Packaging)
    })
  }
}
