// Writes edited documents that an older version has read. It read files line by line and kept links, HTML and all other
// Markdown that it didn't know as text.
import { difference, intersection } from 'es-toolkit'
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

/**
 * Whether the document has more blocks that only the first reading gives than blocks that only the second one gives. Blocks
 * whose words both readings give decide only if there are no others, since a user can split and join paragraphs.
 */
function isMadeFrom(blocks: RichTextNode[], reading: RichTextNode[], other: RichTextNode[]): boolean {
  const [texts, first, second] = [blocks, reading, other].map((list) =>
    list.map((block) => writeUnescaped([block])).filter(Boolean),
  ) as [string[], string[], string[]]
  const countOf = (own: string[], others: string[]) => {
    const found = intersection(texts, difference(own, others))
    const otherWords = wordsOf(others.join(' '))
    return { blocks: found.length, words: found.filter((text) => !otherWords.includes(wordsOf(text))).length }
  }
  const [one, two] = [countOf(first, second), countOf(second, first)]
  return (one.words - two.words || one.blocks - two.blocks) > 0
}

const wordsOf = (text: string) => text.replace(/\s+/g, ' ')

const writeUnescaped = (blocks: RichTextNode[]): string =>
  convertRichTextToMarkdown(blocks.map(withoutEscapes)).trimEnd()

function withoutEscapes(node: RichTextNode): RichTextNode {
  if (node.content) return { ...node, content: node.content.map(withoutEscapes) }
  const isLiteral = node.type !== 'text' || node.marks?.some(({ type }) => type === 'code')
  return isLiteral ? node : { ...node, marks: [...(node.marks ?? []), { type: 'rawMarkdown' }] }
}
