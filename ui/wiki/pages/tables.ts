// Parses pipe tables in the Markdown of a page.
import { normalizeLine, stripMarkdown } from './plain-text'

export interface WikiSectionTable {
  headers: string[]
  rows: string[][]
}

const ROW = /^\|.+\|$/
const SEPARATOR = /^\|?\s*:?-{3,}/
const LONE_HYPHENS = /^-+$/

export const hasMarkdownTable = (text: string): boolean => {
  const lines = text.split('\n')
  return lines.some((_, index) => startsTable(lines, index))
}

/** Returns the tables with at least one row below their head. */
export function extractMarkdownTables(text: string): WikiSectionTable[] {
  const { tables } = splitTables(text)
  return tables.flatMap(([head = '', , ...rows]) =>
    rows.length ? { headers: splitMarkdownRow(head), rows: rows.map(splitMarkdownRow) } : [],
  )
}

/** Returns the text around the tables. */
export const stripMarkdownTables = (text: string): string => splitTables(text).rest.join('\n').trim()

/** Splits a row at every pipe, even one after a backslash. */
export const splitMarkdownRow = (line: string): string[] =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => stripMarkdown(cell).replace(LONE_HYPHENS, ''))

function splitTables(text: string) {
  const lines = text.split('\n')
  const tables: string[][] = []
  const rest: string[] = []
  for (let index = 0; index < lines.length; index++) {
    if (!startsTable(lines, index)) {
      rest.push(lines[index] as string)
      continue
    }
    let end = index + 2
    while (end < lines.length && isRow(lines[end])) end++
    tables.push(lines.slice(index, end))
    index = end - 1
  }
  return { tables, rest }
}

const startsTable = (lines: string[], index: number) => isRow(lines[index]) && isSeparator(lines[index + 1])
const isRow = (line = '') => ROW.test(normalizeLine(line).trim())
const isSeparator = (line = '') => SEPARATOR.test(normalizeLine(line).trim())
