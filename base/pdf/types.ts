// The records of the PDF reader: annotations and where they lie, characters and links of a page, selections.
//
// All coordinates are those of a page of the PDF: points, y upwards, whatever the zoom and rotation of the view.
// Records are never changed in place; whoever changes one makes a new one, and everybody compares by identity.

/** [x1, y1, x2, y2] */
export type Rect = [x1: number, y1: number, x2: number, y2: number]
export type Point = [x: number, y: number]
/** Maps (x, y) to (ax + cy + e, bx + dy + f). */
export type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number]
export type PageRotation = 0 | 90 | 180 | 270

// Annotations

export type AnnotationType = 'highlight' | 'underline' | 'note' | 'text' | 'image' | 'ink'
export type TextMarkup = 'highlight' | 'underline'

export interface RectsPosition {
  /** From 0. */
  pageIndex: number
  /** One for each line of marked text; exactly one for notes, text boxes and areas. */
  rects: Rect[]
  /** The lines on the following page, where marked text runs over a page break. */
  nextPageRects?: Rect[]
  /** Points; text boxes only. */
  fontSize?: number
  /** Degrees; text boxes only. The rectangle is that of the unturned box. */
  rotation?: number
}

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

/** What the user marks, before it is stored. The manager fills in the rest. */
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
  /** The name was the reader's own, not typed into the file by somebody else. */
  isAuthorNameAuthoritative?: boolean
  /** ISO 8601. */
  dateCreated: string
  dateModified: string
  fileId: string
  /** PNG data URL of areas and ink; a cache that is drawn again when it is missing. */
  image?: string
  readOnly?: boolean
  /** It lies in the PDF itself, put there by another program. */
  isExternal?: boolean
  /** It belongs to this translation of the document, not to the document itself. */
  translateId?: string
  /** With `translateId`: to the file that alternates original and translated pages. */
  dualView?: boolean
  onlyTextOrComment?: boolean
}

/** An annotation as the reader shows it, with what the filter made of it. Neither mark is ever stored. */
export interface ShownAnnotation extends AnnotationRecord {
  _hidden?: true
  /** How well it matches the search text; higher first. */
  _score?: number
}

/** Changed fields of an annotation. A changed position may be partial, and always comes with its new sort key. */
export type AnnotationChange = { id: string; position?: Partial<RectsPosition & PathsPosition> } & Partial<
  Omit<AnnotationRecord, 'id' | 'position'>
>

/** A selection handed to the translation or to the open note. It is passed on and never stored. */
export interface TransientAnnotation
  extends Omit<NewAnnotation, 'type'>,
    Pick<AnnotationRecord, 'translateId' | 'dualView'> {
  type: 'translate'
  from?: 'translate' | 'note' | 'parseMd'
  /** The press that asked for it; the translation window opens beside its control. */
  event?: unknown
}

// Pages

/** One character as it lies on the page. */
export interface PageChar {
  /** As the PDF has it. */
  c: string
  /** With ligatures split, for searching. */
  u: string
  rect: Rect
  /** With the common height of its line. */
  inlineRect: Rect
  rotation: PageRotation
  /** The index in its page's list. */
  offset: number
  pageIndex: number
  spaceAfter?: boolean
  wordBreakAfter?: boolean
  lineBreakAfter?: boolean
  paragraphBreakAfter?: boolean
  /** Not part of the running text: heads, feet. A selection holds either only these or none. */
  isolated?: boolean
  /** Left out of copied text, as the hyphen at the end of a line. */
  ignorable?: boolean
  bold?: boolean
  italic?: boolean
  /** Of the link that it lies in. */
  url?: string
}

interface OverlayPlace {
  position: RectsPosition
}

/** What a page shows that can be followed. */
export type PageOverlay = OverlayPlace &
  (
    | { type: 'external-link'; url: string }
    | { type: 'internal-link'; destinationPosition: RectsPosition; source?: 'matched' }
    | { type: 'citation'; references: PageReference[] }
    | { type: 'reference'; references: PageReference[] }
  )

export interface PageReference {
  text: string
  position: RectsPosition
  chars?: PageChar[]
}

export interface PageData {
  chars: PageChar[]
  overlays: PageOverlay[]
  viewBox: Rect
}

/** By page index; pages whose data have not arrived are missing. */
export type PagesData = ReadonlyMap<number, PageData>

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
  /** It holds the end where the selection began. */
  anchor?: boolean
  /** It holds the end that moves. */
  head?: boolean
}

// Tools

export type ToolType = 'pointer' | 'hand' | 'eraser' | AnnotationType

export interface ReaderTool {
  type: ToolType
  color?: string
  /** Font size, stroke width or diameter. */
  size?: number
}

/** Each tool keeps its colour and size while its reader lives. The table stays, its records are replaced. */
export type ReaderTools = Record<ToolType, ReaderTool>

export type * from './viewer-page'
