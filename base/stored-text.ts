import { isRecord } from './values'

const TEXT_FIELDS = ['content', 'text', 'markdown', 'body', 'mainText', 'fullText']

/**
 * Returns the text that is stored beside a document. The value can be a plain text, a transcript, a document of the
 * rich-text editor, or a record that contains one of them. Each entry of a list becomes a line.
 */
export function storedText(value: unknown): string {
  if (Array.isArray(value)) return joinLines(value)
  if (!isRecord(value)) return value ? String(value).trim() : ''
  if (isTextblock(value)) return textOfTextblock(value)
  for (const field of TEXT_FIELDS) {
    const text = storedText(value[field])
    if (text) return text
  }
  // A node of the editor without text has nothing to read, but it may hold the data of a picture.
  return typeof value.type === 'string' ? '' : joinLines(Object.values(value))
}

/** Returns true for a paragraph or a similar node of the editor. Its text is split wherever the style changes. */
export const isTextblock = (node: Record<string, unknown>): node is { content: unknown[] } =>
  typeof node.type === 'string' && Array.isArray(node.content) && node.content.some(isTextNode)

export const textOfTextblock = ({ content }: { content: unknown[] }): string =>
  content
    .map((node, index) => {
      const address = addressOf(node)
      // The address of a link is added after its text, because an AI model should know where it leads.
      const isEnd = address && address !== addressOf(content[index + 1])
      const text = inlineText(node)
      return isEnd && !text.includes(address) ? `${text} (${address})` : text
    })
    .join('')
    .trim()

/** Returns the address when the node belongs to a web link. A link can consist of several nodes. */
function addressOf(node: unknown): string | undefined {
  const marks = isRecord(node) && Array.isArray(node.marks) ? node.marks.filter(isRecord) : []
  const { attrs } = marks.find(({ type }) => type === 'link') ?? {}
  const address = isRecord(attrs) ? attrs.href : undefined
  return typeof address === 'string' && /^https?:/.test(address) ? address : undefined
}

const isTextNode = (node: unknown): node is { text: string } =>
  isRecord(node) && node.type === 'text' && typeof node.text === 'string'

function inlineText(node: unknown): string {
  if (isTextNode(node)) return node.text
  return isRecord(node) && node.type === 'hardBreak' ? '\n' : storedText(node)
}

const joinLines = (values: unknown[]): string => values.map(storedText).filter(Boolean).join('\n')
