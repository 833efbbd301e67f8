// The gestures that resize, rotate or extend the selected annotation.

import {
  adjustRectHeightByRatio,
  applyInverseTransform,
  calculateScale,
  getCenterRect,
  getPositionBoundingRect,
  getRotationTransform,
  getTransformFromRects,
  normalizeDegrees,
} from '../../../../../base/pdf/geometry'
import {
  type AnnotationPosition,
  type AnnotationRecord,
  hasPaths,
  type PathsPosition,
  type Point,
  type Rect,
  type RectsPosition,
  type SelectionRange,
  type TextMarkup,
} from '../../../../../base/pdf/types'
import { MIN_IMAGE_ANNOTATION_SIZE, TEXT_ANNOTATION_FONT_SIZE_STEPS } from '../../../constants'
import { readerKinds } from '../../../reader-kinds'
import type { Preview } from '../../painter/scene'
import { applyTransformationMatrixToInkPosition } from '../ink'
import { getResizeCursor } from '../input/cursors'
import type { Layer } from '../layer'
import { getModifiedSelectionRanges } from '../selection'
import { type HandleDirection, keepFixedCorner, pointOf } from '../shapes'
import { measureTextAnnotationDimensions } from '../text-measure'
import type { Gesture, PressedPointer } from './gesture'

/**
 * The longer side of a drawing is not scaled below this. A drawing that is already smaller keeps
 * its present size as the minimum.
 */
export const MIN_INK_SIZE = 10 // points
const [MIN_FONT_SIZE = 10] = TEXT_ANNOTATION_FONT_SIZE_STEPS

/**
 * Each move computes the position from the unchanged annotation, so limits and rounding don't add
 * up during a drag. The layer gets the result only on commit, which therefore needs an earlier
 * move.
 */
abstract class Reshape implements Gesture {
  abstract readonly cursor: string
  protected position?: AnnotationPosition

  constructor(
    protected readonly layer: Layer,
    protected readonly annotation: AnnotationRecord,
  ) {}

  get isTriggered() {
    return Boolean(this.position)
  }

  get preview(): Preview {
    const { annotation, position } = this
    return position ? { changed: [{ ...annotation, position }] } : {}
  }

  abstract move(pointer: PressedPointer): void

  commit() {
    this.layer.update(this.annotation.id, this.position as AnnotationPosition)
  }
}

export class Resize extends Reshape {
  constructor(
    layer: Layer,
    annotation: AnnotationRecord,
    private readonly direction: HandleDirection,
  ) {
    super(layer, annotation)
  }

  get cursor() {
    return getResizeCursor(this.direction, Boolean((this.annotation.position as RectsPosition).rotation))
  }

  move({ onPressedPage }: PressedPointer) {
    const { position } = this.annotation
    const pointer = pointOf(onPressedPage)
    if (hasPaths(position)) this.position = resizeInk(position, pointer, this.direction)
    else if (readerKinds[this.annotation.type].isTextBox)
      this.position = this.#resizeTextBox(position, pointer)
    else this.position = this.#resizeArea(position, pointer)
  }

  #resizeArea(position: RectsPosition, pointer: Point): RectsPosition {
    const viewBox = this.layer.viewportOf(position.pageIndex).viewBox
    return { ...position, rects: [resizeArea(position.rects[0] as Rect, pointer, this.direction, viewBox)] }
  }

  /**
   * The rect is stored unturned, so the pointer is turned back before its coordinates can replace
   * edges. Rounding the font size down keeps the text from growing faster than the box.
   */
  #resizeTextBox(position: RectsPosition, pointer: Point): RectsPosition {
    const rect = position.rects[0] as Rect
    const unturned = applyInverseTransform(pointer, getRotationTransform(rect, position.rotation ?? 0))
    const resized = withEdges(rect, unturned, this.direction)
    return resizeTextBox({ ...this.annotation, position }, resized, this.direction, Math.floor)
  }

  /**
   * The moves of an edge measure the text without `adjustSingleLineWidth`. The final measurement
   * has to come before the position is passed to the layer.
   */
  override commit() {
    const { annotation, direction } = this
    const isEdge = direction === 'l' || direction === 'r'
    if (readerKinds[annotation.type].isTextBox && isEdge) {
      const position = this.position as RectsPosition
      const { text } = annotation
      this.position = measureTextAnnotationDimensions({ text, position }, { adjustSingleLineWidth: true })
    }
    super.commit()
  }
}

