import type { ViewerPageView } from '../../base/pdf/viewer-page'
import { type EventBus, PDFPageView } from './engine'

export interface PageListeners {
  onAttachPage(page: ViewerPageView): void
  onDetachPage(page: ViewerPageView): void
}

interface PageEvent {
  source: PDFPageView
  /** Only stretched, not drawn. */
  cssTransform?: boolean
}

/** Gives the engine's page views what the reader needs of them, and tells it when they have a canvas. */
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

  // Would sort all text of a page by its place, for links and forms that this page does not show.
  Object.assign(PDFPageView.prototype, { _accessibilityManager: idleAccessibilityManager })

  Object.defineProperties(PDFPageView.prototype, {
    // Notes and buttons would be drawn onto canvases of their own, for a layer that this page does not show.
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

/** The engine clears a page before it draws it anew; the text fields on it stay, with the caret. */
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
