/*
 * Works out what a press at a point of a page means: which gesture it begins and which annotations
 * it selects. `gestureAt` only answers; running the gesture and applying the selection are left to
 * its caller. It asks from the most specific target to the least: selected text, the single
 * selected annotation with its handles, an annotation under the pointer, and last the background,
 * where the tool decides. A step passes the press on by returning undefined, so the order of the
 * steps settles which target wins.
 */
import { isTextMarkup } from '../../../../../base/pdf/annotation-kinds'
import {
  getPositionBoundingRect,
  getRectsAreaSize,
  isOnPage,
  quickIntersectRect,
} from '../../../../../base/pdf/geometry'
import {
  type AnnotationRecord,
  hasPaths,
  type PageOverlay,
  type Rect,
  type RectsPosition,
  type ToolType,
} from '../../../../../base/pdf/types'
import { readerKinds } from '../../../reader-kinds'
import { getFrame } from '../frame'
import type { Layer } from '../layer'
import { getReversedSelectionRanges, getSelectionRangesByPosition } from '../selection'
import { getGrips, hitsTextBox, intersectAnnotationWithPoint, type PointPosition, pointOf } from '../shapes'
import { type Gesture, idle } from './gesture'
import { DrawInk, EraseInk } from './ink'
import { createDragData, DragOut, MoveAnnotation } from './move'
import { DrawArea, PlaceNote, PlaceTextBox } from './place'
import { MoveRangeEnd, Resize, Rotate } from './reshape'
import { SelectText } from './select-text'

export type { DragData, Gesture } from './gesture'

interface PressMeaning {
  gesture: Gesture
  /** The ids to select; undefined leaves the selection as it is. */
  select?: string[]
}

/** Returns what a press at this position would start. The cursor depends on it too. */
export function gestureAt(layer: Layer, at: PointPosition, event: MouseEvent): PressMeaning {
  const { tool } = layer
  const isMouse = isFromMouse(event)
  // The button is tested only for a mouse. An empty `select` clears the selection, while leaving
  // it out keeps it.
  if ((isMouse && event.button > 0) || tool.type === 'hand') return { gesture: idle, select: [] }
  // Alt selects text even on top of an annotation and with every tool except the hand.
  if (event.altKey) return { gesture: new SelectText(layer), select: [] }
  const isFinger = (event as Partial<PointerEvent>).pointerType === 'touch'
  const scrolls = isFinger && tool.type === 'pointer'
  const onBackground = { gesture: scrolls ? idle : toolGestures[tool.type](layer), select: [] }
  // `DrawInk` and `EraseInk` set this, so their strokes can begin on top of an annotation instead
  // of grabbing it.
  if (onBackground.gesture.takesEveryPoint) return onBackground
  return (
    onSelectedText(layer, at, event) ??
    onSelectedAnnotation(layer, at) ??
    onAnnotation(layer, at) ??
    onBackground
  )
}

/** The gesture that a press begins where it meets neither selected text nor an annotation. */
const toolGestures: Record<ToolType, (layer: Layer) => Gesture> = {
  pointer: (layer) => new SelectText(layer),
  // `gestureAt` answers for the hand before it looks here, but the `Record` type still demands an
  // entry.
  hand: () => idle,
  highlight: (layer) => new SelectText(layer, 'highlight'),
  underline: (layer) => new SelectText(layer, 'underline'),
  note: (layer) => new PlaceNote(layer),
  text: (layer) => new PlaceTextBox(layer),
  image: (layer) => new DrawArea(layer),
  ink: (layer) => new DrawInk(layer),
  eraser: (layer) => new EraseInk(layer),
}

/** Plain mouse events have no `pointerType`. */
export const isFromMouse = (event: MouseEvent) =>
  ((event as Partial<PointerEvent>).pointerType ?? 'mouse') === 'mouse'

function onSelectedText(layer: Layer, at: PointPosition, { detail }: MouseEvent): PressMeaning | undefined {
  // From the second press of a multiple click on, `detail` exceeds 1 and the press passes to the
  // later steps instead of dragging the text.
  const annotation =
    detail > 1 ? undefined : layer.markSelection('highlight', layer.host.options.tools.highlight.color)
  if (!annotation || !intersectAnnotationWithPoint(annotation.position, at)) return undefined
  return { gesture: new DragOut({ ...createDragData(annotation, at), isSelection: true }) }
}

function onSelectedAnnotation(layer: Layer, at: PointPosition): PressMeaning | undefined {
  const [annotation, ...others] = layer.selectedAnnotations
  // Several selected annotations offer no handles; `onAnnotation` drags them together.
  if (!annotation || others.length) return undefined
  // Handles come first, since they also lie on the frame, where `bodyAt` would claim the press for
  // the whole annotation.
  const gesture = handleAt(layer, annotation, at) ?? bodyAt(layer, annotation, at)
  return gesture && { gesture }
}

function onAnnotation(layer: Layer, at: PointPosition): PressMeaning | undefined {
  const [annotation] = annotationsAt(layer, at)
  if (!annotation) return undefined
  // Without `select` the whole selection stays and is dragged, whereas a press on an unselected
  // annotation replaces it.
  if (layer.selectedIds.includes(annotation.id))
    return { gesture: new DragOut({ ...createDragData(annotation, at), isMultiple: true }) }
  return { gesture: grip(layer, annotation, at), select: [annotation.id] }
}

function grip(layer: Layer, annotation: AnnotationRecord, at: PointPosition): Gesture {
  const isMovable = readerKinds[annotation.type].isMovable && layer.canEdit(annotation)
  return isMovable ? new MoveAnnotation(layer, annotation, at) : new DragOut(createDragData(annotation, at))
}