/** Moves the edges that belong to the handle to the pointer. */
function withEdges([x1, y1, x2, y2]: Rect, [x, y]: Point, direction: HandleDirection): Rect {
  return [
    direction.includes('l') ? x : x1,
    direction.includes('b') ? y : y1,
    direction.includes('r') ? x : x2,
    direction.includes('t') ? y : y2,
  ]
}

/** Returns the resized area, which stays on the page and large enough to be clicked. */
export function resizeArea(rect: Rect, [x, y]: Point, direction: HandleDirection, viewBox: Rect): Rect {
  const [left, bottom, right, top] = rect
  const size = MIN_IMAGE_ANNOTATION_SIZE
  // The minimum size is applied after the page border, so it wins where both cannot be met. An
  // edge handle also gets a value for the other axis here, which `withEdges` ignores.
  const pointer: Point = [
    direction.includes('l')
      ? Math.min(Math.max(x, viewBox[0]), right - size)
      : Math.max(Math.min(x, viewBox[2]), left + size),
    direction.includes('b')
      ? Math.min(Math.max(y, viewBox[1]), top - size)
      : Math.max(Math.min(y, viewBox[3]), bottom + size),
  ]
  return withEdges(rect, pointer, direction)
}

export function resizeInk(
  position: PathsPosition,
  pointer: Point,
  direction: HandleDirection,
): PathsPosition {
  const box = getPositionBoundingRect(position) as Rect
  const [width, height] = [box[2] - box[0], box[3] - box[1]]
  // The longer side decides how far both may shrink. A box of 200 by 50 gets 0.05 and can go down
  // to 10 by 2.5. A box of 4 by 8 would get 1.25, and the cap at 1 keeps the minimum from
  // enlarging it.
  const minScale = Math.min(1, MIN_INK_SIZE / Math.max(width, height))
  const wide = atLeast(withEdges(box, pointer, direction), width * minScale, direction)
  const resized = adjustRectHeightByRatio(wide, ratioOf(box), direction)
  return applyTransformationMatrixToInkPosition(getTransformFromRects(box, resized), position)
}

/**
 * Keeps the box at a minimum width. A handle that passes the opposite edge would flip it, or leave it too small to be
 * clicked.
 */
const atLeast = ([x1, y1, x2, y2]: Rect, width: number, direction: HandleDirection): Rect => {
  // The dragged edge gives way and the opposite one stays. With a minimum width of 20, a left
  // handle that leaves 195 to 200 ends up with 180 to 200.
  if (x2 - x1 >= width) return [x1, y1, x2, y2]
  return direction.includes('l') ? [x2 - width, y1, x2, y2] : [x1, y1, x1 + width, y2]
}

const ratioOf = ([x1, y1, x2, y2]: Rect) => (x2 - x1) / (y2 - y1)

/**
 * Corners scale the text, edges only change where it wraps. `round` rounds the font size, which it gets in half points.
 */
export function resizeTextBox(
  annotation: Pick<AnnotationRecord, 'text' | 'position'>,
  resized: Rect,
  direction: HandleDirection,
  round: (halfPoints: number) => number,
): RectsPosition {
  const position = annotation.position as RectsPosition
  const rect = position.rects[0] as Rect
  const { fontSize = 0, rotation = 0 } = position
  const isCorner = direction.length === 2
  // A missing font size counts as 0, which makes the quotient infinite and the scale 1. Such a box
  // cannot be made narrower by its corners.
  const minScale = Math.min(1, MIN_FONT_SIZE / fontSize)
  // A corner is bound by the smallest font, because the text shrinks with the box. An edge leaves
  // the font alone and may go down to a width of one font size.
  const wide = atLeast(resized, isCorner ? (rect[2] - rect[0]) * minScale : fontSize, direction)
  const shaped = isCorner ? adjustRectHeightByRatio(wide, ratioOf(rect), direction) : wide
  // A turned box rotates around its centre, which shifts when the size changes. Without this step
  // the corner that should stay fixed would wander across the page.
  const placed = keepFixedCorner(rect, shaped, rotation, direction)
  if (!isCorner) {
    return measureTextAnnotationDimensions({
      text: annotation.text,
      position: { ...position, rects: [placed] },
    })
  }
  // Doubling before the rounding and halving after it gives steps of half a point. A 12 point font
  // scaled by 1.1 is passed on as 26.4 and becomes 13 if rounded down. A result of 0 is dropped in
  // favour of the earlier size.
  const scaled = round(fontSize * calculateScale(rect, placed) * 2) / 2
  return { ...position, rects: [placed], fontSize: scaled > 0 ? scaled : fontSize }
}

