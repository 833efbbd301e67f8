import { getPositionBoundingRect } from '../../../../../base/pdf/geometry'
import type {
  AnnotationPosition,
  AnnotationRecord,
  Destination,
  PageArrangement,
  ViewerApplication,
} from '../../../../../base/pdf/types'
import type { ViewLocation, ViewState } from '../types'
import { History } from './history'

const SETTLED_MS = 100 // Scrolling has ended if there was no scroll event for this time.
const MAX_LAYOUT_MS = 10_000

interface NavigationParts {
  application: ViewerApplication
  scrollContainer: HTMLElement
  /** Resolves when the labels have been read. */
  pageLabels: Promise<readonly string[]>
  findAnnotation(id: string): AnnotationRecord | undefined
  flash(position: AnnotationPosition): void
  onHistoryChange(): void
  /** Removes the listeners when the view ends. */
  signal: AbortSignal
}

/** Returns the arrangement of the pages that `Navigation.start` is about to show. */
export function arrangementFor(
  state: ViewState | null,
  location?: ViewLocation,
): PageArrangement | undefined {
  if (!location) return state ?? undefined
  const pageIndex = location.position?.pageIndex ?? location.pageIndex ?? state?.pageIndex ?? 0
  return { ...state, pageIndex, scale: 'page-width' }
}

/** Navigates to places in the document, and keeps the history. */
export class Navigation {
  readonly history: History<{ dest: Destination }>
  #isNavigating = false
  #hasMoved = false

  constructor(private readonly parts: NavigationParts) {
    this.history = new History({
      onUpdate: parts.onHistoryChange,
      onNavigate: (place) => this.navigate(place, true),
    })
    for (const name of ['wheel', 'pointerdown', 'keydown']) {
      const options = { signal: parts.signal, passive: true, capture: true }
      parts.scrollContainer.addEventListener(name, () => this.markMoved(), options)
    }
  }

