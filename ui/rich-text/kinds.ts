// All nodes and marks that a document can hold. A new one begins here: without its extension of the editor and its
// Markdown in both directions the code doesn't compile.

/** Whether a node says something even without text. A note with nothing that does counts as blank and isn't stored. */
const isContentful = {
  doc: false,
  titleHeading: false,
  heading: false,
  paragraph: false,
  bulletList: true,
  orderedList: true,
  listItem: false,
  taskList: true,
  taskItem: false,
  blockquote: true,
  quoteNode: true,
  codeBlock: true,
  table: true,
  tableRow: false,
  tableHeader: false,
  tableCell: false,
  image: true,
  inlineImage: true,
  imageUpload: true,
  horizontalRule: true,
  details: false,
  detailsSummary: false,
  detailsContent: false,
  tableOfContentsNode: false,
  hardBreak: false,
  text: false,
}

export type NodeType = keyof typeof isContentful

export const CONTENTFUL_RICH_TEXT_NODE_TYPES = new Set([
  ...Object.entries(isContentful).flatMap(([type, isContentful]) => (isContentful ? [type] : [])),
  ...['math', 'mathematics'], // No longer made, but stored notes may have them.
])

export type MarkType =
  | 'bold'
  | 'italic'
  | 'strike'
  | 'underline'
  | 'code'
  | 'link'
  | 'highlight'
  | 'subscript'
  | 'superscript'
  | 'textStyle'
  | 'rawMarkdown'