const SNAP_DEGREES = 7

export class Rotate extends Reshape {
  readonly cursor = 'move'

  move({ under, onPressedPage }: PressedPointer) {
    const position = this.annotation.position as RectsPosition
    const rect = position.rects[0] as Rect
    const { rotation = 0 } = position
    const [centerX, centerY] = getCenterRect(rect)
    const [x, y] = applyInverseTransform(
      pointOf(under ?? onPressedPage),
      getRotationTransform(rect, rotation),
    )
    // The pointer has been turned back by the present rotation, so this is the change and not the
    // absolute angle. It counts from straight above the centre, with turns to the right negative.
    // A pointer straight to the right gives -90, so a rotation of 30 becomes -60 before it is
    // normalized.
    const change = (-Math.atan2(x - centerX, y - centerY) * 180) / Math.PI
    this.position = { ...position, rotation: snap(normalizeDegrees(rotation + change)) }
  }
}

/**
 * Pulls angles up to 7 degrees away from a quarter turn onto it: 83 becomes 90, while 82 stays.
 * The remainder turns a full circle into 0, so 355 ends at 0.
 */
export function snap(degrees: number): number {
  const quarter = Math.round(degrees / 90) * 90
  return Math.abs(degrees - quarter) <= SNAP_DEGREES ? quarter % 360 : degrees
}

/** Moves one end of marked text along the text. The other end stays. */
export class MoveRangeEnd implements Gesture {
  #annotation: AnnotationRecord
  #isTriggered = false

  constructor(
    private readonly layer: Layer,
    annotation: AnnotationRecord,
    /** The marked text, with its head at the end that moves. */
    private readonly ranges: readonly SelectionRange[],
    private readonly isVertical: boolean,
  ) {
    this.#annotation = annotation
  }

  get cursor() {
    if (this.#isTriggered) return 'text'
    return this.isVertical ? 'ns-resize' : 'ew-resize'
  }

  get isTriggered() {
    return this.#isTriggered
  }

  get preview(): Preview {
    return this.#isTriggered ? { changed: [this.#annotation], hidesFrames: true } : {}
  }

  move({ nearest }: PressedPointer) {
    this.#isTriggered = true
    const { selectedPages } = this.layer
    const head = selectedPages.onSideOf(this.#annotation.position.pageIndex, nearest)
    const ranges = getModifiedSelectionRanges(selectedPages, this.ranges, head)
    // `ranges` stays as it was at the start, so each move extends the original selection. Where
    // the new ranges hold no text, the last usable annotation is kept.
    this.#annotation = withRanges(this.layer, this.#annotation, ranges) ?? this.#annotation
  }

  commit() {
    // The text and its place in the sort order change along with the position, so they have to be
    // sent together.
    const { id, position, sortIndex, text } = this.#annotation
    this.layer.host.options.onUpdateAnnotations([{ id, position, sortIndex, text }])
  }
}

/** Returns the annotation with other text, or undefined if the ranges have none. */
export function withRanges(
  layer: Layer,
  annotation: AnnotationRecord,
  ranges: readonly SelectionRange[],
): AnnotationRecord | undefined {
  const marked = layer.markSelection(annotation.type as TextMarkup, annotation.color, ranges)
  if (!marked) return undefined
  const { sortIndex, text = '' } = marked
  // Changes are merged into the stored position, so the part on the next page has to be removed explicitly.
  const position = { nextPageRects: undefined, ...marked.position } as RectsPosition
  return { ...annotation, sortIndex, text, position }
}
