import type { PDFPageProxy } from 'pdfjs-dist'
import type { PageArrangement } from '../../base/pdf/viewer-page'
import { PDFViewer, PixelsPerInch, RenderingStates, ScrollMode } from './engine'

const FITTING_MARGINS = 40 // The engine leaves this margin when it fits pages to the width.
const REST_MS = 250 // Two turns of the wheel follow each other faster.
const SETTLING_MS = 200 // When a document is shown again, panels slide in beside it for this long.

/**
 * The engine's viewer for a frame that can be hidden. A hidden frame has no size, which must not change the scroll
 * position and the zoom.
 */
export class SteadyViewer extends PDFViewer {
  #isHidden = false
  #isDrawingHeld = false
  /** The numbers of the visible pages. While the frame is hidden, these are the pages that were visible before. */
  #seen = new Set<number>()
  #fittedSize = ''
  #settling: ReturnType<typeof setTimeout> | undefined
  #waiting: (() => void)[] = []
  /** The functions to call when the visible pages are drawn. */
  #waitingForPages: (() => void)[] = []
  /** The time of the last scrolling or zooming. */
  #lastMove = 0
  #startReadingSizes: (() => void) | undefined
  #resting: ReturnType<typeof setTimeout> | undefined

  constructor(options: ConstructorParameters<typeof PDFViewer>[0]) {
    // Page borders would shift the positions of pointers.
    super({ ...options, l10n: silentTexts as never, removePageBorders: true })
    // The pages have no borders now. With this value, the engine keeps a margin when it fits pages into the frame.
    this.removePageBorders = false
    new ResizeObserver(() => this.#fit()).observe(this.container)
    // With small pages, drawing one page ahead is not enough for fast scrolling.
    const { getHighestPriority } = this.#queue
    this.#queue.getHighestPriority = function (visible, pages, isScrolledDown, _, ...others) {
      return getHighestPriority.call(this, visible, pages, isScrolledDown, true, ...others)
    }
    // The engine calls its thumbnail viewer when it has no more pages to draw. This is reported here instead.
    this.#queue.isThumbnailViewEnabled = true
    this.#queue.setThumbnailViewer({ forceRendering: () => this.#reportDrawn() })
  }

  /**
   * When the first page is drawn, the engine requests the sizes of all pages from its worker. In a long book, the other
   * visible pages would have to wait for these requests. So the engine is told of the first page only when those are
   * drawn too.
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
   * Sets the layout for the next document. Without this, the engine would first lay out all pages in their own size,
   * one below the other, and then again for spreads and for the zoom.
   */
  arrange(firstPage: PDFPageProxy, { scale, scrollMode = 0, spreadMode = 0 }: PageArrangement) {
    this.scrollMode = scrollMode
    this.spreadMode = spreadMode
    const pagesInRow = spreadMode && scrollMode !== ScrollMode.HORIZONTAL ? 2 : 1
    const { width } = firstPage.getViewport({ scale: PixelsPerInch.PDF_TO_CSS_UNITS })
    const fittingScale = (this.#widthBesideScrollbar - FITTING_MARGINS) / width / pagesInRow
    this._currentScale = Number(scale) / 100 || fittingScale // For other ways to fit, the engine corrects it.
    this.eventBus.dispatch('scalechanging', { source: this, scale: this._currentScale })
  }

  /** Runs `action` when the frame has a size, because nothing can be scrolled or zoomed before. */
  whenVisible(action: () => void) {
    if (this.#hasSize) action()
    else this.#waiting.push(action)
  }

  /**
   * Runs a move of several steps without drawing pages in between. Otherwise the pages that are visible at the end
   * would have to wait for these.
   */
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
    // This fails while a page is being drawn, which then keeps its resources a little longer.
    this.pdfDocument?.cleanup().catch(() => {})
  }

  override _getVisiblePages() {
    const visible = super._getVisiblePages() as { ids: Set<number> }
    this.#seen = visible.ids
    return visible
  }

  override update() {
    if (this.#isDrawingHeld || !this.#isVisible) return
    this.#lastMove = performance.now()
    super.update()
  }

  override forceRendering(visiblePages?: unknown) {
    const isDrawing = this.#isVisible && super.forceRendering(visiblePages)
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

  /** The width beside a scrollbar, also before there are pages and the scrollbar exists. */
  get #widthBesideScrollbar() {
    const { style } = this.container
    style.overflowY = 'scroll'
    const { clientWidth } = this.container
    style.overflowY = ''
    return clientWidth
  }

  get #isVisible() {
    // The order matters, because reading the size of a hidden frame lays it out.
    return !this.#isHidden && this.#hasSize
  }

  /** The engine's rendering queue, whose types are incomplete. */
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

  /**
   * Reports that the visible pages are drawn, but not while the user scrolls. The next page would have to wait for any
   * work that begins now.
   */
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

  /**
   * Waits until the size of the frame is final. Usually it is the old one again, and nothing has to be zoomed or drawn.
   */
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
    this.currentScaleValue = scale // Such as "page-width".
    if (isAtTop) this.container.scrollTop = 0 // Otherwise the engine would also scale the margin above the first page.
  }
}

/** The engine only needs texts for parts that this page doesn't have. */
const silentTexts = { pause() {}, resume() {} }
