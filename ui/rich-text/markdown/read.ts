// Reads a Markdown file as blocks of the editor. Markdown for which the editor has no node or mark is kept as source text.
import { isEqual } from 'es-toolkit'
import type { Definition, Html, Nodes, Root } from 'mdast'
import { buildText, type RichTextNode } from '../document'
import { FRONT_MATTER } from '../front-matter'
import type { Attributes, HtmlElement, MarkdownNode, MarkdownReader, Readers } from './conversion'
import { markConversions } from './marks'
import { nodeConversions } from './nodes'
import { parseMarkdown } from './syntax'

/** A part of a file and its block. Definitions of links and comments have no block. */
export interface SourceBlock {
  start: number
  end: number
  block: RichTextNode | undefined
}

export const readMarkdown = (text: string): RichTextNode[] =>
  readSourceBlocks(text).flatMap(({ block }) => block ?? [])

export function readSourceBlocks(text: string): SourceBlock[] {
  const [properties = ''] = FRONT_MATTER.exec(text) ?? []
  // The properties are replaced by empty lines, so that the positions of all other blocks stay the same.
  const tree = parseMarkdown(properties.replace(/[^\n]/g, ' ') + text.slice(properties.length))
  const reader = new Reader(text, tree)
  const end = properties.trimEnd().length
  const front = { start: 0, end, block: buildLiteral(text.slice(0, end)) }
  return [...(properties ? [front] : []), ...reader.sourceBlocks(tree.children)]
}

const buildLiteral = (source: string): RichTextNode => ({ type: 'paragraph', content: literalText(source) })

/** Returns the source text, with a hard break between the lines. */
const literalText = (source: string): RichTextNode[] =>
  source
    .split('\n')
    .flatMap((line, index) => [...(index ? [{ type: 'hardBreak' }] : []), ...buildText(line)])
    .map((one) => addMark(one, { type: 'rawMarkdown' }))

interface Mark {
  type: string
  attrs?: Attributes
}

function readNode(node: MarkdownNode, read: MarkdownReader, inLine: boolean): RichTextNode | undefined {
  for (const { isInline = false, fromMarkdown } of Object.values(nodeConversions)) {
    const result = isInline === inLine && readerFor(fromMarkdown, node)?.(node, read)
    if (result) return result
  }
  return undefined
}

function readMark(node: MarkdownNode, read: MarkdownReader): Mark | undefined {
  for (const [type, { fromMarkdown }] of Object.entries(markConversions)) {
    const attrs = readerFor(fromMarkdown, node)?.(node, read)
    if (attrs) return { type, ...(Object.keys(attrs).length > 0 && { attrs }) }
  }
  return undefined
}

const readerFor = <Result>(readers: Readers<Result>, { type }: MarkdownNode) =>
  readers[type] as ((node: MarkdownNode, read: MarkdownReader) => Result | undefined) | undefined

class Reader implements MarkdownReader {
  readonly #text: string
  readonly #definitions: Map<string, Definition>

  constructor(text: string, tree: Root) {
    this.#text = text
    this.#definitions = new Map(definitionsIn(tree).map((one) => [one.identifier, one]))
  }

  blocks(nodes: readonly MarkdownNode[]): RichTextNode[] {
    return this.sourceBlocks(nodes).flatMap(({ block }) => block ?? [])
  }

