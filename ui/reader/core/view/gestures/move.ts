/*
 * Drags annotations and selected text with the browser's drag and drop. Both gestures offer
 * `dragData`, which records where the annotation was grabbed. `DragOut` changes nothing on the
 * page, whereas `MoveAnnotation` recalculates a position for each pointer move, shows it as a
 * preview and stores it at the release.
 */
import { getPositionBoundingRect } from '../../../../../base/pdf/geometry'
import {
  type AnnotationPosition,
  type AnnotationRecord,
  hasPaths,
  type NewAnnotation,
  type Point,
  type Rect,
} from '../../../../../base/pdf/types'
import type { Preview } from '../../painter/scene'
import { applyTransformationMatrixToInkPosition } from '../ink'
import type { Layer } from '../layer'
import { type PointPosition, pointOf } from '../shapes'
import type { DragData, Gesture, PressedPointer } from './gesture'

const MARGIN = 5 // points from the edge of the page, where the annotation stops following the pointer

export const createDragData = (
  annotation: AnnotationRecord | NewAnnotation,
  at: PointPosition,
): DragData => ({
  annotation,
  grab: grabOf(annotation.position, at),
})

/**
 * A press at (110, 215) on a box whose lower left corner is (100, 200) gives [10, 15]. If the
 * position has no box on this page, the distance is measured from the origin.
 */
function grabOf(position: AnnotationPosition, at: PointPosition): Point {
  const [left = 0, bottom = 0] = getPositionBoundingRect(position, at.pageIndex) ?? []
  const [x, y] = pointOf(at)
  return [x - left, y - bottom]
}

/** Drags an annotation or selected text out of the page: into a note, the chat or another program. */
export class DragOut implements Gesture {
  readonly cursor = 'default'
  isTriggered = false

  constructor(readonly dragData: DragData) {}

  move(_: PressedPointer, isNativeDrag: boolean) {
    if (isNativeDrag) this.isTriggered = true
  }
}

/**
 * Moves an annotation. This uses the browser's drag and drop, so that the annotation can also be dragged out of the
 * page.
 */
export class MoveAnnotation implements Gesture {
  readonly cursor = 'default'
  readonly dragData: DragData
  /**
   * Set only while a native drag is over a page. Beside the pages it is cleared again, so a
   * release there leaves the annotation where it was.
   */
  #position?: AnnotationPosition

  constructor(
    private readonly layer: Layer,
    private readonly annotation: AnnotationRecord,
    at: PointPosition,
  ) {
    this.dragData = createDragData(annotation, at)
  }

  get isTriggered() {
    return Boolean(this.#position)
  }

  get preview(): Preview {
    const position = this.#position
    return { moved: position && { type: this.annotation.type, position } }
  }

  move({ under, onPressedPage }: PressedPointer, isNativeDrag: boolean) {
    this.#position = under && isNativeDrag ? this.#movedTo(under.pageIndex, onPressedPage) : undefined
  }

  #movedTo(pageIndex: number, pointer: PointPosition): AnnotationPosition {
    const { position } = this.annotation
    const [left, bottom, right, top] = this.layer.viewportOf(pageIndex).viewBox
    const [x, y] = pointOf(pointer)
    const [boxLeft, boxBottom] = getPositionBoundingRect(position) as Rect
    const [grabX, grabY] = this.dragData.grab
    // Subtracting the grab keeps the grabbed spot under the pointer: with the box at 100, a grab
    // of 10 and the pointer at 250, `dx` is 140. The pointer is clamped, not the box, so on a page
    // from 0 to 600 a pointer at 599 counts as 595 and the box may still extend past the edge.
    const dx = clamp(x, left + MARGIN, right - MARGIN) - boxLeft - grabX
    const dy = clamp(y, bottom + MARGIN, top - MARGIN) - boxBottom - grabY
    if (hasPaths(position)) return applyTransformationMatrixToInkPosition([1, 0, 0, 1, dx, dy], position)
    // Takes the first rectangle for the whole annotation; the result has no others.
    const [x1, y1, x2, y2] = position.rects[0] as Rect
    return { ...position, rects: [[x1 + dx, y1 + dy, x2 + dx, y2 + dy]] }
  }

  commit() {
    // `#position` is set here, because `commit` is called only if the gesture has been triggered.
    this.layer.update(this.annotation.id, this.#position as AnnotationPosition)
  }
}

const clamp = (value: number, min: number, max: number) => (value > max ? max : Math.max(value, min))
