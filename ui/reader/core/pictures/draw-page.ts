import type { Rect } from '../../../../base/pdf/types'
import type { Sheet } from '../painter/marks'
import type { ViewHost } from '../view'
import { toView } from '../view/shapes'

export interface PagePicture extends Sheet {
  readonly canvas: HTMLCanvasElement
  readonly context: CanvasRenderingContext2D
}

/**
 * For canvases that are read after drawing. In the memory of the graphics card, reading them would block the window.
 */
export const READBACK_OPTIONS: CanvasRenderingContext2DSettings = { alpha: false, willReadFrequently: true }

/**
 * Draws a page or an area of it. Marks can then be drawn on it in the coordinates of the page. The canvas uses much
 * memory until `release`. Resolves to undefined if the document has been closed or lacks the page.
 */
export async function drawPage(
  host: ViewHost,
  pageIndex: number,
  chooseScale: (pageWidth: number) => number,
  area?: Rect,
): Promise<PagePicture | undefined> {
  // A damaged document may lack one page. The pages after it are still drawn.
  const page = await host.application.pdfDocument?.getPage(pageIndex + 1).catch(() => undefined)
  if (!page) return undefined
  const scale = chooseScale(page.getViewport({ scale: 1 }).width)
  const viewport = page.getViewport({ scale })
  const [left, top, right, bottom] = area ? toView(area, viewport) : [0, 0, viewport.width, viewport.height]
  const canvas = host.window.document.createElement('canvas')
  canvas.width = Math.floor(right - left)
  canvas.height = Math.floor(bottom - top)
  const context = canvas.getContext('2d', READBACK_OPTIONS)
  if (!context || !canvas.width || !canvas.height) return undefined
  try {
    await page.render({ canvas, viewport, transform: [1, 0, 0, 1, -left, -top] }).promise
  } catch (error) {
    if (!host.application.pdfDocument) return undefined
    // A page that the engine cannot draw is white on the screen too.
    console.warn(`Page ${pageIndex + 1} could not be drawn:`, error)
    context.fillStyle = 'white'
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  page.cleanup()
  context.setTransform(1, 0, 0, 1, -left, -top)
  return {
    canvas,
    context,
    viewport,
    pageIndex,
    isDark: false,
    get chars() {
      return host.pages.get(pageIndex)?.chars
    },
  }
}

export function release(canvas: HTMLCanvasElement) {
  canvas.width = 0
  canvas.height = 0
}