  sourceBlocks(nodes: readonly MarkdownNode[]): SourceBlock[] {
    return joinElements(nodes).flatMap((node) => this.#blocks(node))
  }

  inline(nodes: readonly MarkdownNode[]): RichTextNode[] {
    const parts = nodes.flatMap((node) => this.#splitEscapedLinks(node)).flatMap(splitHighlights)
    return joinTexts(joinElements(parts).flatMap((node) => this.#inline(node)))
  }

  addressOf({ identifier }: { identifier: string }) {
    return this.#definitions.get(identifier)
  }

  #blocks(node: MarkdownNode): SourceBlock[] {
    const [first, last] = node.type === 'element' ? [node.opening, node.closing] : [node, node]
    const start = first.position?.start.offset ?? 0
    const end = last.position?.end.offset ?? 0
    if (isHidden(node)) return [{ start, end, block: undefined }]
    const block = readNode(node, this, false)
    if (block) return [{ start, end, block }]
    if (node.type !== 'element') return [{ start, end, block: buildLiteral(this.#text.slice(start, end)) }]
    return [...this.#blocks(node.opening), ...this.sourceBlocks(node.children), ...this.#blocks(node.closing)]
  }

  /** Keeps the escapes of links that their writer wanted as text, since links that stand as text are written as links. */
  #splitEscapedLinks(node: MarkdownNode): MarkdownNode[] {
    if (node.type !== 'text' || !/\\[[\]]/.test(this.#sourceOf(node))) return [node]
    return node.value.split(LINK_SOURCE).flatMap((value, index): MarkdownNode[] => {
      if (!value) return []
      return [index % 2 ? { type: 'html', value: `\\${value}` } : { type: 'text', value }]
    })
  }

  #inline(node: MarkdownNode): RichTextNode[] {
    const inline = readNode(node, this, true)
    if (inline) return [inline]
    const mark = readMark(node, this)
    if (mark) {
      const content =
        'children' in node
          ? this.inline(node.children)
          : buildText('value' in node ? node.value.replace(/\n\s*/g, ' ') : '')
      return content.map((one) => addMark(one, mark))
    }
    if (node.type !== 'element') return this.#literal(node)
    return [...this.#literal(node.opening), ...this.inline(node.children), ...this.#literal(node.closing)]
  }

  #literal(node: Exclude<MarkdownNode, HtmlElement>): RichTextNode[] {
    return literalText(this.#sourceOf(node))
  }

  #sourceOf({ position }: Exclude<MarkdownNode, HtmlElement>): string {
    return this.#text.slice(position?.start.offset, position?.end.offset)
  }
}

/** Matches a link without its exclamation mark, and the beginning of a definition. */
const LINK_SOURCE = /(\[[^\]\n]*\](?:\([^()\s]+\)|(?=:)))/

const addMark = (node: RichTextNode, mark: Mark): RichTextNode =>
  node.marks?.some(({ type }) => type === mark.type)
    ? node
    : { ...node, marks: [...(node.marks ?? []), mark] }

/** Joins texts with the same marks, as the editor has them, and removes spaces at the ends of lines. */
function joinTexts(nodes: RichTextNode[]): RichTextNode[] {
  const joined: RichTextNode[] = []
  for (const [index, node] of nodes.entries()) {
    const last = joined.at(-1)
    let { text } = node
    if (last?.type === 'hardBreak') text = text?.trimStart()
    if (nodes[index + 1]?.type === 'hardBreak') text = text?.trimEnd()
    if (text === '') continue
    if (last?.text && text && isEqual(last.marks, node.marks))
      joined.splice(-1, 1, { ...last, text: last.text + text })
    else joined.push(text ? { ...node, text } : node)
  }
  return joined
}

/** Comments and definitions, which are not visible in the text. They are kept when the file is written. */
const isHidden = (node: MarkdownNode) =>
  node.type === 'definition' || (node.type === 'html' && /^<!--(?:(?!-->)[\s\S])*-->$/.test(node.value))

const definitionsIn = (node: Nodes): Definition[] =>
  node.type === 'definition' ? [node] : 'children' in node ? node.children.flatMap(definitionsIn) : []

/** Joins the tags of an HTML element with the nodes between them, since the parser returns them separately. */
function joinElements(nodes: readonly MarkdownNode[]): MarkdownNode[] {
  const joined: MarkdownNode[] = []
  for (let index = 0; index < nodes.length; index++) {
    const node = nodes[index] as MarkdownNode
    const end = node.type === 'html' ? findClosingTag(nodes, index, node) : -1
    const closing = nodes[end]
    if (end > index && node.type === 'html' && closing?.type === 'html') {
      joined.push({ type: 'element', opening: node, children: nodes.slice(index + 1, end), closing })
      index = end
    } else joined.push(node)
  }
  return joined
}

function findClosingTag(nodes: readonly MarkdownNode[], start: number, { value }: Html): number {
  const [tag] = /^<\w+/.exec(value) ?? []
  if (!tag) return -1
  let depth = 0
  return nodes.findIndex((node, index) => {
    if (index < start || node.type !== 'html') return false
    if (node.value.startsWith(tag)) depth++
    if (node.value.endsWith(`${tag.replace('<', '</')}>`)) depth--
    return depth === 0
  })
}

/** Reads text between two pairs of equals signs as highlighted, as many programs for notes do. */
function splitHighlights(node: MarkdownNode): MarkdownNode[] {
  if (node.type !== 'text') return [node]
  const parts = node.value.split(/==(?=\S)([^=]+)(?<=\S)==/)
  return parts.flatMap((value, index): MarkdownNode[] => {
    const text = value ? [{ type: 'text', value } as const] : []
    return index % 2 ? [{ ...HIGHLIGHT, children: text }] : text
  })
}

const HIGHLIGHT = {
  type: 'element',
  opening: { type: 'html', value: '<mark>' },
  closing: { type: 'html', value: '</mark>' },
} as const
