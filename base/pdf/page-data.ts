// The content of a PDF page with its positions: characters, links and references.

/** [x1, y1, x2, y2] */
export type Rect = [x1: number, y1: number, x2: number, y2: number]
export type Point = [x: number, y: number]
/** Maps (x, y) to (ax + cy + e, bx + dy + f). */
export type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number]
export type PageRotation = 0 | 90 | 180 | 270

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

/** One character on a page. */
export interface PageChar {
  /** The character as one types it. Ligatures such as "ﬁ" stay one character. */
  c: string
  /** The character with ligatures split, for searching. */
  u: string
  rect: Rect
  /** Like `rect`, but with the common height of the line. */
  inlineRect: Rect
  rotation: PageRotation
  /** The index in its page's list. */
  offset: number
  pageIndex: number
  spaceAfter?: boolean
  wordBreakAfter?: boolean
  lineBreakAfter?: boolean
  paragraphBreakAfter?: boolean
  /** Not part of the running text, like headers and footers. A selection contains either only these or none. */
  isolated?: boolean
  /** Left out of copied text, like the hyphen at the end of a line. */
  ignorable?: boolean
  bold?: boolean
  italic?: boolean
  /** The address of the link that contains the character. */
  url?: string
}

interface OverlayPlace {
  position: RectsPosition
}

/** A link, citation or reference on a page. */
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
