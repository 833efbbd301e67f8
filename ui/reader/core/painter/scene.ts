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

/** Everything that lies over the pages, as plain records. Each painter takes what is on its page. */
export interface Scene {
  annotations: readonly AnnotationRecord[]
  selectedIds: readonly string[]
  canEdit(annotation: AnnotationRecord): boolean
  isDark: boolean
  pages: PagesData
  selection: readonly SelectionRange[]
  /** What the tool would make of the selected text; shown in its place. */
  selectionMark?: NewAnnotation
  preview?: Preview
  hover?: RectsPosition
  focused?: FocusedObject
  /** A place that one has just been led to. */
  flashed?: AnnotationPosition
  /** Text on its way to the translation. */
  translated?: TransientAnnotation
  find?: Pick<FindController, 'highlightMatches' | 'pageMatchesPosition' | 'selected' | 'state'>
}

/** What the press that is under way would change if it ended now. */
export interface Preview {
  /** Shown in place of those with the same ids. */
  changed?: readonly AnnotationRecord[]
  added?: NewAnnotation
  /** Where a dragged annotation would come to lie; it stays where it is until then. */
  moved?: Pick<AnnotationRecord, 'type' | 'position'>
  /** The frame around the selected text would hide its ends. */
  hidesFrames?: boolean
}

/** What the keyboard has reached on the pages. */
export type FocusedObject = {
  /** In the pixels of the scrolled pages. */
  rect: Rect
  pageIndex: number
} & ({ type: 'annotation'; object: AnnotationRecord } | { type: 'overlay'; object: PageOverlay })

/** Those on the page as they would be if the press ended now. */
export function annotationsOn(
  { annotations, preview }: Pick<Scene, 'annotations' | 'preview'>,
  pageIndex: number,
): AnnotationRecord[] {
  const changed = new Map(preview?.changed?.map((annotation) => [annotation.id, annotation]))
  return annotations
    .map((annotation) => changed.get(annotation.id) ?? annotation)
    .filter(({ position }) => isOnPage(position, pageIndex))
}
