// Documents of the editor as Markdown for people and other programs. Pictures are named as they lie beside the text.
import { textOf } from '../../../base/values'
import { decodePath, encodePath } from '../../common/addresses'
import type { RichTextNode } from '../../rich-text'

/**
 * Takes a whole document, a list of nodes or a single node. Blocks at the top are parted by a
 * blank line, and undefined gives an empty text.
 */
export function convertRichTextToMarkdown(document: RichTextNode | RichTextNode[] | undefined): string {
  const blocks = Array.isArray(document) ? document : document?.type === 'doc' ? document.content : undefined
  if (blocks) return blocks.map(convertNodeToMarkdown).join('\n\n')
  return convertNodeToMarkdown(document as RichTextNode | undefined)
}

export function convertNodeToMarkdown(node: RichTextNode | undefined): string {
  if (!node) return ''
  const { attrs = {}, content = [] } = node
  switch (node.type) {
    case 'text':
      // The first mark ends up innermost: "a" with bold and then strike becomes "~~**a**~~".
      return (node.marks ?? []).reduce(applyMark, node.text ?? '')
    case 'titleHeading':
      return `# ${inline(node)}`
    case 'heading':
      // A missing level or 0 counts as 2, and levels above 6 become 6, the deepest that Markdown
      // has.
      return `${'#'.repeat(Math.min(Number(attrs.level) || 2, 6))} ${inline(node)}`
    case 'paragraph':
      return inline(node)
    case 'codeBlock':
      return convertCodeBlock(node)
    case 'bulletList':
    case 'orderedList':
    case 'taskList':
      return convertList(node)
    case 'blockquote':
      return convertBlockquote(node)
    case 'quoteNode':
      return convertQuoteNode(node)
    case 'table':
      return convertTable(node)
    case 'imageUpload':
      return convertImageUpload(node)
    case 'image':
      return convertImage(node)
    case 'horizontalRule':
      return '---'
    case 'hardBreak':
      return '\n'
    default: {
      // An unknown node is kept by its content. If a child other than text has content of its own,
      // the children are parted as blocks, otherwise they are joined as one line of text.
      const isOfBlocks = content.some(({ content: inner, type }) => inner && type !== 'text')
      return content.map(convertNodeToMarkdown).join(isOfBlocks ? '\n\n' : '')
    }
  }
}

const inline = ({ content = [] }: RichTextNode) => content.map(convertNodeToMarkdown).join('')

