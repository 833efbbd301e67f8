import { isOnPage } from '../../../../base/pdf/geometry'
import type {
  AnnotationPosition,
  AnnotationRecord,
  NewAnnotation,
  PageOverlay,
  PagesData,
  Rect,
  RectsPosition,
  SelectionRange,
  TransientAnnotation,
} from '../../../../base/pdf/types'
import type { FindController } from '../view'

/** Everything that is painted over the pages, as plain records. Each painter picks what is on its page. */
export interface Scene {
  annotations: readonly AnnotationRecord[]
  selectedIds: readonly string[]
  canEdit(annotation: AnnotationRecord): boolean
  isDark: boolean
  pages: PagesData
  selection: readonly SelectionRange[]
  /** The annotation that the current tool would make of the selected text, painted instead of the selection. */
  selectionMark?: NewAnnotation
  preview?: Preview
  hover?: RectsPosition
  focused?: FocusedObject
  /** The target of the last navigation, which is marked for a moment. */
  flashed?: AnnotationPosition
  /** The text that was sent to the translation. */
  translated?: TransientAnnotation
  find?: Pick<FindController, 'highlightMatches' | 'pageMatchesPosition' | 'selected' | 'state'>
}

/** What the current gesture would change if it ended now. */
export interface Preview {
  /** Painted instead of the annotations with the same ids. */
  changed?: readonly AnnotationRecord[]
  added?: NewAnnotation
  /** Where a dragged annotation would be dropped. Until then it is painted at its old place. */
  moved?: Pick<AnnotationRecord, 'type' | 'position'>
  /** The frames of selected annotations are not painted, because they would cover the ends of the text. */
  hidesFrames?: boolean
}

/** The annotation or link that has the keyboard focus. */
export type FocusedObject = {
  /** In pixels of the scrolled content. */
  rect: Rect
  pageIndex: number
} & ({ type: 'annotation'; object: AnnotationRecord } | { type: 'overlay'; object: PageOverlay })

/** Returns the annotations on the page, including the changes of the current gesture. */
export function annotationsOn(
  { annotations, preview }: Pick<Scene, 'annotations' | 'preview'>,
  pageIndex: number,
): AnnotationRecord[] {
  const changed = new Map(preview?.changed?.map((annotation) => [annotation.id, annotation]))
  return annotations
    .map((annotation) => changed.get(annotation.id) ?? annotation)
    .filter(({ position }) => isOnPage(position, pageIndex))
}