  /**
   * Shows the place at which the document opens. The sizes of the pages before it are only estimated until all have
   * been read, so the place is then shown again, unless the user has moved on.
   */
  async start(state: ViewState | null, location?: ViewLocation) {
    const { pdfViewer } = this.parts.application
    if (location) pdfViewer.currentScaleValue = 'page-width'
    const show = async () => (location ? await this.#show(location, 'instant') : this.#restore(state))
    await show()
    const shownScale = pdfViewer.currentScaleValue
    await Promise.race([pdfViewer.pagesPromise, wait(MAX_LAYOUT_MS)])
    // The zoom buttons are outside the frame, so `#hasMoved` does not cover them.
    const isZoomed = pdfViewer.currentScaleValue !== shownScale
    if (this.#hasMoved || isZoomed || this.parts.signal.aborted) return
    await show()
    if (location) await this.#savePlace()
  }

  async navigate(location: ViewLocation, skipHistory = false) {
    this.markMoved()
    await this.#show(location)
    if (location.position) this.parts.flash(location.position)
    if (!skipHistory) await this.#savePlace()
  }

  /** Centres the position. If it is near, the pages scroll smoothly, so that the user sees where it is. */
  navigateToPosition(position: AnnotationPosition, behavior?: ScrollBehavior) {
    const { scrollContainer, application } = this.parts
    const { pdfViewer } = application
    const page = pdfViewer.getPageView(position.pageIndex)
    const rect = getPositionBoundingRect(position, position.pageIndex)
    if (!page || !rect) return
    const [x1, y1] = page.viewport.convertToViewportPoint(rect[0], rect[1])
    const [x2, y2] = page.viewport.convertToViewportPoint(rect[2], rect[3])
    const isNear = Math.abs(pdfViewer.currentPageNumber - 1 - position.pageIndex) <= 1
    scrollContainer.scrollTo({
      left: page.div.offsetLeft + (x1 + x2 - scrollContainer.clientWidth) / 2,
      top: page.div.offsetTop + (y1 + y2 - scrollContainer.clientHeight) / 2,
      behavior: behavior ?? (isNear && !prefersReducedMotion() ? 'smooth' : 'instant'),
    })
  }

  /** Called when the user moves or navigates. `start` then does not return to its place any more. */
  markMoved() {
    this.#hasMoved = true
  }

  /** Called when other parts of the pages have become visible. */
  onViewAreaChange({ pageNumber, left, top }: PageSpot) {
    if (!this.#isNavigating) this.history.save({ dest: toDestination({ pageNumber, left, top }) }, true)
  }

  async #show(location: ViewLocation, behavior?: ScrollBehavior) {
    const { pdfLinkService } = this.parts.application
    const { annotationID, dest, position, pageIndex, pageLabel, pageNumber } = location
    const annotation = annotationID && this.parts.findAnnotation(annotationID)
    if (annotation) return this.navigateToPosition(annotation.position, behavior)
    if (dest) return pdfLinkService.goToDestination(dest)
    if (position) return this.navigateToPosition(position, behavior)
    if (Number.isInteger(pageIndex)) return this.#showPage(pageIndex as number)
    const label = pageLabel ?? pageNumber
    if (label === undefined) return
    const labelled = (await this.parts.pageLabels).indexOf(String(label))
    if (labelled >= 0) this.#showPage(labelled)
    else if (pageLabel === undefined && /^\s*\d+\s*$/.test(String(label))) this.#showPage(Number(label) - 1)
  }

  #showPage(pageIndex: number) {
    const { pdfViewer } = this.parts.application
    if (pageIndex < 0 || pageIndex >= pdfViewer.pagesCount) return
    pdfViewer.scrollPageIntoView({ pageNumber: pageIndex + 1 })
  }

  #restore(state: ViewState | null) {
    const { pageIndex = 0, scale = 'page-width', left, top } = state ?? {}
    const zoom = Number.isNaN(Number(scale)) ? scale : Number(scale) / 100
    const { pdfViewer } = this.parts.application
    if (!state) {
      pdfViewer.currentScaleValue = String(zoom)
      this.parts.scrollContainer.scrollTop = 0 // This shows the margin above the first page.
      return
    }
    pdfViewer.scrollPageIntoView({
      pageNumber: Math.min(pageIndex + 1, pdfViewer.pagesCount), // The place may come from a longer file.
      destArray: [null, { name: 'XYZ' }, left || null, top ?? null, zoom],
      allowNegativeOffset: true,
    })
    const { scrollContainer } = this.parts
    const firstPageTop = pdfViewer.getPageView(0)?.div.offsetTop ?? 0
    // The margin above may have changed since.
    if (scrollContainer.scrollTop <= firstPageTop) scrollContainer.scrollTop = 0
    // If nothing had to be scrolled, the engine takes the topmost page for the current one, however little of it is
    // visible.
    pdfViewer.update()
  }

  /** Saves the place when the pages have stopped scrolling. Places on the way are not saved. */
  async #savePlace() {
    const { scrollContainer, application } = this.parts
    this.#isNavigating = true
    await settled(scrollContainer)
    this.#isNavigating = false
    const place = application.pdfViewer._location
    if (place) this.history.save({ dest: toDestination(place) })
  }
}

interface PageSpot {
  pageNumber: number
  left: number
  top: number
}

const toDestination = ({ pageNumber, left, top }: PageSpot): Destination => [
  pageNumber - 1,
  { name: 'XYZ' },
  left,
  top,
  null,
]

const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

const settled = (scrollContainer: HTMLElement) =>
  new Promise<void>((resolve) => {
    const finish = () => {
      scrollContainer.removeEventListener('scroll', restart)
      resolve()
    }
    const restart = () => {
      clearTimeout(timer)
      timer = setTimeout(finish, SETTLED_MS)
    }
    let timer = setTimeout(finish, SETTLED_MS)
    scrollContainer.addEventListener('scroll', restart, { passive: true })
  })
