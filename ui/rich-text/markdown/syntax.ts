// The syntax of Markdown files: CommonMark with tables, tasks, strike-through and formulas.
import { isEqual } from 'es-toolkit'
import type { Literal, Nodes, Root, Table, TableCell } from 'mdast'
import { fromMarkdown, type Extension as TreeExtension } from 'mdast-util-from-markdown'
import { defaultHandlers, type Handle, type Options, type State, toMarkdown } from 'mdast-util-to-markdown'
import type { Extension } from 'micromark-util-types'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import { formulaInLine } from '../../common/formula-syntax'

/** A formula in its source form, with the dollar signs. */
interface Formula extends Literal {
  type: 'formula'
}

declare module 'mdast' {
  interface PhrasingContentMap {
    formula: Formula
  }
  interface RootContentMap {
    formula: Formula
  }
}

interface SyntaxExtensions {
  micromarkExtensions: Extension[]
  fromMarkdownExtensions: TreeExtension[]
  toMarkdownExtensions: Options[]
}

function extensionsOf(plugin: (this: never, options?: never) => unknown, options?: object): SyntaxExtensions {
  const extensions = {} as SyntaxExtensions
  plugin.call({ data: () => extensions } as never, options as never)
  return extensions
}

const gfm = extensionsOf(remarkGfm, { singleTilde: false })
const math = extensionsOf(remarkMath)

const formulaNodes: TreeExtension = {
  enter: {
    formula(token) {
      this.enter({ type: 'formula', value: this.sliceSerialize(token) }, token)
    },
  },
  exit: {
    formula(token) {
      this.exit(token)
    },
  },
}

const parserOptions = {
  extensions: [
    ...gfm.micromarkExtensions,
    ...math.micromarkExtensions.map(({ flow }) => ({ flow })),
    formulaInLine,
  ],
  mdastExtensions: [...gfm.fromMarkdownExtensions, ...math.fromMarkdownExtensions, formulaNodes],
}

/** `package.json` holds micromark at 4.0.2: the next version copies the whole file at the end of each list. */
export const parseMarkdown = (text: string): Root => fromMarkdown(text, parserOptions)

/** Writes a tree as Markdown, without a line ending after the last line. */
export function stringifyMarkdown(tree: Root): string {
  const text = toMarkdown(tree, writerOptions)
  const last = tree.children.at(-1)
  const isEmpty = last?.type === 'paragraph' && !last.children.length
  return isEmpty ? text : text.replace(/\n$/, '')
}

const { paragraph, heading } = defaultHandlers

/** Escapes text only if it would be read as something else otherwise, so that most text stays as the user wrote it. */
const escapedIfNeeded =
  (handle: Handle): Handle =>
  (node, parent, state, info) => {
    if (!SIGNS.test(plainTextIn(node))) return handle(node, parent, state, info)
    const unsafe = state.unsafe
    state.unsafe = unsafe.filter(isAboutStructure)
    const plain = handle(node, parent, state, info)
    state.unsafe = unsafe
    return isReadAs(plain, node) ? plain : handle(node, parent, state, info)
  }

/** Matches the characters with a meaning in Markdown. A text without any of them needs no check. */
const SIGNS = /[\\`*_~[\]<>&#|!]|^\s*(?:[-+=]|\d+[.)])/m

const plainTextIn = (node: Nodes): string => {
  if (node.type === 'text') return node.value
  return 'children' in node ? (node.children as Nodes[]).map(plainTextIn).join('') : ''
}

/** Whether the rule is for characters that would end the surrounding construct, such as a table cell or a link's address. */
const isAboutStructure = ({ atBreak, inConstruct }: State['unsafe'][number]) =>
  !atBreak && inConstruct !== undefined && ![inConstruct].flat().includes('phrasing')

function isReadAs(text: string, node: Nodes): boolean {
  const [block, ...others] = parseMarkdown(text).children
  return block ? !others.length && isEqual(essence(block), essence(node)) : !text
}

/** Reduces a node to what a reader sees: adjacent texts are joined, and a bare address equals a link with that address. */
function essence(node: Nodes): unknown {
  if (node.type === 'image') return [node.type, node.url, node.alt || '', node.title || '']
  if (!('children' in node)) return [node.type, 'value' in node ? node.value : '']
  const children: unknown[] = []
  let text = ''
  const endText = () => {
    if (text) children.push(text)
    text = ''
  }
  for (const child of node.children as Nodes[]) {
    const plain = plainTextOf(child)
    if (plain !== undefined) {
      text += plain
      continue
    }
    endText()
    children.push(essence(child))
  }
  endText()
  const type = node.type === 'tableCell' ? 'paragraph' : node.type
  return [type, 'url' in node ? node.url : '', children]
}

function plainTextOf(node: Nodes): string | undefined {
  if (node.type === 'text') return node.value
  if (node.type !== 'link') return undefined
  const [only, ...others] = node.children
  const isBare = only?.type === 'text' && !others.length && node.url.endsWith(only.value)
  return isBare ? only.value : undefined
}

const writeText = escapedIfNeeded(paragraph)

const writeParagraph: Handle = (node, parent, state, info) => {
  const isTask =
    parent?.type === 'listItem' && typeof parent.checked === 'boolean' && parent.children[0] === node
  return (isTask ? `[${parent.checked ? 'x' : ' '}] ` : '') + writeText(node, parent, state, info)
}

const DELIMITERS = { left: ':---', center: ':---:', right: '---:', none: '---' }

/** Writes tables without padding, since aligned columns would change every line with each edit. */
const writeTable: Handle = ({ children, align }: Table, _parent, state, info) => {
  const exit = state.enter('tableCell')
  const writeRow = (cells: string[]) => `| ${cells.join(' | ')} |`
  const [head = [], ...body] = children.map((row) =>
    row.children.map((cell) => writeCell(cell, undefined, state, info)),
  )
  exit()
  const delimiters = head.map((_, column) => DELIMITERS[align?.[column] ?? 'none'])
  return [head, delimiters, ...body].map(writeRow).join('\n')
}

const writeCell = escapedIfNeeded((cell: TableCell, _parent, state, info) => {
  const exit = state.enter('phrasing')
  const text = state.containerPhrasing(cell, { ...info, before: ' ', after: ' ' })
  exit()
  return text
})

const writerOptions: Options = {
  extensions: gfm.toMarkdownExtensions,
  bullet: '-',
  rule: '-',
  listItemIndent: 'one',
  handlers: {
    paragraph: writeParagraph,
    heading: escapedIfNeeded(heading),
    table: writeTable,
    formula: ({ value }: Formula) => value,
    // Two spaces at the end of a line are a break for every reader of Markdown.
    break: (...given: Parameters<Handle>) => defaultHandlers.break(...given).replace('\\', '  '),
  },
}
