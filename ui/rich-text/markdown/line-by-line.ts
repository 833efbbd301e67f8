// Writes edited documents that an older version has read. It read files line by line and kept links, HTML and all other
// Markdown that it didn't know as text.
import { buildMarkdownRichTextDocument } from '../build'
import { getRichTextNodeText, type RichTextDocument, type RichTextNode } from '../document'
import { applyEdits } from './apply-edits'
import { convertRichTextToMarkdown } from './write'

/** Returns the edited file, or undefined if the document wasn't read line by line. `shown` are the blocks of today's reading. */
export function writeLineByLine(
  { content: [title, ...blocks] }: RichTextDocument,
  source: string,
  shown: RichTextNode[],
  fallbackTitle: string,
): string | undefined {
  const read = (text: string) =>
    buildMarkdownRichTextDocument(text, { mode: 'markdown-file', extractTitle: true }).content
  if (!isMadeFrom(blocks, read(source).slice(1), shown)) return undefined
  const hasOwnTitle = /^\s*#[^\S\n]+\S/.test(source)
  const write = (content: RichTextNode[]) => writeUnescaped(hasOwnTitle ? content : content.slice(1))
  const written = write([title, ...blocks] as RichTextNode[])
  const merged = applyEdits(source, write(read(source)), written)
  const edited = merged !== undefined && write(read(merged)) === written ? merged : `${written}\n`
  const isRenamed = title && !hasOwnTitle && getRichTextNodeText(title) !== fallbackTitle
  return isRenamed ? `${writeUnescaped([title])}\n\n${edited}` : edited
}

/** Whether the document has more blocks that only the first reading gives than blocks that only the second one gives. */
function isMadeFrom(blocks: RichTextNode[], reading: RichTextNode[], other: RichTextNode[]): boolean {
  const [texts, otherTexts] = [reading, other].map(
    (list) => new Set(list.map((block) => writeUnescaped([block]))),
  )
  let more = 0
  for (const block of blocks) {
    const text = writeUnescaped([block])
    if (text) more += Number(texts?.has(text)) - Number(otherTexts?.has(text))
  }
  return more > 0
}

const writeUnescaped = (blocks: RichTextNode[]): string =>
  convertRichTextToMarkdown(blocks.map(withoutEscapes)).trimEnd()

function withoutEscapes(node: RichTextNode): RichTextNode {
  if (node.content) return { ...node, content: node.content.map(withoutEscapes) }
  const isLiteral = node.type !== 'text' || node.marks?.some(({ type }) => type === 'code')
  return isLiteral ? node : { ...node, marks: [...(node.marks ?? []), { type: 'rawMarkdown' }] }
}
