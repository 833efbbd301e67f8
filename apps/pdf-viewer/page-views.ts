import type { ViewerPageView } from '../../base/pdf/viewer-page'
import { type EventBus, PDFPageView } from './engine'

export interface PageListeners {
  onAttachPage(page: ViewerPageView): void
  onDetachPage(page: ViewerPageView): void
}

interface PageEvent {
  source: PDFPageView
  /** Whether the old picture was only stretched, and the page not drawn again. */
  cssTransform?: boolean
}

/**
 * Adds the members that the reader needs to the engine's page views, and calls the listeners when a page gets or loses
 * its canvas.
 */
export function extendPageViews(eventBus: EventBus, { onAttachPage, onDetachPage }: PageListeners) {
  const shared = (page: PDFPageView) => page as unknown as ViewerPageView

  eventBus.on('pagerendered', ({ source, cssTransform }: PageEvent) => {
    if (!cssTransform && source.canvas) onAttachPage(shared(source))
  })

  const { reset } = PDFPageView.prototype
  PDFPageView.prototype.reset = function (options) {
    const wasDrawn = Boolean(this.canvas)
    keepReaderLayer(this.div, () => reset.call(this, options))
    if (wasDrawn && !this.canvas) onDetachPage(shared(this))
  }

  // The engine's own manager would sort all text of a page by its position, for links and forms that are not shown
  // here.
  Object.assign(PDFPageView.prototype, { _accessibilityManager: idleAccessibilityManager })

  Object.defineProperties(PDFPageView.prototype, {
    // With a map, the engine would draw notes and buttons on separate canvases, for a layer that is not shown here.
    _annotationCanvasMap: { get: () => null, set() {} },
    currentCanvasWidth: {
      get(this: PDFPageView) {
        return (this.canvas as HTMLCanvasElement | null)?.width ?? 0
      },
    },
    textLayerPromise: {
      get(this: PDFPageView) {
        return this.textLayer?.div.isConnected ? Promise.resolve() : textLayerOf(this, eventBus)
      },
    },
  })
}

const idleAccessibilityManager = {
  setTextMapping() {},
  enable() {},
  disable() {},
  moveElementInDOM: () => null,
  addPointerInTextLayer: () => null,
  removePointerInTextLayer() {},
}

/** Keeps the reader's text fields and their focus when the engine clears a page to draw it again. */
function keepReaderLayer(page: HTMLElement, clear: () => void) {
  const layer = page.firstElementChild && page.querySelector(':scope > .customAnnotationLayer')
  if (!layer) return clear()
  const focused = document.activeElement
  clear()
  page.append(layer)
  if (layer.contains(focused)) (focused as HTMLElement).focus({ preventScroll: true })
}

const textLayerOf = (page: PDFPageView, eventBus: EventBus) =>
  new Promise<void>((resolve) => {
    const listener = ({ source }: PageEvent) => {
      if (source !== page) return
      eventBus.off('textlayerrendered', listener)
      resolve()
    }
    eventBus.on('textlayerrendered', listener)
  })
