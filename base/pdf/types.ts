// The records of the PDF reader: annotations, selections and tools. Those of pages are in `page-data.ts`.
//
// All coordinates are points on a page of the PDF, with y upwards. They don't depend on the view's zoom and rotation.
// Records are never changed in place. Each change creates a new record, so that records can be compared by identity.
import type { AnnotationType } from './annotation-kinds'
import type { PageChar, Rect, RectsPosition } from './page-data'

export type { AnnotationType, TextMarkup } from './annotation-kinds'
export type * from './page-data'
export type * from './viewer-page'

// Annotations

export interface PathsPosition {
  pageIndex: number
  /** Stroke width. */
  width: number
  /** Each stroke is x0, y0, x1, y1, … */
  paths: number[][]
}

/** Ink has paths, everything else rectangles. */
export type AnnotationPosition = RectsPosition | PathsPosition

export const hasPaths = (position: AnnotationPosition): position is PathsPosition => 'paths' in position

export interface AnnotationComment {
  id?: string
  text: string
  authorName?: string
  isAuthorNameAuthoritative?: boolean
  /** ISO 8601. */
  dateCreated?: string
  /** ISO 8601, of the last edit. */
  modified?: string
}

/** A new annotation before it is stored. The manager adds the other fields. */
export interface NewAnnotation {
  type: AnnotationType
  /** "#rrggbb" */
  color: string
  sortIndex: string
  position: AnnotationPosition
  pageLabel?: string
  text?: string
  comment?: string
  tags?: string[]
  image?: string
}

/** An annotation as it is stored, in the list of its document. */
export interface AnnotationRecord extends NewAnnotation {
  id: string
  pageLabel: string
  text: string
  /** A single comment of older records; shown as the first of the thread. */
  comment: string
  comments?: AnnotationComment[]
  /** Ids of library tags. */
  tags: string[]
  authorName: string
  /** True when the name comes from the author's own settings, and not from a foreign file. */
  isAuthorNameAuthoritative?: boolean
  /** ISO 8601. */
  dateCreated: string
  dateModified: string
  fileId: string
  /** PNG data URL of areas and ink; a cache that is drawn again when it is missing. */
  image?: string
  readOnly?: boolean
  /** True when another program has written the annotation into the PDF itself. */
  isExternal?: boolean
  /** Set when the annotation belongs to this translation of the document, and not to the document itself. */
  translateId?: string
  /** With `translateId`: true when it belongs to the file that alternates original and translated pages. */
  dualView?: boolean
  onlyTextOrComment?: boolean
}

/** An annotation as the reader shows it. The filter sets these two fields, which are never stored. */
export interface ShownAnnotation extends AnnotationRecord {
  _hidden?: true
  /** How well it matches the search text; higher first. */
  _score?: number
}

/** Changed fields of an annotation. A changed position may be partial, and always comes with its new sort key. */
export type AnnotationChange = { id: string; position?: Partial<RectsPosition & PathsPosition> } & Partial<
  Omit<AnnotationRecord, 'id' | 'position'>
>

/** A selection that is passed to the translation or to the open note, and never stored. */
export interface TransientAnnotation
  extends Omit<NewAnnotation, 'type'>,
    Pick<AnnotationRecord, 'translateId' | 'dualView'> {
  type: 'translate'
  from?: 'translate' | 'note' | 'parseMd'
  /** The click that has started it. The translation window opens beside the clicked control. */
  event?: unknown
}

// Selections

/** An end of a selection: a caret between characters, or the place of the pointer as a rectangle without area. */
export type SelectionPoint = { pageIndex: number; offset: number } | { pageIndex: number; rects: [Rect] }

/** The part of a text selection that lies on one page. Carets count from 0 to the number of characters. */
export interface SelectionRange {
  anchorOffset: number
  /** Before the anchor when the selection runs backwards. */
  headOffset: number
  collapsed?: boolean
  position: RectsPosition
  text: string
  sortIndex?: string
  pageIndex?: number
  /** True when this part contains the end where the selection began. */
  anchor?: boolean
  /** True when this part contains the end that moves. */
  head?: boolean
  /** Set for a page between the two ends, whose other characters may no longer be in memory. */
  edges?: readonly [first: PageChar, last: PageChar]
}

// Tools

export type ToolType = 'pointer' | 'hand' | 'eraser' | AnnotationType

export interface ReaderTool {
  type: ToolType
  color?: string
  /** Font size, stroke width or diameter. */
  size?: number
}

/** Each tool keeps its colour and size until its reader closes. A change replaces the tool's record, not the table. */
export type ReaderTools = Record<ToolType, ReaderTool>
