// Writes items as Markdown, and escapes characters of the text that Markdown would interpret.
import type { Span } from '../common/pages/model'
import { textOfSpans } from '../common/pages/text/spans'
import type { Item, ListEntry } from './items'

/**
 * Brackets are escaped only if they would make a link, since many renderers read "\[" as the start of a formula. An underscore
 * within a word is harmless, and escaping it would break addresses.
 */
const INLINE_SYNTAX = /[\\`*<$~]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|\](?=[(:])|(?<=\[)\^|&(?=#?\w+;)/gu
const LIST_ENTRY = /^(?:-|\d+[.)]) /
const BLOCK_SYNTAX = /^[#>+=-]|(?<=^\d{1,9})[.)](?=\s|$)/

export function toMarkdown(items: readonly Item[]): string {
  const blocks = items.map(itemMarkdown).filter(Boolean)
  const isWithinList = (at: number) =>
    [blocks[at], blocks[at + 1]].every((text = '') => LIST_ENTRY.test(text))
  return blocks.map((text, at) => (isWithinList(at) ? text : `${text}\n`)).join('\n')
}

/** Keeps inline code, and bold words at the start of a paragraph. */
export function inlineMarkdown(spans: readonly Span[]): string {
  const [lead, next] = spans
  if (lead?.style === 'bold' && next?.text.startsWith(' '))
    return `**${escapeText(lead.text)}**${joinSpans(spans.slice(1))}`
  return joinSpans(spans).trim().replace(BLOCK_SYNTAX, '\\$&')
}

export const headingMarkdown = (spans: readonly Span[]) =>
  escapeText(textOfSpans(spans)).replace(/(?<=\s)#+$/, '\\$&')

/** Returns an entry as a paragraph, with its number or letter as text. */
export const entryMarkdown = (entry: ListEntry) =>
  inlineMarkdown(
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
      return inlineMarkdown(item.spans)
    case 'footnote':
      return `> ${inlineMarkdown(item.spans)}`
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
        item.cells ? tableMarkdown(item.cells) : `![](${item.picture})`,
        inlineMarkdown(item.caption ?? []),
      ]
      return (item.type === 'table' ? parts.reverse() : parts).filter(Boolean).join('\n\n')
    }
  }
}

/** Markdown has no lists with numbers like "(a)", and a bullet in front of one would be a second mark. */
function listEntryMarkdown(entry: ListEntry): string {
  const { marker, spans } = entry
  if (/^\d+[.)]$/.test(marker)) return `${marker} ${inlineMarkdown(spans)}`
  return hasLabel(entry) ? entryMarkdown(entry) : `- ${inlineMarkdown(spans)}`
}

function tableMarkdown([head = [], ...body]: string[][]): string {
  const row = (cells: string[]) =>
    `| ${cells.map((cell) => escapeText(cell).replaceAll('|', '\\|')).join(' | ')} |`
  return [head, head.map(() => '---'), ...body].map(row).join('\n')
}

function joinSpans(spans: readonly Span[]): string {
  let [markdown, text] = ['', '']
  for (const span of spans) {
    if (span.style !== 'code' || /^https?:/.test(span.text) || !span.text.trim()) {
      text += span.text
      continue
    }
    const fence = fenceFor(span.text, 1)
    const padding = fence.length > 1 ? ' ' : ''
    markdown += escapeText(text) + fence + padding + span.text + padding + fence
    text = ''
  }
  return markdown + escapeText(text)
}

const escapeText = (text: string) => text.replace(INLINE_SYNTAX, '\\$&')

const fenceFor = (code: string, minLength: number) =>
  '`'.repeat(Math.max(minLength, ...(code.match(/`+/g) ?? []).map(({ length }) => length + 1)))
