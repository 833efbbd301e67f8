// Parses the front matter of a SKILL.md. It only looks like YAML: published skills contain unquoted colons and
// the like, which a YAML parser would reject.
import { compact } from 'es-toolkit'

const BLOCK = /^\uFEFF?---[^\S\n]*\n(?:(.*?)\r?\n)??---[^\r\n]*/s
const ENTRY = /^(\s*)([\w-]+)\s*:(.*)$/
const LIST_ITEM = /^\s*-\s+(.+)$/
const BLOCK_TEXT_MARK = /^[>|][\d+-]*$/

export interface FrontmatterValue {
  text: string
  /** The same value read as a list: in brackets, on dash lines or separated by commas. */
  items: string[]
}

/** `rest` begins with the line break after the closing line. */
export function splitFrontmatter(text: string): { lines: string[]; rest: string } | undefined {
  const block = BLOCK.exec(text)
  if (!block) return undefined
  return { lines: block[1]?.split(/\r?\n/) ?? [], rest: text.slice(block[0].length) }
}

export const stripFrontmatter = (text: string): string => (splitFrontmatter(text)?.rest ?? text).trim()

export const formatFrontmatter = (lines: string[]): string => ['---', ...lines, '---'].join('\n')

export function readFrontmatter(text: string): Map<string, FrontmatterValue> {
  const lines = splitFrontmatter(text)?.lines ?? []
  const entries = new Map<string, FrontmatterValue & { indent: number }>()
  for (let index = 0; index < lines.length; index++) {
    const [, blanks = '', key, rawValue = ''] = ENTRY.exec(lines[index] ?? '') ?? []
    if (!key) continue
    const indent = blanks.length
    const following = continuationLines(rawValue.trim(), indent, lines, index + 1)
    index += following.length
    // A nested key, such as the `name` of an author, must not replace the skill's own.
    if (indent > (entries.get(key)?.indent ?? indent)) continue
    entries.set(key, { ...parseValue(rawValue.trim(), following), indent })
  }
  return entries
}

function continuationLines(value: string, indent: number, lines: string[], start: number): string[] {
  const continues = (line: string) => {
    if (BLOCK_TEXT_MARK.test(value)) return !line.trim() || line.search(/\S/) > indent
    return value === '' && LIST_ITEM.test(line)
  }
  let end = start
  while (end < lines.length && continues(lines[end] ?? '')) end++
  return lines.slice(start, end)
}

function parseValue(value: string, following: string[]): FrontmatterValue {
  if (value === '')
    return { text: '', items: toItems(following.map((line) => line.replace(LIST_ITEM, '$1'))) }
  const text = BLOCK_TEXT_MARK.test(value)
    ? compact(following.map((line) => line.trim())).join(value.startsWith('>') ? ' ' : '\n')
    : unquote(value)
  return { text, items: toItems(text.replace(/^\[(.*)\]$/, '$1').split(',')) }
}

const toItems = (texts: string[]) => compact(texts.map(unquote))

const unquote = (text: string) =>
  text
    .trim()
    .replace(/^["']|["']$/g, '')
    .trim()
