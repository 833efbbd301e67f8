import { GlyphCollector } from './glyphs'
import { markHyphens } from './hyphens'
import { findLandmarks, type Landmarks } from './landmarks'
import type { Letter } from './letters'
import { toReadingOrder } from './line-order'
import { markHeads } from './running-heads'
import { TextPage } from './text-page'

/** The part of the engine's document that gives access to its text. */
export interface EngineDocument {
  getPage(pageIndex: number): Promise<EnginePage>
  ensureDoc(property: 'numPages'): Promise<number>
}

interface EnginePage {
  extractTextContent(options: Job & { intersector: GlyphCollector }): Promise<void>
}

/** The engine needs these objects to read a page. */
export type Job = { handler: unknown; task: unknown }

/** The distances of the pages that are compared. In books, the headers of left and right pages differ. */
const NEIGHBOURS = [1, -1, 2, -2]

/** A page and its neighbours on both sides. Their letters take about a megabyte each. */
const KEPT_PAGES = 5

const ignoredText = { enqueue() {}, ready: Promise.resolve(), desiredSize: Number.MAX_SAFE_INTEGER }

/**
 * Reads the text of pages, and keeps the pages that were used last. Headers are recognised by comparing a page with its
 * neighbours.
 */
export class DocumentText {
  readonly #pages = new Map<number, Promise<TextPage>>()
  readonly #marked = new WeakSet<TextPage>()
  readonly #landmarks = new Map<number, Promise<Landmarks>>()

  constructor(private readonly document: EngineDocument) {}

  countPages(): Promise<number> {
    return this.document.ensureDoc('numPages')
  }

  /** Returns a page on which headers, footers and the hyphens of line ends are marked. */
  async getRunningPage(pageIndex: number, job: Job): Promise<TextPage> {
    const page = await this.#getPage(pageIndex, job)
    if (this.#marked.has(page)) return page
    const neighbours = new Map<number, TextPage>()
    for (const distance of NEIGHBOURS) {
      const neighbour = await this.#findPage(pageIndex + distance, job)
      if (neighbour) neighbours.set(distance, neighbour)
    }
    markHeads(page, neighbours)
    markHyphens(page, neighbours)
    this.#marked.add(page)
    return page
  }

  /** Returns the parts of a page to which texts elsewhere may refer. They are small, so they are kept for all pages. */
  getLandmarks(pageIndex: number, job: Job): Promise<Landmarks> {
    const known = this.#landmarks.get(pageIndex) ?? this.#readLandmarks(pageIndex, job)
    this.#landmarks.set(pageIndex, known)
    return known
  }

  /** Returns the letters in reading order, with the gaps between them marked. */
  async readLetters(pageIndex: number, job: Job): Promise<Letter[]> {
    const page = await this.document.getPage(pageIndex)
    const intersector = new GlyphCollector()
    const options = { sink: ignoredText, includeMarkedContent: false, disableNormalization: true }
    await page.extractTextContent({ ...job, ...options, intersector })
    return toReadingOrder(intersector.content)
  }

  async #readLandmarks(pageIndex: number, job: Job): Promise<Landmarks> {
    await pause()
    const page = await (this.#pages.get(pageIndex) ?? this.#readPage(pageIndex, job)).catch(() => undefined)
    return page ? findLandmarks(page) : { parts: new Map() }
  }

  #getPage(pageIndex: number, job: Job): Promise<TextPage> {
    const page = this.#pages.get(pageIndex) ?? this.#readPage(pageIndex, job)
    this.#pages.delete(pageIndex) // Adding it again makes it the newest.
    this.#pages.set(pageIndex, page)
    for (const oldest of this.#pages.keys()) {
      if (this.#pages.size <= KEPT_PAGES) break
      this.#pages.delete(oldest)
    }
    return page
  }

  /** Returns undefined when there is no such page or it can't be read. */
  async #findPage(pageIndex: number, job: Job): Promise<TextPage | undefined> {
    if (pageIndex < 0 || pageIndex >= (await this.countPages())) return undefined
    return this.#getPage(pageIndex, job).catch(() => undefined)
  }

  async #readPage(pageIndex: number, job: Job): Promise<TextPage> {
    try {
      return new TextPage(await this.readLetters(pageIndex, job))
    } catch (error) {
      this.#pages.delete(pageIndex)
      throw error
    }
  }
}

/** Lets pending requests for drawing pages run first. */
const pause = () => new Promise((resolve) => setTimeout(resolve))
