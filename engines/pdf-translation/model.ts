// The paragraphs to translate, and the flows in which they are typeset.
import type { Box } from '../common/pages/box'
import type { Link, Span } from '../common/pages/model'
import type { Cut } from './rewrite/cuts'
import type { WideBlank } from './wide-blanks'

export interface Paragraph {
  /** The text of a formula is its mark, like "{v1}". */
  spans: Span[]
  /** The formulas by the marks that stand for them in the text. */
  formulas: Map<string, Cut>
  /** The bullet or number of a list item. */
  marker?: Cut | string
  /** In its first line, from left to right. */
  wideBlanks: WideBlank[]
  /** The row of dots that leads from the title of a contents entry to its page number. */
  leader?: Cut
  /**
   * Set when this is a displayed formula or a listing. It has no text of its own: it moves with the paragraphs around
   * it, and looks as in the source.
   */
  inset?: Cut
  /** Set when the inset is a single line and a link as a whole. */
  insetLink?: Link
  look: Look
}

export interface Look {
  size: number
  color: string
  isBold: boolean
  /** Set for a weight between regular and bold. */
  isMedium: boolean
  isItalic: boolean
  isSans: boolean
  isHeading: boolean
  /** The font of most of its letters. */
  fontName: string
  /** Some of its letters and their total width, by which a font of similar width is chosen. */
  sample: { letters: string; widthEm: number }
}

/** A stretch of a column with nothing but white space between its paragraphs, so that they can move up and down. */
export interface Flow {
  pageIndex: number
  /** How far down the text may reach. */
  foot: number
  /** From top to bottom. */
  parts: Part[]
}

/** The place of a paragraph in the source. One that continues elsewhere has several parts, all of which are set. */
export interface Part extends Box {
  paragraph: Paragraph
  firstBaseline: number
  lastBaseline: number
  lineCount: number
  /** The number of source lines in later parts of the paragraph. */
  laterLineCount: number
  /** Indents are measured from where lines start, in either direction of writing. */
  markerIndent: number
  firstIndent: number
  otherIndent: number
  alignment: 'start' | 'justify' | 'center' | 'end'
}
