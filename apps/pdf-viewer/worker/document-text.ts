import { type EngineOrder, GlyphCollector } from './glyphs'
import { type Letter, toLetters } from './letters'
import { TextPage } from './text-page'

/** The engine's document, as far as its text goes. */
export interface EngineDocument {
  getPage(pageIndex: number): Promise<EnginePage>
  ensureDoc(property: 'numPages'): Promise<number>
}

interface EnginePage {
  extractTextContent(options: object): Promise<void>
}

/** What the engine wants to be told about who reads. */
export type Job = { handler: unknown; task: unknown }

/** A page and its neighbours on both sides; their letters take about a megabyte each. */
const KEPT_PAGES = 5

const ignoredText = { enqueue() {}, ready: Promise.resolve(), desiredSize: Number.MAX_SAFE_INTEGER }

/** The texts of the pages that were needed last: what a page has in common with its neighbours tells heads from text. */
export class DocumentText {
  static readonly #known = new WeakMap<EngineDocument, DocumentText>()
  readonly #pages = new Map<number, Promise<TextPage>>()

  constructor(
    private readonly document: EngineDocument,
    private readonly orderText: EngineOrder,
  ) {}

  static of(document: EngineDocument, orderText: EngineOrder): DocumentText {
    const known = DocumentText.#known.get(document) ?? new DocumentText(document, orderText)
    DocumentText.#known.set(document, known)
    return known
  }

  getPage(pageIndex: number, job: Job): Promise<TextPage> {
    const page = this.#pages.get(pageIndex) ?? this.#readPage(pageIndex, job)
    this.#pages.delete(pageIndex) // so that it becomes the newest
    this.#pages.set(pageIndex, page)
    for (const oldest of this.#pages.keys()) {
      if (this.#pages.size <= KEPT_PAGES) break
      this.#pages.delete(oldest)
    }
    return page
  }

  /** Undefined where the document has no page, or one that cannot be read. */
  async findPage(pageIndex: number, job: Job): Promise<TextPage | undefined> {
    if (pageIndex < 0 || pageIndex >= (await this.document.ensureDoc('numPages'))) return undefined
    return this.getPage(pageIndex, job).catch(() => undefined)
  }

  async readLetters(pageIndex: number, job: Job): Promise<Letter[]> {
    const page = await this.document.getPage(pageIndex)
    const intersector = new GlyphCollector(this.orderText)
    await page.extractTextContent({
      ...job,
      intersector,
      sink: ignoredText,
      includeMarkedContent: false,
      disableNormalization: true,
    })
    return toLetters(intersector.content)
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