/** The fence is longer than any in the code, which would end it. */
function convertCodeBlock({ attrs, content = [] }: RichTextNode): string {
  const code = content.map(({ text = '' }) => text).join('\n')
  // Runs of fewer than three backticks can't end a fence, so they are ignored. Without longer runs
  // the fence has 2 + 1 = 3 backticks, and a run of four in the code gives five.
  const longest = Math.max(2, ...[...code.matchAll(/`{3,}/g)].map(([run]) => run.length))
  const fence = '`'.repeat(longest + 1)
  return `${fence}${attrs?.language ?? ''}\n${code}\n${fence}`
}

const LISTS = new Set(['bulletList', 'orderedList', 'taskList'])

function convertList({ type, attrs, content = [] }: RichTextNode): string {
  // A list that starts at 3 is written as "3. ", "4. " and so on. A missing start or 0 counts as
  // 1.
  const start = Number(attrs?.start) || 1
  const signOf = (item: RichTextNode, index: number) => {
    if (type === 'orderedList') return `${start + index}. `
    return type === 'taskList' ? `- [${item.attrs?.checked ? 'x' : ' '}] ` : '- '
  }
  return content.map((item, index) => signOf(item, index) + convertItem(item)).join('\n')
}

/** What follows the first paragraph stands under it. */
function convertItem({ content = [] }: RichTextNode): string {
  // An item that begins with a list has no text for the line of its sign, so that line stays empty
  // and the whole content goes below it.
  const [first, ...others] = content
  const isText = first && !LISTS.has(first.type)
  const below = (isText ? others : content).map((node) => indented(convertNodeToMarkdown(node)))
  return [isText ? convertNodeToMarkdown(first) : '', ...below].join('\n')
}

/**
 * Only lines with text are indented, so blank lines get no trailing spaces.
 */
const indented = (text: string) => text.replace(/^(?=.)/gm, '  ')

/**
 * Every line gets the sign, blank ones too, since a bare blank line would end the quotation.
 */
const convertBlockquote = ({ content = [] }: RichTextNode) =>
  content.map((node) => convertNodeToMarkdown(node).replace(/^/gm, '> ')).join('\n')

function convertQuoteNode(node: RichTextNode): string {
  // A named source wins over a mere id. It follows a blank line, as a quotation of its own.
  const source = node.attrs?.source || node.attrs?.sourceId
  return convertBlockquote(node) + (source ? `\n\n> 引用来源: ${source}` : '')
}

function convertTable({ content = [] }: RichTextNode): string {
  const rows = content.map((row) => (row.content ?? []).map(convertCell))
  // The widest row sets the width, and shorter rows are filled with empty cells. The 0 covers a
  // table without rows, where Math.max would otherwise give -Infinity.
  const width = Math.max(0, ...rows.map((cells) => cells.length))
  if (!width) return ''
  const write = (cells: string[]) =>
    `| ${Array.from({ length: width }, (_, index) => cells[index] ?? '').join(' | ')} |`
  // Markdown tables need a head, so the first row becomes it, whatever kind of cells it has.
  const [head = [], ...body] = rows
  return [write(head), write(Array(width).fill('---')), ...body.map(write)].join('\n')
}

/**
 * A cell must fit on one line and a bare pipe would end it. Thus "a|b" above "c" becomes "a\|b", a
 * br tag and "c", and several line breaks in a row give one tag.
 */
const convertCell = ({ content = [] }: RichTextNode) =>
  content.map(convertNodeToMarkdown).join('\n').replaceAll('|', '\\|').replace(/\n+/g, '<br/>').trim()

const PICTURE = '图片'

/** The last part of a path, whatever system wrote it. */
const nameIn = (path: string) => path.replace(/^.*[\\/]/, '') || 'image.png'

function convertImageUpload({ attrs = {} }: RichTextNode): string {
  // The address is decoded first because the name is encoded again below. Otherwise "%20" would
  // become "%2520".
  const path = textOf(attrs.absolutePath) || decodePath(textOf(attrs.url))
  return path ? `![${attrs.alt || PICTURE}](images/${encodePath(nameIn(path))})` : ''
}

function convertImage({ attrs = {} }: RichTextNode): string {
  const source = attrs.src as string | undefined
  if (!source) return ''
  // A local file is named as it lies in "images", without further encoding. Other addresses stay
  // as they are.
  return `![${attrs.alt || PICTURE}](${source.startsWith('file://') ? `images/${nameIn(source)}` : source})`
}

const SIGNS: Record<string, [before: string, after: string]> = {
  bold: ['**', '**'],
  italic: ['*', '*'],
  strike: ['~~', '~~'],
  code: ['`', '`'],
  underline: ['<u>', '</u>'],
  highlight: ['==', '=='],
  subscript: ['<sub>', '</sub>'],
  superscript: ['<sup>', '</sup>'],
}

/** Only the first that a text has is written. */
const STYLES = [
  ['color', 'color'],
  ['fontSize', 'font-size'],
  ['fontFamily', 'font-family'],
] as const

function applyMark(text: string, { type, attrs = {} }: NonNullable<RichTextNode['marks']>[number]): string {
  if (type === 'link') return `[${text}](${attrs.href ?? ''})`
  if (type === 'textStyle') {
    // The order of STYLES decides, so a text with a color and a font size keeps only its color.
    const [name, property] = STYLES.find(([name]) => attrs[name]) ?? []
    return name ? `<span style="${property}: ${attrs[name]}">${text}</span>` : text
  }
  // A mark without signs here leaves the text as it is.
  const [before, after] = SIGNS[type] ?? ['', '']
  return before + text + after
}
