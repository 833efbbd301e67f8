// Writes the items of a document as Markdown.
import { sumBy } from 'es-toolkit'
import type { Span } from '../common/pages/model'
import { escapeText, fenceFor, inlineMarkdown, paragraphMarkdown } from './inline-markdown'
import type { Indent, Item, ListEntry } from './items'

const LIST_ENTRY = /^ *(?:-|(\d+)[.)]) /
/** Entries of one list may differ by the width of a digit. */
const MIN_INDENT_EM = 0.8
const FLOATING: readonly Item['type'][] = ['footnote', 'figure', 'table']

export function toMarkdown(items: readonly Item[]): string {
  const blocks = nestLists(items.filter(({ type }) => type !== 'pageNumber')).filter(Boolean)
  return blocks.map((text, at) => (isWithinList(text, blocks[at + 1]) ? text : `${text}\n`)).join('\n')
}

/**
 * Returns the Markdown of each item. Entries of lists are indented below those that they belong to, and so is what stands between
 * them, like a footnote, since it would end the list.
 */
function nestLists(items: readonly Item[]): string[] {
  let above: { indent: Indent; markLength: number }[] = []
  return items.map((item, at) => {
    const text = itemMarkdown(item)
    let next = at
    while (items[next] && FLOATING.includes((items[next] as Item).type)) next++
    const entry = items[next]
    above = entry?.type === 'listItem' ? above.slice(0, depthOf(entry.indent, above)) : []
    const padding = ' '.repeat(sumBy(above, ({ markLength }) => markLength))
    if (entry === item && item.type === 'listItem')
      above.push({ indent: item.indent, markLength: LIST_ENTRY.exec(text)?.[0].length ?? 0 })
    return text.replace(/^(?=.)/gm, padding)
  })
}

/** Returns how many of the entries above are those that an entry belongs to. */
function depthOf(indent: Indent, above: readonly { indent: Indent }[]): number {
  const alike = above.findIndex((other) => Math.abs(other.indent.x - indent.x) < 1)
  if (alike >= 0) return alike
  return above.filter((other) => other.indent.em < indent.em - MIN_INDENT_EM).length
}

/** A list within an entry needs an empty line above it if it doesn't begin with 1, or it would continue the entry's text. */
function isWithinList(text: string, next = ''): boolean {
  const [mark, nextMark] = [LIST_ENTRY.exec(text), LIST_ENTRY.exec(next)]
  const beginsLater = next.search(/\S/) > text.search(/\S/) && Number(nextMark?.[1] ?? 1) !== 1
  return Boolean(mark && nextMark) && !beginsLater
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
