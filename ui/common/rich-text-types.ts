// The document tree of the rich-text editor. Events carry it, so it lies below `rich-text/`, which works on it.
export interface RichTextNode {
  type: string
  attrs?: Record<string, unknown>
  content?: RichTextNode[]
  /** Never empty: the editor refuses a text node without text. */
  text?: string
  marks?: { type: string; attrs?: Record<string, unknown> }[]
}

/** The first node is the title. */
export interface RichTextDocument extends RichTextNode {
  type: 'doc'
  content: RichTextNode[]
}
