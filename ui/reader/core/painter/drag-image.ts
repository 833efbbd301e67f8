/*
 * Draws a small picture of an annotation for the pointer to carry during a drag. The box of the
 * annotation on the painter's page decides the size of the canvas, and a table indexed by type
 * decides what is drawn. The canvas must get its size before anything is drawn, because setting
 * the width or height clears it and resets its context. Drawing happens in device pixels, whereas
 * the returned pointer position is in CSS pixels.
 */
import { getPositionBoundingRect } from '../../../../base/pdf/geometry'
import type {
  AnnotationRecord,
  AnnotationType,
  NewAnnotation,
  Point,
  Rect,
  RectsPosition,
} from '../../../../base/pdf/types'
import { PDF_NOTE_DIMENSIONS, SELECTION_COLOR } from '../../constants'
import { readerKinds } from '../../reader-kinds'
import { rectsOnPage, toView } from '../view/shapes'
import { drawNote } from './icons'
import type { PagePainter } from './page-painter'

const MAX_SIZE = 200 // pixels
const EMPTY_SIZE = 12 // pixels; for kinds without a picture

/** Draws the image that follows the pointer during a drag, and returns the position of the pointer in it. */
export function drawDragImage(
  canvas: HTMLCanvasElement,
  painter: PagePainter,
  annotation: AnnotationRecord | NewAnnotation,
  [grabX, grabY]: Point,
): Point {
  const { position, type } = annotation
  const box = getPositionBoundingRect(position, painter.pageIndex)
  // Without a box on this page there is nothing to measure, so the canvas stays blank and the
  // pointer sits at the middle of its right edge, at [12, 6].
  if (!box || readerKinds[type].isTextBox) {
    setSize(canvas, EMPTY_SIZE, EMPTY_SIZE)
    return [EMPTY_SIZE, EMPTY_SIZE / 2]
  }
  renderAnnotationOnCanvas(canvas, painter, annotation)
  // CSS pixels per page unit. The canvas must be laid out by now, since clientWidth is 0
  // otherwise. Page units count upwards and canvas pixels downwards, so the grabbed height is
  // taken from the bottom: with 2 pixels per unit, a grab at [30, 10] becomes [60, clientHeight -
  // 20].
  const shown = canvas.clientWidth / (box[2] - box[0])
  return [grabX * shown, canvas.clientHeight - grabY * shown]
}

export function renderAnnotationOnCanvas(
  canvas: HTMLCanvasElement,
  painter: PagePainter,
  annotation: AnnotationRecord | NewAnnotation,
) {
  const { view, pageIndex } = painter
  // The cast holds only if the annotation has a part on this page. drawDragImage checks that
  // first, and other callers must do so too.
  const box = getPositionBoundingRect(annotation.position, pageIndex) as Rect
  const area = toView(box, view.viewport)
  const [width, height] = fitted(area[2] - area[0], area[3] - area[1])
  setSize(canvas, width, height)
  const context = canvas.getContext('2d')
  if (context) contents[annotation.type]?.({ context, painter, annotation, area })
}

interface DragSheet {
  context: CanvasRenderingContext2D
  painter: PagePainter
  annotation: AnnotationRecord | NewAnnotation
  /** The part of the page that the picture shows, in the pixels of the view. */
  area: Rect
}

/** Kinds with null get an empty picture. */
const contents: Record<AnnotationType, ((sheet: DragSheet) => void) | null> = {
  highlight: (sheet) => drawLines(sheet, 0.5),
  underline: (sheet) => drawLines(sheet, 1),
  note({ context, annotation: { color } }) {
    const { width } = context.canvas
    context.scale(width / PDF_NOTE_DIMENSIONS, width / PDF_NOTE_DIMENSIONS)
    drawNote(context, color)
  },
  text: null,
  image: drawPartOfPage,
  ink: null,
}

function drawLines({ context, painter, annotation, area }: DragSheet, opacity: number) {
  // Device pixels per pixel of the view. An area 400 wide that is shown 200 wide at a pixel ratio
  // of 2 has a canvas 400 wide, so the scale is 1.
  const scale = context.canvas.width / (area[2] - area[0])
  context.globalAlpha = opacity
  context.fillStyle = annotation.color || SELECTION_COLOR
  context.beginPath()
  for (const rect of rectsOnPage(annotation.position as RectsPosition, painter.pageIndex)) {
    const [x1, y1, x2, y2] = toView(rect, painter.view.viewport)
    context.rect((x1 - area[0]) * scale, (y1 - area[1]) * scale, (x2 - x1) * scale, (y2 - y1) * scale)
  }
  context.fill()
}

function drawPartOfPage({ context, painter, area }: DragSheet) {
  const { picture, view } = painter
  if (!picture) return
  // The area is in pixels of the view, but drawImage expects its source in pixels of the picture.
  const pixels = view.currentCanvasWidth / view.viewport.width
  const [x1, y1, x2, y2] = area.map((value) => value * pixels) as Rect
  const { width, height } = context.canvas
  context.globalAlpha = 0.5
  context.drawImage(picture, x1, y1, x2 - x1, y2 - y1, 0, 0, width, height)
}

function fitted(width: number, height: number): Point {
  if (width > MAX_SIZE) return [MAX_SIZE, (height * MAX_SIZE) / width]
  return height > MAX_SIZE ? [(width * MAX_SIZE) / height, MAX_SIZE] : [width, height]
}

function setSize(canvas: HTMLCanvasElement, width: number, height: number) {
  const ratio = canvas.ownerDocument.defaultView?.devicePixelRatio ?? 1
  // A flat box still gets one pixel, so that the canvas has room. At a ratio of 2, a width of 12
  // gives 24 device pixels shown as 12px.
  canvas.width = Math.max(1, Math.floor(width * ratio))
  canvas.height = Math.max(1, Math.floor(height * ratio))
  canvas.style.width = `${width}px`
  canvas.style.height = `${height}px`
}
