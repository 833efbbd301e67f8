import { buildCodeBlockNoteDocument } from '../build'
import { buildTitleHeading, type RichTextDocument, UNTITLED } from '../document'
import { readMarkdown } from './read'

/** `format` is the file's extension without its dot. */
export function buildRichTextFileDocument(text: string, title = UNTITLED, format = 'md'): RichTextDocument {
  switch (format.toLowerCase()) {
    case 'json':
      return buildCodeBlockNoteDocument(text, title, 'json')
    case 'txt':
    case 'text':
      return buildCodeBlockNoteDocument(text, title, 'plaintext')
    default:
      return buildMarkdownFileDocument(text, title)
  }
}

/** The title of a file is its first block when that is a heading of the first level. */
function buildMarkdownFileDocument(text: string, fallbackTitle: string): RichTextDocument {
  const blocks = readMarkdown(text.replace(/\r\n?/g, '\n'))
  const [first, ...others] = blocks
  const hasTitle = first?.type === 'heading' && first.attrs?.level === 1
  const title = hasTitle
    ? { ...buildTitleHeading(''), content: first.content }
    : buildTitleHeading(fallbackTitle)
  const body = hasTitle ? others : blocks
  return { type: 'doc', content: [title, ...(body.length ? body : [{ type: 'paragraph', content: [] }])] }
}
