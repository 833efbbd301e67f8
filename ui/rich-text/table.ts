/*
 * Turns the lines of a Markdown table into rich-text nodes. `parseMarkdownTable` accepts a header
 * only with a separator line under it, then reads body lines until one no longer fits. Each line
 * is split into cells, and these become a row of cells, each holding one paragraph of parsed
 * inline text.
 */
import type { RichTextNode } from './document'
import { parseInlineMarkdown } from './inline'

type CellType = 'tableCell' | 'tableHeader'

/** Matches cells of at least three dashes, each with an optional colon on either side. */
const TABLE_SEPARATOR_REGEX = /^:?-{3,}:?(?:\s*\|\s*:?-{3,}:?)*$/

export const isMarkdownTableSeparator = (line: string) =>
  TABLE_SEPARATOR_REGEX.test(withoutOuterBars(line).trim())

/**
 * A bar after a backslash does not split: `| a \| b | c |` gives `a | b` and `c`.
 */
export const splitMarkdownTableRow = (line: string): string[] =>
  withoutOuterBars(line)
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'))

const withoutOuterBars = (line: string) => line.trim().replace(/^\|/, '').replace(/\|$/, '')

/** Returns the table whose header is the line at `index`, and the index of its last line. */
export function parseMarkdownTable(lines: string[], index: number) {
  const header = lines[index]
  if (!header?.includes('|') || !isMarkdownTableSeparator(lines[index + 1] ?? '')) return undefined
  const headerCells = splitMarkdownTableRow(header)
  const rows = [createTableRowNode(headerCells, 'tableHeader')]
  // Points at the last line consumed, at first the separator. With the header at 4 and two body
  // rows, it ends at 7.
  let nextIndex = index + 1
  for (let line = lines[nextIndex + 1]; line && isTableRow(line); line = lines[nextIndex + 1]) {
    const cells = splitMarkdownTableRow(line)
    // The header sets the width: missing cells become empty and surplus ones are dropped.
    rows.push(createTableRowNode(headerCells.map((_, column) => cells[column] ?? '')))
    nextIndex++
  }
  return { node: { type: 'table', content: rows } satisfies RichTextNode, nextIndex }
}

const isTableRow = (line: string) => line.includes('|') && !isMarkdownTableSeparator(line)

export const createTableRowNode = (cells: string[], cellType: CellType = 'tableCell'): RichTextNode => ({
  type: 'tableRow',
  content: cells.map((text) => createTableCellNode(text, cellType)),
})

export const createTableCellNode = (text: string, cellType: CellType = 'tableCell'): RichTextNode => ({
  type: cellType,
  content: [{ type: 'paragraph', content: parseInlineMarkdown(text) }],
})
