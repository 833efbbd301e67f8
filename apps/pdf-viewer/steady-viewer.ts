import type { PDFPageProxy } from 'pdfjs-dist'
import type { PageArrangement } from '../../base/pdf/viewer-page'
import { PDFViewer, PixelsPerInch, RenderingStates, ScrollMode } from './engine'

const FITTING_MARGINS = 40 // what the engine leaves free when it fits pages into the width
const REST_MS = 250 // between two turns of the wheel
const SETTLING_MS = 200 // panels beside a document slide in when it is shown again

/**
 * The engine's viewer, for a frame that may be hidden. Without a size nothing is in sight, and the place and the zoom
 * must not follow from that.
 */
export class SteadyViewer extends PDFViewer {
  #isHidden = false
  #isDrawingHeld = false
  /** Numbers of the pages in sight, also of those that were when the frame was hidden. */
  #seen = new Set<number>()
  #fittedSize = ''
  #settling: ReturnType<typeof setTimeout> | undefined
  #waiting: (() => void)[] = []
  /** For the pages in sight to be drawn. */
  #waitingForPages: (() => void)[] = []
  /** When the pages were scrolled or zoomed. */
  #lastMove = 0
  #startReadingSizes: (() => void) | undefined
  #resting: ReturnType<typeof setTimeout> | undefined

  constructor(options: ConstructorParameters<typeof PDFViewer>[0]) {
    super({ ...options, l10n: silentTexts as never, removePageBorders: true }) // they shift the places of pointers
    this.removePageBorders = false // it has none now, but keeps a margin when it fits pages into the frame
    new ResizeObserver(() => this.#fit()).observe(this.container)
    // Where pages are small, one of them in advance is too little for a quick turn of the wheel.
    const { getHighestPriority } = this.#queue
    this.#queue.getHighestPriority = function (visible, pages, isScrolledDown, _, ...others) {
      return getHighestPriority.call(this, visible, pages, isScrolledDown, true, ...others)
    }
    // The engine would draw thumbnails of its own then.
    this.#queue.isThumbnailViewEnabled = true
    this.#queue.setThumbnailViewer({ forceRendering: () => this.#reportDrawn() })
  }

  /**
   * Once a page is drawn, the engine asks its worker for the sizes of all pages. In a long book the other pages in sight
   * would wait behind these requests, so the engine hears of the first page only when those are drawn too.
   */
  override setDocument(pdfDocument: Parameters<PDFViewer['setDocument']>[0]) {
    super.setDocument(pdfDocument)
    if (!pdfDocument) return
    const firstPage = this._onePageRenderedCapability as { resolve(value: unknown): void }
    const { resolve } = firstPage
    firstPage.resolve = (value) => {
      this.#startReadingSizes = () => resolve(value)
    }
  }

