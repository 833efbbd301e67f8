// The syntax of Markdown files: CommonMark with tables, tasks, strike-through and formulas.
import { isEqual } from 'es-toolkit'
import type { Nodes, Parents, Root, Table, TableCell, Text } from 'mdast'
import { fromMarkdown, type Extension as TreeExtension } from 'mdast-util-from-markdown'
import { defaultHandlers, type Handle, type Options, type State, toMarkdown } from 'mdast-util-to-markdown'
import type { Extension } from 'micromark-util-types'
import { type Formula, formulaSyntax } from '../../common/formula-syntax'
import { joinFormulaLines } from '../../common/formulas'
import { markdownSyntax } from '../../common/markdown-syntax'

interface SyntaxExtensions {
  micromarkExtensions: Extension[]
  fromMarkdownExtensions: TreeExtension[]
  toMarkdownExtensions: Options[]
}

function extensionsOf(plugin: (this: never) => unknown): SyntaxExtensions {
  const extensions = {} as SyntaxExtensions
  plugin.call({ data: () => extensions } as never)
  return extensions
}

const common = extensionsOf(markdownSyntax)

const formulaNodes: TreeExtension = {
  enter: {
    formula(token) {
      this.enter({ type: 'formula', value: this.sliceSerialize(token).trimEnd() }, token)
    },
  },
  exit: {
    formula(token) {
      this.exit(token)
    },
  },
}

const parserOptions = {
  extensions: [...common.micromarkExtensions, formulaSyntax],
  mdastExtensions: [...common.fromMarkdownExtensions, formulaNodes],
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
    const { unsafe } = state
    for (const isEscaped of [isAboutStructure, isAboutOtherThanLinks]) {
      state.unsafe = unsafe.filter(isEscaped)
      const written = handle(node, parent, state, info)
      state.unsafe = unsafe
      if (isReadAs(written, node)) return written
    }
    return handle(node, parent, state, info)
  }

/** Matches the characters with a meaning in Markdown. A text without any of them needs no check. */
const SIGNS = /[\\`*_~[\]<>&#|!]|\$\$|^\s*(?:[-+=]|\d+[.)])/m

const plainTextIn = (node: Nodes): string => {
  if (node.type === 'text') return node.value
  return 'children' in node ? (node.children as Nodes[]).map(plainTextIn).join('') : ''
}

/** Whether the rule is for characters that would end the surrounding construct, such as a table cell or a link's address. */
const isAboutStructure = ({ atBreak, inConstruct }: State['unsafe'][number]) =>
  !atBreak && inConstruct !== undefined && ![inConstruct].flat().includes('phrasing')

const isAboutOtherThanLinks = ({ atBreak, character }: State['unsafe'][number]) =>
  atBreak || !'[]()!'.includes(character)

/** Matches signs that begin a formula with several lines in other programs, which take the rest of the file for it. */
const OPEN_FORMULA = /^\s*\$\$[^$\n]*$/m

function isReadAs(text: string, node: Nodes): boolean {
  if (OPEN_FORMULA.test(text)) return false
  const [block, ...others] = parseMarkdown(text).children
  if (!block || others.length) return !text
  const isDefinition = block.type === 'definition' || block.type === 'footnoteDefinition'
  return isDefinition ? text === plainTextIn(node) : isEqual(essence(block), essence(node))
}

/**
 * Reduces a node to what matters for escapes: adjacent texts are joined, and links and pictures equal their source text.
 * Answers and older files have them as text in the editor, and other programs shall show them as what they are.
 */
function essence(node: Nodes): unknown {
  if (node.type === 'formula') return joinFormulaLines(node.value)
  if (!('children' in node)) return [node.type, 'value' in node ? node.value : '']
  const children: unknown[] = []
  let text = ''
  const endText = () => {
    if (text) children.push(text)
    text = ''
  }
  for (const child of (node.children as Nodes[]).flatMap(withLinksAsText)) {
    if (child.type === 'text') {
      text += child.value
      continue
    }
    endText()
    children.push(essence(child))
  }
  endText()
  return [node.type === 'tableCell' ? 'paragraph' : node.type, children]
}

function withLinksAsText(node: Nodes): Nodes[] {
  if (node.type !== 'link' && node.type !== 'image') return [node]
  const address = `](${node.url}${node.title ? ` "${node.title}"` : ''})`
  if (node.type === 'image') return [{ type: 'text', value: `![${node.alt ?? ''}${address}` }]
  const [only, ...others] = node.children
  const isBare = only?.type === 'text' && !others.length && node.url.endsWith(only.value)
  if (isBare) return [only]
  return [
    { type: 'text', value: '[' },
    ...node.children.flatMap(withLinksAsText),
    { type: 'text', value: address },
  ]
}

const writeText = escapedIfNeeded(paragraph)

const writeParagraph: Handle = (node, parent, state, info) => {
  const isTask =
    parent?.type === 'listItem' && typeof parent.checked === 'boolean' && parent.children[0] === node
  return (isTask ? `[${parent.checked ? 'x' : ' '}] ` : '') + writeText(node, parent, state, info)
}

/** Matches the parts of a text in which an escape would become part of an address. */
const ADDRESS = /((?:https?:\/\/|www\.)[^\s<*\u0080-\uffff]+|\]\([^()\s]+\))/

const writePlainText: Handle = ({ value }: Text, _parent, state, info) => {
  const { unsafe } = state
  let before = info.before
  const parts = value.split(ADDRESS)
  const written = parts.map((part, index) => {
    state.unsafe = index % 2 ? unsafe.filter(isAboutStructure) : unsafe
    const after = parts[index + 1]?.[0] ?? info.after
    const safe = state.safe(part, { ...info, before, after })
    before = part.at(-1) ?? before
    return safe
  })
  state.unsafe = unsafe
  return written.join('')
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
  extensions: common.toMarkdownExtensions,
  bullet: '-',
  rule: '-',
  listItemIndent: 'one',
  unsafe: [{ atBreak: true, character: '$', after: '\\$' }], // would begin a formula
  // Many programs find a table or code in an item only behind an empty line.
  join: [
    (left, right, parent) =>
      parent.type === 'listItem' && left.type === 'paragraph' && right.type !== 'list' ? 1 : undefined,
  ],
  handlers: {
    text: writePlainText,
    paragraph: writeParagraph,
    heading: escapedIfNeeded(heading),
    table: writeTable,
    formula: ({ value }: Formula, parent: Parents | undefined) =>
      parent?.type === 'paragraph' && parent.children.length === 1 ? value : joinFormulaLines(value),
    // Two spaces at the end of a line are a break for every reader of Markdown.
    break: (...given: Parameters<Handle>) => defaultHandlers.break(...given).replace('\\', '  '),
  },
}
