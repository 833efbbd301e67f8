import type { AnnotationRecord, NewAnnotation, Point } from '../../../../../base/pdf/types'
import type { Preview } from '../../painter/scene'
import type { PointPosition } from '../shapes'

/** The position of the pointer while it is pressed. */
export interface PressedPointer {
  /** Undefined beside the pages. */
  under?: PointPosition
  /** In the coordinates of the page that was pressed, also beyond its edges. */
  onPressedPage: PointPosition
  /** On the nearest page. */
  nearest: PointPosition
}

/**
 * What a press does until its release. The pointer calls `press` and `move`, and `commit` at the release if the gesture
 * has been triggered. The painters show `preview` until then.
 */
export interface Gesture {
  readonly cursor: string
  readonly isTriggered: boolean
  readonly preview?: Preview
  /** True if moving the pointer extends the selected text. */
  readonly selectsText?: boolean
  /** True if `move` needs every point that the pointer has passed, as for drawn lines, and not only one per frame. */
  readonly takesEveryPoint?: boolean
  /** The data for the browser's drag and drop. Without it nothing can be dragged. */
  readonly dragData?: DragData
  press?(at: PointPosition, event: MouseEvent): void
  move?(pointer: PressedPointer, isNativeDrag: boolean): void
  commit?(): void
}

export interface DragData {
  annotation: AnnotationRecord | NewAnnotation
  /** The distance of the pointer from the lower left corner of the annotation's box. */
  grab: Point
  /** True for selected text, which is no stored annotation. */
  isSelection?: boolean
  /** True if all selected annotations are dragged. */
  isMultiple?: boolean
}

/** The gesture of presses that at most select something. */
export const idle: Gesture = { cursor: 'default', isTriggered: false }
