// Writes the items of a document as Markdown.
import type { Span } from '../common/pages/model'
import { escapeText, fenceFor, inlineMarkdown, paragraphMarkdown } from './inline-markdown'
import type { Item, ListEntry } from './items'

const LIST_ENTRY = /^(?:-|\d+[.)]) /

export function toMarkdown(items: readonly Item[]): string {
  const blocks = items.map(itemMarkdown).filter(Boolean)
  const isWithinList = (at: number) =>
    [blocks[at], blocks[at + 1]].every((text = '') => LIST_ENTRY.test(text))
  return blocks.map((text, at) => (isWithinList(at) ? text : `${text}\n`)).join('\n')
}

/** The whole heading looks emphasised, so no part of it is. */
export const headingMarkdown = (spans: readonly Span[]) =>
  inlineMarkdown(spans.map((span) => ({ ...span, style: 'plain' }))).replace(/(?<=\s)#+$/, '\\$&')

/** Returns an entry as a paragraph, with its number or letter as text. */
export const entryMarkdown = (entry: ListEntry) =>
  paragraphMarkdown(
    hasLabel(entry) ? [{ text: `${entry.marker} `, style: 'plain' }, ...entry.spans] : entry.spans,
  )

const hasLabel = ({ marker }: ListEntry) => /[\p{L}\p{N}]/u.test(marker)

export function itemMarkdown(item: Item): string {
  switch (item.type) {
    case 'pageNumber':
      return ''
    case 'heading':
      return `${'#'.repeat(item.level)} ${headingMarkdown(item.spans)}`
    case 'paragraph':
      return paragraphMarkdown(item.spans)
    case 'footnote':
      return `> ${paragraphMarkdown(item.spans)}`
    case 'listItem':
      return listEntryMarkdown(item)
    case 'references':
      return item.entries.map(entryMarkdown).join('\n\n')
    case 'code': {
      const fence = fenceFor(item.code, 3)
      return `${fence}\n${item.code}\n${fence}`
    }
    default: {
      const parts = [
        item.type === 'table' && item.cells ? tableMarkdown(item.cells) : `![](${item.picture})`,
        paragraphMarkdown(item.caption ?? []),
      ]
      return (item.type === 'table' ? parts.reverse() : parts).filter(Boolean).join('\n\n')
    }
  }
}

/** Markdown has no lists with numbers like "(a)", and a bullet in front of one would be a second mark. */
function listEntryMarkdown(entry: ListEntry): string {
  const { marker, spans } = entry
  if (/^\d+[.)]$/.test(marker)) return `${marker} ${paragraphMarkdown(spans)}`
  return hasLabel(entry) ? entryMarkdown(entry) : `- ${paragraphMarkdown(spans)}`
}

function tableMarkdown([head = [], ...body]: string[][]): string {
  const row = (cells: string[]) =>
    `| ${cells.map((cell) => escapeText(cell).replaceAll('|', '\\|')).join(' | ')} |`
  return [head, head.map(() => '---'), ...body].map(row).join('\n')
}
