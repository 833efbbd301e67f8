import type { PDFViewer } from './engine'

const DRAWING_DELAY_MS = 150 // until then the old pictures are stretched
const MAX_STEP = 10 // a notch of a wheel counts 100 and more, a pinch on a touchpad a few at a time
const LEAST_CHANGE = 0.01 // the engine rounds to this

/** Ctrl and the wheel, or a pinch, zoom the pages about the pointer instead of the whole window. */
export function zoomWithWheel(viewer: PDFViewer) {
  let factor = 1
  let origin: [x: number, y: number] | null = null

  /** Once a frame: each time all pages are given their new size. */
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
