/*
 * Keeps one page painter for each attached page view and decides when it paints. Pages passed to
 * `render` are marked stale, and one animation frame paints those of them that are visible. The
 * rest keep their mark until a scroll or another `render` schedules a frame that finds them
 * visible. `attach` and `paintNow` skip this queue and paint at once. All ways end in `#paint`,
 * which draws the marks and then updates the text fields from the same scene.
 */
import type { ViewerPageView } from '../../../../base/pdf/types'
import type { ViewHost } from '../view'
import { PagePainter } from './page-painter'
import { annotationsOn, type Scene } from './scene'
import { updateTextFields } from './text-fields'

interface PaintersOptions {
  host: Pick<ViewHost, 'window' | 'application' | 'scrollContainer'>
  /** Called once for each frame in which something is painted. */
  getScene(): Scene
  onFocusText(): void
}

/** Paints the visible pages at most once per frame, and other pages when they become visible. */
export class Painters {
  readonly #painters = new Map<number, PagePainter>()
  readonly #stale = new Set<number>()
  #frame: number | null = null

  constructor(private readonly options: PaintersOptions) {
    options.host.scrollContainer.addEventListener('scroll', this.#onScroll, { passive: true })
  }

  /** Paints in the same frame in which the new canvas appears, so that marks do not flicker. */
  attach(view: ViewerPageView) {
    this.detach(view)
    const painter = new PagePainter(view, () => {
      view.reset({ keepCanvasWrapper: true, keepTextLayer: true })
      this.options.host.application.pdfViewer.update()
    })
    this.#painters.set(painter.pageIndex, painter)
    this.#paint(painter, this.options.getScene())
  }

  detach(view: ViewerPageView) {
    // View ids count from 1 and page indexes from 0, so the view with id 1 has its painter under
    // 0.
    this.#painters.get(view.id - 1)?.release()
    this.#painters.delete(view.id - 1)
  }

  get(pageIndex: number) {
    return this.#painters.get(pageIndex)
  }

  render(pageIndexes: Iterable<number> = this.#painters.keys()) {
    for (const pageIndex of pageIndexes) this.#stale.add(pageIndex)
    if (this.#stale.size) this.#schedule()
  }

  paintNow(pageIndex: number) {
    const painter = this.#painters.get(pageIndex)
    if (painter) this.#paint(painter, this.options.getScene())
  }

  dispose() {
    this.options.host.scrollContainer.removeEventListener('scroll', this.#onScroll)
    if (this.#frame !== null) this.options.host.window.cancelAnimationFrame(this.#frame)
    for (const painter of this.#painters.values()) painter.release()
    this.#painters.clear()
  }

  readonly #onScroll = () => {
    if (this.#stale.size) this.#schedule()
  }

  #schedule() {
    this.#frame ??= this.options.host.window.requestAnimationFrame(() => {
      // Cleared before painting, so that a `render` call made during the painting can request a
      // new frame.
      this.#frame = null
      this.#paintStale()
    })
  }

  #paintStale() {
    const { views } = this.options.host.application.pdfViewer._getVisiblePages()
    const painters = views.flatMap(({ id }) => this.#painters.get(id - 1) ?? [])
    const stale = painters.filter(({ pageIndex }) => this.#stale.has(pageIndex))
    // Leaving here avoids building a scene for a frame in which no visible page is stale.
    if (!stale.length) return
    const scene = this.options.getScene()
    for (const painter of stale) this.#paint(painter, scene)
  }

  #paint(painter: PagePainter, scene: Scene) {
    // The mark goes before the painting starts. If it went afterwards, a request that arrives
    // meanwhile would be lost.
    this.#stale.delete(painter.pageIndex)
    painter.paint(scene)
    updateTextFields(painter.view, annotationsOn(scene, painter.pageIndex), {
      canEdit: scene.canEdit,
      isDark: scene.isDark,
      onFocus: this.options.onFocusText,
    })
  }
}
