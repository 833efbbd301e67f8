// Extracts the paragraphs of a page: from its text layer, or by recognising a picture of it.
import { z } from 'zod/mini'
import type { PageChar, ViewerDocument } from '../../../base/pdf/types'
import type { DocumentPlace, OcrTextBox } from '../../../bridge/records'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { createPDFParagraphs } from './ocr-paragraphs'
import { getPDFParagraphs } from './text-paragraphs'

/** Scans often carry a page number or a stamp as text. */
const MIN_LINE_CHARS = 6
const OCR_SCALE = 3

const point = z.object({ x: z.number(), y: z.number() })
const textBox = z.object({ index: z.number(), text: z.string(), boxes: z.array(point).check(z.minLength(1)) })
const storedResult = z.object({ textBoxes: z.array(textBox).check(z.minLength(1)) })

/** The file that the reader shows. */
export interface ShownPages {
  document: Pick<ViewerDocument, 'getPageData'>
  /** False for a translation, whose pages are not those that `ocrContents` describes. */
  isOriginal: boolean
  /** Returns a PNG data URL. Called only when the page has to be recognised. */
  drawPage(pageIndex: number, scale: number): Promise<string>
}

export class PageContent {
  readonly #cache = new WeakMap<object, Map<number, Promise<string[]>>>()

  /** `ocrContents` holds the stored results by page number, from 1. */
  constructor(
    private readonly host: Pick<Sivu, 'app' | 'file'>,
    private readonly place: DocumentPlace,
    private readonly ocrContents: Map<number, unknown>,
  ) {}

  /**
   * Resolves to an empty list if the page has no text. Such a page, and one that failed, is read again at the next
   * call.
   */
  async extractPageParagraphs(shown: ShownPages, pageIndex: number): Promise<string[]> {
    const cache = this.#cache.get(shown.document) ?? new Map<number, Promise<string[]>>()
    this.#cache.set(shown.document, cache)
    const extraction = cache.get(pageIndex) ?? this.#extract(shown, pageIndex)
    cache.set(pageIndex, extraction)
    let paragraphs: string[] = []
    try {
      paragraphs = await extraction
      return paragraphs
    } finally {
      if (!paragraphs.length) cache.delete(pageIndex)
    }
  }

  async #extract(shown: ShownPages, pageIndex: number): Promise<string[]> {
    const { chars } = await shown.document.getPageData({ pageIndex })
    if (!hasLongLine(chars)) return createPDFParagraphs(await this.#recognize(shown, pageIndex))
    return getPDFParagraphs(chars)
  }

  async #recognize({ isOriginal, drawPage }: ShownPages, pageIndex: number): Promise<OcrTextBox[]> {
    const stored = isOriginal && storedResult.safeParse(this.ocrContents.get(pageIndex + 1)).data
    if (stored) return stored.textBoxes
    const result = await this.host.app.ocr(await drawPage(pageIndex, OCR_SCALE))
    if (!result) throw new Error(storeMessage('sivu2813', '文字识别失败。'))
    if (isOriginal && result.textBoxes.length) {
      this.ocrContents.set(pageIndex + 1, result)
      // The user still gets the text when the disk is full; only the next opening has to recognise it again.
      await this.host.file
        .updateOcrContents([...this.ocrContents], this.place)
        .catch((error) => console.error('The recognised text of a page was not stored:', error))
    }
    return result.textBoxes
  }
}

function hasLongLine(chars: readonly PageChar[]): boolean {
  let length = 0
  for (const { spaceAfter, lineBreakAfter } of chars) {
    length += spaceAfter ? 2 : 1
    if (length >= MIN_LINE_CHARS) return true
    if (lineBreakAfter) length = 0
  }
  return false
}
