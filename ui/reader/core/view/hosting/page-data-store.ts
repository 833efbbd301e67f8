import type { PageData, ViewerDocument } from '../../../../../base/pdf/types'

/** The characters of a page take about half a megabyte when they are used. */
const MAX_PAGES = 40

/** Keeps the characters and links of the pages that were needed last. */
export class PageDataStore {
  readonly pages = new Map<number, PageData>()
  /** The pages that are never evicted. */
  pinned: readonly number[] = []
  readonly #linked = new WeakSet<PageData>()
  readonly #reading = new Map<number, Promise<PageData | undefined>>()

  /** Resolves to undefined if the page cannot be read. */
  async ensure(document: ViewerDocument, pageIndex: number): Promise<PageData | undefined> {
    const known = this.pages.get(pageIndex)
    if (known) {
      this.#keep(pageIndex, known)
      return known
    }
    const reading = this.#reading.get(pageIndex) ?? this.#read(document, pageIndex)
    this.#reading.set(pageIndex, reading)
    return reading
  }

  /** Adds the references that are found in the text of a page. Does so only once. Resolves to whether there are any. */
  async completeLinks(document: ViewerDocument, pageIndex: number): Promise<boolean> {
    const data = this.pages.get(pageIndex)
    if (!data || this.#linked.has(data)) return false
    this.#linked.add(data)
    const overlays = await document.getAllLinks({ pageIndex })
    if (!overlays.length || this.pages.get(pageIndex) !== data) return false
    data.overlays = overlays
    return true
  }

  async #read(document: ViewerDocument, pageIndex: number): Promise<PageData | undefined> {
    try {
      const data = await document.getPageData({ pageIndex })
      this.#keep(pageIndex, data)
      return data
    } catch (error) {
      console.warn(`The characters of page ${pageIndex + 1} could not be read:`, error)
      return undefined
    } finally {
      this.#reading.delete(pageIndex)
    }
  }

  #keep(pageIndex: number, data: PageData) {
    this.pages.delete(pageIndex) // Setting it again makes it the newest.
    this.pages.set(pageIndex, data)
    for (const oldest of this.pages.keys()) {
      if (this.pages.size <= MAX_PAGES) return
      if (!this.pinned.includes(oldest)) this.pages.delete(oldest)
    }
  }
}
