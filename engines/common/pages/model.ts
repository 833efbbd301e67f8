// What the page analysis works on and returns. All boxes lie in the page's frame.
import type { Joint } from '../../../base/line-joint'
import type { Matrix, Rect } from '../../../base/pdf/types'
import type { Box } from './box'

/** The crop box, turned so that most of the text is upright, with the origin at its top left. */
export interface Frame {
  width: number
  height: number
  /** Degrees by which the page is turned; it may differ from the page's own rotation. */
  rotation: number
  /** From the PDF's user space into the frame. */
  matrix: Matrix
  /** The crop box in user space. */
  view: Rect
}

export interface Font {
  isBold: boolean
  isItalic: boolean
  isMono: boolean
  isSans: boolean
  isMath: boolean
  isSmallCaps: boolean
  /** Set when the glyphs hang below their baseline, as TeX's large operators and brackets do. */
  hangs: boolean
}

export interface Glyph extends Box {
  text: string
  baseline: number
  size: number
  font: Font
  color: string
  direction: 'upright' | 'sideways' | 'slanted'
  /** Its position in the file. */
  order: number
  /** The file has a blank character before it. */
  followsBlank: boolean
  /** Absent for recognised text. */
  source?: DrawnGlyph
  link?: Link
}

/** A link of the page. The texts that lead to the same target share one. */
export interface Link {
  /** The first of its annotations, by its place in user space. */
  rect: Rect
  /** Absent for a place within the document. */
  url?: string
}

/** A glyph as a text operator draws it, in user space. */
export interface DrawnGlyph {
  text: string
  code: number
  /** The text matrix that draws it at font size 1. */
  matrix: Matrix
  /** At font size 1. */
  width: number
  /** How far it moves the pen, spacing included, in thousandths of the font size. */
  advance: number
  run: TextRun
}

/** What one text operator draws. */
export interface TextRun {
  /** Where its line begins, in user space. */
  origin: [x: number, y: number]
  /** The numbers are the operator's adjustments between glyphs. */
  parts: (DrawnGlyph | number)[]
  fontId: string
  fontName: string
  /** The box around the clipping path when the text is drawn. */
  clip: Box
  isVertical: boolean
  color: string
  isInvisible: boolean
}

export interface Shape extends Box {
  /** A rule is a thin straight line, a panel a rectangle, a drawing any other path. */
  kind: 'picture' | 'drawing' | 'panel' | 'rule'
  /** The visible box of the form that draws it. Figures are often included as forms. */
  form?: Box
}

export interface PageContent {
  /** From 0, in the whole document. */
  index: number
  frame: Frame
  glyphs: Glyph[]
  shapes: Shape[]
  /** The visible page is a picture. Its glyphs are an invisible layer or come from text recognition. */
  isScan: boolean
  /** Set only for a scan. */
  paperColor?: string
  /** All that the page draws as text, also outside its crop box. */
  runs: TextRun[]
}

/** Glyphs on one baseline without a wide gap between them. */
export interface Segment extends Box {
  glyphs: Glyph[]
  text: string
  baseline: number
  size: number
  order: number
}

/** The segments of a column that stand side by side. */
export interface Line extends Segment {
  segments: Segment[]
}

export interface Span {
  text: string
  style: 'plain' | 'bold' | 'italic' | 'code' | 'formula'
  /** Set only for a formula. */
  glyphs?: Glyph[]
  link?: Link
  /** Set only for a link. */
  color?: string
}

export const PROSE_KINDS = [
  'title',
  'heading',
  'paragraph',
  'listItem',
  'caption',
  'footnote',
  'marginNote',
  'cell',
] as const

export type BlockKind =
  | (typeof PROSE_KINDS)[number]
  | 'reference'
  | 'code'
  | 'formula'
  | 'figure'
  | 'table'
  | 'runningHead'
  | 'pageNumber'

export interface Block extends Box {
  kind: BlockKind
  /** For a figure, the lines of its labels. */
  lines: Line[]
  /** The text area of the column that it stands in. */
  column: Box
  size: number
  /** A listing with a caption. Like a figure it may stand in the middle of a sentence. */
  isFloat?: boolean
  /** An entry of a table of contents that has no row of dots. */
  isPlainEntry?: boolean
  /** Set for a table whose rows and columns are clear. */
  cells?: Cells<Block>
}

export interface Cells<Cell> {
  /** Each row has a cell for every column. One that spans several stands in the first, and the others are empty. */
  rows: Cell[][]
  /** Rules enclose each cell. */
  isBordered: boolean
}

export interface TextBlock extends Block {
  /** Its lines joined, without the marker. */
  spans: Span[]
  /** The bullet or number of a list item. */
  marker: Glyph[]
  /** The end of an entry in a table of contents. The last span repeats it as text. */
  entryEnd?: { dots: Glyph[]; number: Glyph[] }
  /** Set when the block continues the previous running text after a new column or page, or after a figure or note. */
  continues?: Joint
  cells?: Cells<TextBlock>
}

export interface AnalyzedPage extends PageContent {
  /** In reading order. */
  blocks: TextBlock[]
}
