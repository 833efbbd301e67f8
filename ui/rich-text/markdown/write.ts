// Writes documents of the editor as Markdown for other programs and for people. Pictures are expected beside the text.
import { isEqual, sortBy } from 'es-toolkit'
import type { Nodes, PhrasingContent, RootContent } from 'mdast'
import { findFormulas, joinFormulaLines } from '../../common/formulas'
import type { RichTextNode } from '../document'
import type { MarkType, NodeType } from '../kinds'
import type { MarkdownWriter } from './conversion'
import { markConversions } from './marks'
import { nodeConversions } from './nodes'
import { stringifyMarkdown } from './syntax'

export function convertRichTextToMarkdown(document: RichTextNode | RichTextNode[] | undefined): string {
  const nodes = Array.isArray(document) ? document : document ? [document] : []
  return stringifyMarkdown({ type: 'root', children: writer.blocks<RootContent>(nodes) })
}

type Mark = NonNullable<RichTextNode['marks']>[number]

const writer: MarkdownWriter = {
  blocks: <Block extends Nodes>(content: RichTextNode[] = []) =>
    content.flatMap((node) => (node.type === 'text' ? writeMarked([node]) : writeNode(node))) as Block[],
  inline: (content = []) => writeMarked(joinFormulas(content)),
  oneLine: (content = []) =>
    writeMarked(joinFormulas(content)).map((node) => {
      if (node.type === 'formula') return { ...node, value: joinFormulaLines(node.value) }
      return node.type === 'break' ? { type: 'text', value: ' ' } : node
    }),
}

function writeNode(node: RichTextNode): Nodes[] {
  const conversion = Object.hasOwn(nodeConversions, node.type) && nodeConversions[node.type as NodeType]
  return conversion ? conversion.toMarkdown(node, writer) : writer.blocks(node.content)
}

/** Replaces line breaks inside formulas by text. The editor makes nodes of them when text beside them is typed. */
function joinFormulas(content: RichTextNode[]): RichTextNode[] {
  const text = content.map(plainTextOf).join('')
  const formulas = findFormulas(text).map(({ index, source }) => ({
    start: index,
    end: index + source.length,
  }))
  const joined: RichTextNode[] = []
  let position = 0
  for (const node of content) {
    const { length } = plainTextOf(node)
    const formula = formulas.find(({ start, end }) => start <= position && position < end)
    const last = joined.at(-1)
    const isInside = formula && formula.start < position && last?.text !== undefined
    const part = node.type === 'hardBreak' ? '\n' : node.text
    if (isInside && part !== undefined && isEqual(last.marks ?? [], node.marks ?? []))
      joined.splice(-1, 1, { ...last, text: last.text + part })
    else joined.push(node)
    position += length
  }
  return joined
}

/** Returns one character for each node that can't be part of a formula. */
const plainTextOf = ({ type, text, marks }: RichTextNode) => {
  if (type === 'hardBreak') return '\n'
  return text === undefined || marks?.some((mark) => conversionOf(mark)?.isLiteral) ? '\ufffc' : text
}

/** Text nodes with the same mark share it. The mark that covers the most nodes is the outermost. */
function writeMarked(content: RichTextNode[]): PhrasingContent[] {
  const written: PhrasingContent[] = []
  for (let index = 0; index < content.length; ) {
    const node = content[index] as RichTextNode
    const runs = outerMarks(node).map((mark) => ({ mark, end: endOfRun(content, index, mark) }))
    const longest = runs.reduceRight<(typeof runs)[number] | undefined>(
      (found, run) => (found && found.end >= run.end ? found : run),
      undefined,
    )
    if (longest) {
      const { mark, end } = longest
      const inner = content.slice(index, end).map((one) => ({
        ...one,
        marks: one.marks?.filter((other) => !isEqual(other, mark)),
      }))
      written.push(...writeMark(mark, inner))
      index = end
    } else {
      written.push(...writeLeaf(node))
      index++
    }
  }
  return written
}

const conversionOf = ({ type }: Mark) =>
  Object.hasOwn(markConversions, type) ? markConversions[type as MarkType] : undefined

const MARK_ORDER = Object.keys(markConversions)

/**
 * Returns the marks that can be on the outside, always in the same order: the editor sorts them differently from the file,
 * and a text that nobody has changed must be written in the same way. Literal marks, whose text is not parsed, must be the
 * innermost.
 */
function outerMarks({ marks = [] }: RichTextNode): Mark[] {
  const outer = marks.filter((mark) => !conversionOf(mark)?.isLiteral)
  return sortBy(outer.length ? outer : marks, [({ type }) => MARK_ORDER.indexOf(type)])
}

function endOfRun(content: RichTextNode[], start: number, mark: Mark): number {
  let end = start + 1
  while (content[end]?.marks?.some((other) => isEqual(other, mark))) end++
  return end
}

function writeMark(mark: Mark, content: RichTextNode[]): PhrasingContent[] {
  const conversion = conversionOf(mark)
  const children = conversion?.isLiteral ? content.map(toLiteral) : writeMarked(content)
  return conversion ? conversion.toMarkdown(children, mark.attrs ?? {}) : children
}

const toLiteral = ({ type, text = '' }: RichTextNode): PhrasingContent =>
  type === 'hardBreak' ? { type: 'break' } : { type: 'text', value: text }

const writeLeaf = (node: RichTextNode): PhrasingContent[] => writeNode(node) as PhrasingContent[]
