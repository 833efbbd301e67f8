/*
 * Renders the page at the pixel density of the screen, finds the printed part and copies it to a
 * smaller canvas. The target is marked on that copy, after its page coordinates have been
 * converted and shifted by the cut margin. The size and the target's centre are returned in CSS
 * pixels, hence the divisions by the scale.
 */
import { getCenterRect, getPositionBoundingRect } from '../../../../base/pdf/geometry'
import type { Rect, RectsPosition } from '../../../../base/pdf/types'
import type { LinkPreview, ViewHost } from '../view'
import { toView } from '../view/shapes'
import { drawPage, READBACK_OPTIONS, release } from './draw-page'
import { toPngUrl } from './to-png-url'

const MARGIN_PX = 15 // around what is printed on the page
const POINT_RADIUS_PX = 7
const MIN_AREA_PX = 5 // a smaller target is marked as a point
const MARK_COLOR = '#f57b7b'

/** Draws the page to which a link leads, without its empty margins and with the target marked. */
export async function drawLinkPreview(
  host: ViewHost,
  { pageIndex, rects }: RectsPosition,
): Promise<LinkPreview | undefined> {
  const [target] = rects
  if (!target) return undefined
  const scale = host.window.devicePixelRatio || 1
  const page = await drawPage(host, pageIndex, () => scale)
  if (!page) return undefined

  const [left, top, right, bottom] = printedArea(page.context, page.canvas)
  const canvas = host.window.document.createElement('canvas')
  canvas.width = right - left
  canvas.height = bottom - top
  const context = canvas.getContext('2d', READBACK_OPTIONS) as CanvasRenderingContext2D
  context.drawImage(page.canvas, -left, -top)
  // The full page can go only after it has been copied.
  release(page.canvas)

  const toPicture = (rect: Rect): Rect => {
    const [x1, y1, x2, y2] = toView(rect, page.viewport)
    return [x1 - left, y1 - top, x2 - left, y2 - top]
  }
  markTarget(context, toPicture(target))
  // The centre is that of all rects together, although just the first is marked.
  const [x, y] = getCenterRect(toPicture(getPositionBoundingRect({ pageIndex, rects }) ?? target))
  const { width, height } = canvas
  const image = await toPngUrl(canvas)
  return {
    image,
    width: width / scale,
    height: height / scale,
    x: x / scale,
    y: y / scale,
  }
}

function markTarget(context: CanvasRenderingContext2D, [x1, y1, x2, y2]: Rect) {
  const { width, height } = context.canvas
  // Multiplying tints white paper and leaves black print black, so the target stays readable.
  context.globalCompositeOperation = 'multiply'
  context.fillStyle = MARK_COLOR
  if (x2 - x1 >= MIN_AREA_PX && y2 - y1 >= MIN_AREA_PX) {
    context.fillRect(x1, y1, x2 - x1, y2 - y1)
    return
  }
  // A target in the removed margin is marked at the edge.
  const within = (value: number, size: number) =>
    Math.max(POINT_RADIUS_PX, Math.min(value, size - POINT_RADIUS_PX))
  context.beginPath()
  // The centre is kept a radius away from the edges: on a width of 200, -30 becomes 7 and 500
  // becomes 193.
  context.arc(within((x1 + x2) / 2, width), within((y1 + y2) / 2, height), POINT_RADIUS_PX, 0, 2 * Math.PI)
  context.fill()
}

const WHITE = 0xffffffff

/** Returns the area that is not white, with a margin, or all of an empty page. */
function printedArea(context: CanvasRenderingContext2D, { width, height }: HTMLCanvasElement): Rect {
  // Each pixel is read as one 32-bit number. Opaque white has all bits set, whatever the byte
  // order.
  const pixels = new Uint32Array(context.getImageData(0, 0, width, height).data.buffer)
  // The bounds start inside out, so the first printed pixel sets them all, and without one `right`
  // stays below `left`.
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let y = 0, index = 0; y < height; y++) {
    for (let x = 0; x < width; x++, index++) {
      if (pixels[index] === WHITE) continue
      left = Math.min(left, x)
      // The right and bottom bounds are exclusive: a pixel at 9 gives 10.
      right = Math.max(right, x + 1)
      top = Math.min(top, y)
      bottom = y + 1
    }
  }
  if (right <= left) return [0, 0, width, height]
  return [
    Math.max(0, left - MARGIN_PX),
    Math.max(0, top - MARGIN_PX),
    Math.min(width, right + MARGIN_PX),
    Math.min(height, bottom + MARGIN_PX),
  ]
}