// The single selected annotation

const HANDLE_REACH = 5 // pixels
/**
 * Divided by the pixel ratio before use: at a ratio of 2 the reach is 1.5 pixels of the view.
 */
const GRIP_REACH = 3 // physical pixels

function handleAt(layer: Layer, annotation: AnnotationRecord, at: PointPosition): Gesture | undefined {
  if (!layer.canEdit(annotation) || !layer.host.pageViews.has(at.pageIndex)) return undefined
  if (!isOnPage(annotation.position, at.pageIndex) || isFlat(annotation)) return undefined
  const viewport = layer.viewportOf(at.pageIndex)
  // Handles are compared in pixels of the view, so their reach is the same at every zoom.
  const [x, y] = viewport.convertToViewportPoint(...pointOf(at))
  const isHit = (rect: Rect) => quickIntersectRect(rect, [x, y, x, y])

  if (isTextMarkup(annotation.type)) {
    const position = annotation.position as RectsPosition
    const { pages, window } = layer.host
    const { start, end } = getGrips(
      position,
      at.pageIndex,
      viewport,
      pages,
      GRIP_REACH / window.devicePixelRatio,
    )
    // A function, so that the ranges are worked out only after a hit.
    const ranges = () => getSelectionRangesByPosition(pages, position)
    // Both grips start the same gesture; the reversed ranges tell it that the start of the text is
    // the end to move.
    if (start && isHit(start.rect))
      return new MoveRangeEnd(layer, annotation, getReversedSelectionRanges(ranges()), start.isVertical)
    if (end && isHit(end.rect)) return new MoveRangeEnd(layer, annotation, ranges(), end.isVertical)
    return undefined
  }

  // A handle at (100, 40) reaches from 95 to 105 across and from 35 to 45 down.
  const handle = getFrame(annotation, at.pageIndex, viewport)?.handles.find(({ point }) =>
    isHit([
      point[0] - HANDLE_REACH,
      point[1] - HANDLE_REACH,
      point[0] + HANDLE_REACH,
      point[1] + HANDLE_REACH,
    ]),
  )
  if (!handle) return undefined
  return handle.name === 'rotate' ? new Rotate(layer, annotation) : new Resize(layer, annotation, handle.name)
}

/** A horizontal or vertical stroke has a box without area, which cannot be scaled. */
function isFlat({ position }: AnnotationRecord) {
  if (!hasPaths(position)) return false
  const [x1, y1, x2, y2] = getPositionBoundingRect(position) as Rect
  return x1 === x2 || y1 === y2
}

function bodyAt(layer: Layer, annotation: AnnotationRecord, at: PointPosition): Gesture | undefined {
  const isHit = isInFrame(layer, annotation, at) || hits(annotation, at)
  return isHit ? grip(layer, annotation, at) : undefined
}

/** Returns whether the position is within the frame. This includes the space between the strokes of a drawing. */
function isInFrame(layer: Layer, annotation: AnnotationRecord, at: PointPosition) {
  if (!readerKinds[annotation.type].handles.length) return false
  if (annotation.position.pageIndex !== at.pageIndex || !layer.canEdit(annotation)) return false
  if (isFlat(annotation)) return false
  const viewport = layer.viewportOf(at.pageIndex)
  const corners = getFrame(annotation, at.pageIndex, viewport)?.corners
  const [x, y] = viewport.convertToViewportPoint(...pointOf(at))
  if (!corners) return false
  // The cross product for each side tells on which side of that line the point lies; inside, all
  // signs agree. For corners (0, 0), (10, 0), (10, 10), (0, 10) the point (5, 5) gives 50 four
  // times, but (15, 5) gives 50 for the first side and -50 for the second. Either sign is
  // accepted, so the direction in which the corners run does not matter, and this also works for
  // rotated boxes.
  const sides = corners.map(([x1, y1], index) => {
    const [x2, y2] = corners[(index + 1) % corners.length] as [number, number]
    return (x2 - x1) * (y - y1) - (y2 - y1) * (x - x1)
  })
  return sides.every((side) => side >= 0) || sides.every((side) => side <= 0)
}

// Under the pointer

/**
 * Returns the annotations at a position, ink first and then by size, so that small ones can be reached below larger
 * ones.
 */
export function annotationsAt(layer: Layer, at: PointPosition): AnnotationRecord[] {
  if (!layer.host.pageViews.has(at.pageIndex)) return []
  // `filter` makes a new array, so sorting leaves the order of `layer.annotations` alone.
  return layer.annotations.filter((annotation) => hits(annotation, at)).sort(byArea)
}

/**
 * Text boxes have their own test because their rectangle is stored unrotated, with the rotation
 * beside it.
 */
const hits = ({ type, position }: AnnotationRecord, at: PointPosition) =>
  readerKinds[type].isTextBox
    ? hitsTextBox(position as RectsPosition, at)
    : intersectAnnotationWithPoint(position, at)

const byArea = (a: Pick<AnnotationRecord, 'position'>, b: Pick<AnnotationRecord, 'position'>) =>
  areaOf(a) - areaOf(b)

const areaOf = ({ position }: Pick<AnnotationRecord, 'position'>) =>
  hasPaths(position) ? 0 : getRectsAreaSize(position.rects)

/**
 * Where overlays overlap, the one with the smallest area wins.
 */
export const overlayAt = (layer: Layer, at: PointPosition): PageOverlay | undefined =>
  layer.host.pages
    .get(at.pageIndex)
    ?.overlays.filter(({ position }) => intersectAnnotationWithPoint(position, at))
    .sort(byArea)[0]
