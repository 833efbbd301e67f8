import { PDFViewer } from './engine'

const MARGIN = 40 // pixels, on both sides together; the engine's own

/**
 * The engine's viewer, for a frame that may be hidden. Without a size nothing is in sight, and the place and the zoom
 * must not follow from that.
 */
export class SteadyViewer extends PDFViewer {
  #isHidden = false
  /** Numbers of the pages in sight, also of those that were when the frame was hidden. */
  #seen = new Set<number>()
  #fittedSize = ''
  #waiting: (() => void)[] = []

  constructor(options: ConstructorParameters<typeof PDFViewer>[0]) {
    super({ ...options, l10n: silentTexts as never, removePageBorders: true }) // they shift the places of pointers
    this.removePageBorders = false // it has none now, but keeps a margin when it fits pages into the frame
    new ResizeObserver(() => this.#fit()).observe(this.container)
  }

  /** Runs it once the frame has a size: nothing can be scrolled or zoomed before. */
  whenVisible(action: () => void) {
    if (this.#hasSize) action()
    else this.#waiting.push(action)
  }

  setHidden(isHidden: boolean) {
    this.#isHidden = isHidden
    if (!isHidden) this.#fit()
  }

  releasePictures() {
    for (const page of this.getCachedPageViews()) if (!this.#seen.has(page.id)) page.destroy()
    this.pdfDocument?.cleanup().catch(() => {}) // a page that is just being drawn keeps its resources a little longer
  }

  get pageWidthScale() {
    const page = this.getPageView(this.currentPageNumber - 1)
    return ((this.container.clientWidth - MARGIN) / page.width) * page.scale
  }

  override _getVisiblePages() {
    const visible = super._getVisiblePages() as { ids: Set<number> }
    this.#seen = visible.ids
    return visible
  }

  override update() {
    if (this.#isInSight) super.update()
  }

  override forceRendering(visiblePages?: unknown) {
    return this.#isInSight && super.forceRendering(visiblePages)
  }

  get #hasSize() {
    return this.container.clientWidth > 0
  }

  get #isInSight() {
    return !this.#isHidden && this.#hasSize // in this order: asking for the size of what is hidden lays it out
  }

  #fit() {
    if (!this.#hasSize) return
    if (!this.#isHidden) this.#fitPages() // else when it is shown: by then it may have its old size again
    this.update()
    const waiting = this.#waiting
    this.#waiting = []
    for (const action of waiting) action()
  }

  #fitPages() {
    const { clientWidth, clientHeight } = this.container
    const size = `${clientWidth} × ${clientHeight}`
    if (size === this.#fittedSize) return
    this.#fittedSize = size
    const scale = this.currentScaleValue
    if (scale && Number.isNaN(Number(scale))) this.currentScaleValue = scale // such as "page-width"
  }
}

/** The engine's texts are for parts that this page does not have. */
const silentTexts = { pause() {}, resume() {} }
