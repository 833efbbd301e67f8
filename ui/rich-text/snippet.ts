// Reads Markdown as blocks of the editor, line by line: headings, code, formulas, quotes, tables and flat lists. Every other
// line is a paragraph.
import { buildText, type RichTextNode } from './document'
import { parseInlineMarkdown } from './inline'
import { parseMarkdownTable } from './table'

interface ConvertOptions {
  /** Moves headings one level down, since only the title has the first level. */
  reserveTitleHeading?: boolean
}

export function convertMarkdownToRichTextJson(
  markdown: string,
  { reserveTitleHeading = true }: ConvertOptions = {},
): RichTextNode & { content: RichTextNode[] } {
  const blocks = new Blocks()
  const lines = markdown.split('\n')
  for (let index = 0; index < lines.length; index++) {
    const text = (lines[index] ?? '').trim()
    if (!text) blocks.endGroup()
    else if (text.startsWith(FENCE)) index = readCode(lines, index, blocks)
    else if (text.startsWith(FORMULA_SIGNS)) index = readFormula(lines, index, blocks)
    else if (text.startsWith('#')) blocks.add(buildHeading(text, reserveTitleHeading))
    else if (text.startsWith('>')) blocks.addToGroup('blockquote', buildQuoted(text.slice(1).trim()))
    else index = readLine(lines, index, blocks)
  }
  blocks.endGroup()
  return { type: 'doc', content: blocks.list }
}

/** Collects blocks. Successive lines of a list or quote are added to the same block, which any other block ends. */
class Blocks {
  readonly list: RichTextNode[] = []
  #group: (RichTextNode & { content: RichTextNode[] }) | undefined

  add(block: RichTextNode) {
    this.endGroup()
    this.list.push(block)
  }

  addToGroup(type: string, nodes: RichTextNode[], attrs?: RichTextNode['attrs']) {
    if (this.#group?.type !== type) {
      this.#group = { type, ...(attrs && { attrs }), content: [] }
      this.list.push(this.#group)
    }
    this.#group.content.push(...nodes)
  }

  endGroup() {
    // The editor refuses an empty quote.
    if (this.#group && !this.#group.content.length) this.list.pop()
    this.#group = undefined
  }
}

const FENCE = '```'

/** Reads a code block and returns the index of its last line. */
function readCode(lines: string[], start: number, blocks: Blocks): number {
  let end = start + 1
  while (end < lines.length && !lines[end]?.trim().startsWith(FENCE)) end++
  const language = lines[start]?.trim().slice(FENCE.length).trim()
  blocks.add(buildCodeBlock(lines.slice(start + 1, end).join('\n'), language))
  return end
}

export const buildCodeBlock = (code: string, language?: string): RichTextNode => ({
  type: 'codeBlock',
  attrs: { language: language || null },
  content: buildText(code),
})

const FORMULA_SIGNS = '$$'

/** Reads a formula, which can have several lines, as one paragraph. Dollar signs that are not closed are plain text. */
function readFormula(lines: string[], start: number, blocks: Blocks): number {
  const isClosed = (end: number) => {
    const text = lines[end]?.trim() ?? ''
    return text.endsWith(FORMULA_SIGNS) && (end > start || text.length > 2 * FORMULA_SIGNS.length)
  }
  let end = start
  while (lines[end]?.trim() && !isClosed(end)) end++
  const isFormula = isClosed(end)
  const text = lines.slice(start, isFormula ? end + 1 : start + 1).map((line) => line.trim())
  blocks.add(buildParagraph(text.join(' ')))
  return isFormula ? end : start
}

const DEEPEST_LEVEL = 6

function buildHeading(line: string, reserveTitleHeading: boolean): RichTextNode {
  const [, marks = '', text = ''] = /^(#{1,6})\s*(.*)$/.exec(line) ?? []
  const level = Math.min(marks.length + (reserveTitleHeading ? 1 : 0), DEEPEST_LEVEL)
  return { type: 'heading', attrs: { level }, content: parseInlineMarkdown(text) }
}

const buildQuoted = (text: string) => (text ? [buildParagraph(text)] : [])

const BULLET = /^[-*+] (.*)$/
const NUMBER = /^(\d+)\.\s(.*)$/

/** Reads a table, a list item or a paragraph. Returns the index of its last line. */
function readLine(lines: string[], index: number, blocks: Blocks): number {
  const table = parseMarkdownTable(lines, index)
  if (table) {
    blocks.add(table.node)
    return table.nextIndex
  }
  const text = (lines[index] ?? '').trim()
  const [, bullet] = BULLET.exec(text) ?? []
  const [, number, numbered] = NUMBER.exec(text) ?? []
  if (bullet !== undefined) blocks.addToGroup('bulletList', [buildItem(bullet)])
  else if (numbered !== undefined) blocks.addToGroup('orderedList', [buildItem(numbered)], startOf(number))
  else blocks.add(buildParagraph(text))
  return index
}

/** Empty lines split a list into several ones, which therefore keep their first number. */
const startOf = (number = '1') => (Number(number) === 1 ? undefined : { start: Number(number) })

const buildItem = (text: string): RichTextNode => ({ type: 'listItem', content: [buildParagraph(text)] })

const buildParagraph = (text: string): RichTextNode => ({
  type: 'paragraph',
  content: parseInlineMarkdown(text),
})
