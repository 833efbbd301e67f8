import type { PDFViewer } from './engine'

const DRAWING_DELAY_MS = 150 // until then the old pictures are stretched
const MAX_STEP = 10 // a notch of a wheel counts 100 and more, a pinch on a touchpad a few at a time

/** Ctrl and the wheel, or a pinch, zoom the pages about the pointer instead of the whole window. */
export function zoomWithWheel(viewer: PDFViewer) {
  const zoom = (event: WheelEvent) => {
    if (!event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    const step = Math.max(-MAX_STEP, Math.min(MAX_STEP, event.deltaY))
    viewer.updateScale({
      scaleFactor: Math.exp(-step / 100),
      origin: [event.clientX, event.clientY],
      drawingDelay: DRAWING_DELAY_MS,
    })
  }
  addEventListener('wheel', zoom, { passive: false })
}
