// Draws frames, handles and rings around annotations that are selected, dragged or focused.
import { getPositionBoundingRect } from '../../../../base/pdf/geometry'
import type { AnnotationPosition, AnnotationRecord, Point, RectsPosition } from '../../../../base/pdf/types'
import { readerKinds } from '../../reader-kinds'
import { getFrame } from '../view/frame'
import { getGrips, toView } from '../view/shapes'
import type { Context } from './icons'
import type { Sheet } from './marks'
import type { Scene } from './scene'

const FRAME_COLOR = '#6d95e0'
const HANDLE_COLOR = '#81b3ff'
const DRAG_COLOR = '#aaaaaa'
const HANDLE_RADIUS = 4
const GRIP_REACH = 1 // pixels to both sides of the edge
const RING_DISTANCE = 5
const RING_RADIUS = 10
const DASHES = [5, 3]

/**
 * Position and type suffice for a frame, so a preview without an id can be framed too.
 */
type Framed = Pick<AnnotationRecord, 'type' | 'position'>

/**
 * Draws the dashed outline, and for editable annotations also the stem, if there is one, and the
 * handles. The handles come last so that they lie on top of the lines.
 */
export function drawSelectionFrame(sheet: Sheet, annotation: Framed, isEditable: boolean) {
  const { context } = sheet
  const frame = getFrame(annotation, sheet.pageIndex, sheet.viewport)
  if (!frame) return
  // Marks share one context, so colour, width and dashes must not leak into the next mark.
  // Returning before this line keeps save and restore paired.
  context.save()
  // Kinds that are frames get a thicker line, because while selected they are not painted
  // otherwise.
  strokeDashed(context, frame.corners, FRAME_COLOR, readerKinds[annotation.type].isFrame ? 3 : 2)
  if (isEditable) {
    if (frame.stem) strokeDashed(context, frame.stem, FRAME_COLOR, 2)
    context.fillStyle = HANDLE_COLOR
    for (const { point } of frame.handles) {
      // A new path for each handle keeps the earlier circles from being filled again and joined to
      // this one.
      context.beginPath()
      context.arc(...point, HANDLE_RADIUS, 0, 2 * Math.PI)
      context.fill()
    }
  }
  context.restore()
}

/** Draws the frame that shows where a dragged annotation would be dropped. */
export function drawDragFrame({ context, pageIndex, viewport }: Sheet, annotation: Framed) {
  const frame = getFrame(annotation, pageIndex, viewport)
  if (!frame) return
  context.save()
  strokeDashed(context, frame.corners, DRAG_COLOR, 2)
  context.restore()
}

/**
 * Leaves its colour, width and dashes set on the context, so callers wrap it in save and restore.
 */
function strokeDashed(context: Context, points: readonly Point[], color: string, width: number) {
  context.strokeStyle = color
  context.lineWidth = width
  context.setLineDash(DASHES)
  context.beginPath()
  // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
  // closePath then adds the side from the last point back to the first.
  for (const point of points) context.lineTo(...point)
  context.closePath()
  context.stroke()
}

/** Draws the movable ends of marked text. */
export function drawGrips(
  { context, pageIndex, viewport }: Sheet,
  annotation: AnnotationRecord,
  { pages }: Scene,
) {
  const grips = getGrips(annotation.position as RectsPosition, pageIndex, viewport, pages, GRIP_REACH)
  context.save()
  // Multiplying lets dark letters under a grip show through.
  context.globalCompositeOperation = 'multiply'
  context.fillStyle = annotation.color
  for (const grip of [grips.start, grips.end]) {
    // Either end can be missing, and the other one is still drawn.
    if (!grip) continue
    const [x1, y1, x2, y2] = grip.rect
    context.fillRect(x1, y1, x2 - x1, y2 - y1)
  }
  context.restore()
}

export function drawFocusRing({ context, ...place }: Sheet, position: AnnotationPosition) {
  context.save()
  // The colour is read at each painting, so a changed style takes effect the next time the ring is
  // painted.
  context.strokeStyle = focusColor()
  context.lineWidth = 3
  strokeAround({ context, ...place }, position, RING_RADIUS)
  context.restore()
}

export function drawTranslatedFrame({ context, ...place }: Sheet, position: AnnotationPosition) {
  context.save()
  context.strokeStyle = FRAME_COLOR
  context.lineWidth = 2
  context.setLineDash(DASHES)
  strokeAround({ context, ...place }, position, 0)
  context.restore()
}

/**
 * Strokes with the style that the caller has set, and does nothing if the position has no box on
 * this page.
 */
function strokeAround({ context, pageIndex, viewport }: Sheet, position: AnnotationPosition, radius: number) {
  const box = getPositionBoundingRect(position, pageIndex)
  if (!box) return
  const [x1, y1, x2, y2] = toView(box, viewport)
  // The distance is added on both sides: a box of 40 by 10 pixels gets an outline of 50 by 20 that
  // starts 5 pixels further left and up.
  const [width, height] = [x2 - x1 + 2 * RING_DISTANCE, y2 - y1 + 2 * RING_DISTANCE]
  context.beginPath()
  context.roundRect(x1 - RING_DISTANCE, y1 - RING_DISTANCE, width, height, radius)
  context.stroke()
}

/** Returns the focus colour of the window, which follows the accent colour of the system. */
const focusColor = () =>
  getComputedStyle(document.body).getPropertyValue('--color-focus-border').trim() || FRAME_COLOR