  /**
   * For the next document. The engine would first lay out all pages in their own size and one below the other, and then
   * again for spreads and for the zoom.
   */
  arrange(firstPage: PDFPageProxy, { scale, scrollMode = 0, spreadMode = 0 }: PageArrangement) {
    this.scrollMode = scrollMode
    this.spreadMode = spreadMode
    const pagesInRow = spreadMode && scrollMode !== ScrollMode.HORIZONTAL ? 2 : 1
    const { width } = firstPage.getViewport({ scale: PixelsPerInch.PDF_TO_CSS_UNITS })
    const fittingScale = (this.#widthBesideScrollbar - FITTING_MARGINS) / width / pagesInRow
    this._currentScale = Number(scale) / 100 || fittingScale // The engine itself corrects it for other ways to fit.
    this.eventBus.dispatch('scalechanging', { source: this, scale: this._currentScale })
  }

  /** Runs it once the frame has a size: nothing can be scrolled or zoomed before. */
  whenVisible(action: () => void) {
    if (this.#hasSize) action()
    else this.#waiting.push(action)
  }

  /** For a move in several steps: the pages in sight after the last one would wait for those passed before. */
  withoutDrawing(move: () => void) {
    this.#isDrawingHeld = true
    try {
      move()
    } finally {
      this.#isDrawingHeld = false
    }
  }

  whenPagesDrawn(): Promise<void> {
    return new Promise((resolve) => {
      this.#waitingForPages.push(resolve)
      this.#queue.renderHighestPriority()
    })
  }

  setHidden(isHidden: boolean) {
    this.#isHidden = isHidden
    clearTimeout(this.#settling)
    this.#settling = undefined
    if (isHidden) return
    this.#settle()
    this.update()
  }

  releasePictures() {
    for (const page of this.getCachedPageViews()) if (!this.#seen.has(page.id)) page.destroy()
    this.pdfDocument?.cleanup().catch(() => {}) // a page that is just being drawn keeps its resources a little longer
  }

  override _getVisiblePages() {
    const visible = super._getVisiblePages() as { ids: Set<number> }
    this.#seen = visible.ids
    return visible
  }

  override update() {
    if (this.#isDrawingHeld || !this.#isInSight) return
    this.#lastMove = performance.now()
    super.update()
  }

  override forceRendering(visiblePages?: unknown) {
    const isDrawing = this.#isInSight && super.forceRendering(visiblePages)
    if (this.#startReadingSizes && (!isDrawing || this.#areSeenPagesDrawn)) {
      this.#startReadingSizes()
      this.#startReadingSizes = undefined
    }
    return isDrawing
  }

  get #areSeenPagesDrawn() {
    return [...this.#seen].every((id) => this.getPageView(id - 1).renderingState === RenderingStates.FINISHED)
  }

  get #hasSize() {
    return this.container.clientWidth > 0
  }

  /** There is none before there are pages. */
  get #widthBesideScrollbar() {
    const { style } = this.container
    style.overflowY = 'scroll'
    const { clientWidth } = this.container
    style.overflowY = ''
    return clientWidth
  }

  get #isInSight() {
    return !this.#isHidden && this.#hasSize // in this order: asking for the size of what is hidden lays it out
  }

  /** Made by the engine, whose types lack half of it. */
  get #queue() {
    return this.renderingQueue as unknown as {
      isThumbnailViewEnabled: boolean
      getHighestPriority(
        visible: object,
        pages: object[],
        isScrolledDown: boolean,
        isTwoAhead?: boolean,
        ...others: boolean[]
      ): unknown
      setThumbnailViewer(viewer: { forceRendering(): boolean }): void
      renderHighestPriority(): void
    }
  }

  /** Not while one scrolls: the next page would have to wait for whatever is begun now. */
  #reportDrawn() {
    const rest = this.#lastMove + REST_MS - performance.now()
    if (rest > 0 && !this.#isHidden) {
      this.#resting ??= setTimeout(() => {
        this.#resting = undefined
        this.#queue.renderHighestPriority()
      }, rest)
      return false
    }
    const waiting = this.#waitingForPages
    this.#waitingForPages = []
    for (const resolve of waiting) resolve()
    return waiting.length > 0
  }

  #fit() {
    if (!this.#hasSize) return
    if (this.#settling) this.#settle()
    else if (!this.#isHidden) this.#fitPages()
    this.update()
    const waiting = this.#waiting
    this.#waiting = []
    for (const action of waiting) action()
  }

  /** Most often it has its old size again in the end, and nothing needs to be zoomed or drawn. */
  #settle() {
    clearTimeout(this.#settling)
    this.#settling = setTimeout(() => {
      this.#settling = undefined
      this.#fit()
    }, SETTLING_MS)
  }

  #fitPages() {
    const { clientWidth, clientHeight } = this.container
    const size = `${clientWidth} × ${clientHeight}`
    if (size === this.#fittedSize) return
    this.#fittedSize = size
    const scale = this.currentScaleValue
    if (!scale || !Number.isNaN(Number(scale))) return
    const isAtTop = this.container.scrollTop === 0
    this.currentScaleValue = scale // such as "page-width"
    if (isAtTop) this.container.scrollTop = 0 // The engine would scale the margin above the first page too.
  }
}

/** The engine's texts are for parts that this page does not have. */
const silentTexts = { pause() {}, resume() {} }
