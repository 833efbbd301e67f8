// Builds documents and fragments for the rich-text editor from Markdown, plain text or JSON.
import { toDollarSigns } from '../common/formulas'
import { buildTitleHeading, type RichTextDocument, type RichTextNode, UNTITLED } from './document'
import { withPlainSigns } from './inline'
import { buildCodeBlock, convertMarkdownToRichTextJson } from './snippet'

/** In a note, only the title is a heading of the first level. A Markdown file keeps its own levels. */
export type MarkdownMode = 'note' | 'markdown-file'

export function parseMarkdownToRichTextFragment(
  markdown: string,
  { mode }: { mode?: MarkdownMode } = {},
): RichTextNode[] {
  return readLines(markdown, mode).map(withPlainSigns)
}

function readLines(markdown: string, mode: MarkdownMode = 'note'): RichTextNode[] {
  const text = normalize(markdown)
  return text ? convertMarkdownToRichTextJson(text, { reserveTitleHeading: mode === 'note' }).content : []
}

interface MarkdownDocumentOptions {
  title?: string
  fallbackTitle?: string
  /** Takes the title from the text if the text begins with a heading of the first level. */
  extractTitle?: boolean
  mode?: MarkdownMode
}

export function buildMarkdownRichTextDocument(
  markdown: string,
  { title, fallbackTitle, extractTitle, mode }: MarkdownDocumentOptions = {},
): RichTextDocument {
  const [, ownTitle, rest = ''] = (extractTitle && TITLE_LINE.exec(normalize(markdown))) || []
  const text = ownTitle ? rest : markdown
  // Older versions stored Markdown files in this form, by which they are recognised.
  const body =
    mode === 'markdown-file' ? readLines(text, mode) : parseMarkdownToRichTextFragment(text, { mode })
  const heading = buildTitleHeading(ownTitle || title || fallbackTitle || UNTITLED)
  return { type: 'doc', content: [heading, ...(body.length ? body : [{ type: 'paragraph', content: [] }])] }
}

const TITLE_LINE = /^#[^\S\n]+(\S[^\n]*?)[^\S\n]*(?:\n([\s\S]*))?$/

export const buildCodeBlockNoteDocument = (
  code: string,
  title = UNTITLED,
  language?: string,
): RichTextDocument => ({ type: 'doc', content: [buildTitleHeading(title), buildCodeBlock(code, language)] })

/** Beginnings of lines that hardly occur in plain text. */
const MARKDOWN_LIKE_REGEX = new RegExp(
  [
    '#{1,6}\\s+\\S',
    '>\\s+\\S',
    '[-*+]\\s+\\S',
    '\\d+\\.\\s+\\S',
    '```|~~~',
    '\\|.+\\|',
    '!?\\[[^\\]]*\\]\\([^)]*\\)',
    '`[^`]+`',
    '\\*\\*[^*]+\\*\\*',
    '~~[^~]+~~',
  ]
    .map((start) => `^(?:${start})`)
    .join('|'),
  'm',
)

/** Whether a pasted text is probably Markdown. */
export const looksLikeMarkdownContent = (text: string) => MARKDOWN_LIKE_REGEX.test(normalize(text))

const normalize = (text: string) => toDollarSigns(text.replace(/\r\n?/g, '\n')).trim()
