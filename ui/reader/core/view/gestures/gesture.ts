import type { AnnotationRecord, NewAnnotation, Point } from '../../../../../base/pdf/types'
import type { Preview } from '../../painter/scene'
import type { PointPosition } from '../shapes'

/** Where the pointer is while it is pressed. */
export interface PressedPointer {
  /** Undefined beside the pages. */
  under?: PointPosition
  /** In the coordinates of the page that was pressed, also beyond its edges. */
  onPressedPage: PointPosition
  /** On the nearest page. */
  nearest: PointPosition
}

/**
 * What a press does until its release. Each kind is one class; the pointer moves it, the painter shows its preview, and
 * the release commits it, unless it has had no effect.
 */
export interface Gesture {
  readonly cursor: string
  readonly isTriggered: boolean
  readonly preview?: Preview
  /** It extends the selected text. */
  readonly selectsText?: boolean
  /** Lines are drawn from all points that the pointer has passed, not one a frame. */
  readonly takesEveryPoint?: boolean
  /** What the browser's own dragging takes along; nothing can be dragged without. */
  readonly cargo?: Cargo
  press?(at: PointPosition, event: MouseEvent): void
  move?(pointer: PressedPointer, isNativeDrag: boolean): void
  commit?(): void
}

export interface Cargo {
  annotation: AnnotationRecord | NewAnnotation
  /** From the lower left corner of the annotation's box to the pointer. */
  grab: Point
  /** The selected text, which belongs to no annotation yet. */
  isSelection?: boolean
  /** All that is selected comes along. */
  isMultiple?: boolean
}

/** For presses that do nothing but select what they meet. */
export const idle: Gesture = { cursor: 'default', isTriggered: false }
