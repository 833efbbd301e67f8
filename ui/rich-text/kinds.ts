// All kinds of nodes and marks in a document. A new one begins here: the code doesn't compile until it has its extension of
// the editor and its Markdown in both directions.

/** Whether a node counts as content even without text. A note without any content is blank and is not stored. */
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
  ...['math', 'mathematics'], // The editor no longer creates these, but stored notes may contain them.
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
