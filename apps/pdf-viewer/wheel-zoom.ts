import type { PDFViewer } from './engine'

const DRAWING_DELAY_MS = 150 // Until then the old pictures are stretched.
// A notch of a wheel gives 100 or more, and a pinch on a touchpad a few units at a time.
const MAX_STEP = 10
const LEAST_CHANGE = 0.01 // The engine rounds to this.

/** Zooms the pages around the pointer on Ctrl and the wheel or a pinch, instead of the whole window. */
export function zoomWithWheel(viewer: PDFViewer) {
  let factor = 1
  let origin: [x: number, y: number] | null = null

  /** Runs at most once per frame, because each zoom resizes all pages. */
  const zoom = () => {
    const scale = viewer.currentScale
    const isSmall = Math.abs(factor - 1) * scale < LEAST_CHANGE
    if (!isSmall) {
      viewer.updateScale({ scaleFactor: factor, origin: origin ?? undefined, drawingDelay: DRAWING_DELAY_MS })
      factor = 1
    }
    origin = null
  }
  const collect = (event: WheelEvent) => {
    if (!event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    factor *= Math.exp(-Math.max(-MAX_STEP, Math.min(MAX_STEP, event.deltaY)) / 100)
    if (!origin) requestAnimationFrame(zoom)
    origin = [event.clientX, event.clientY]
  }
  addEventListener('wheel', collect, { passive: false })
}
