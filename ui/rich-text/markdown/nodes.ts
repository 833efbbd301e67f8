// Converts each node of the editor to Markdown and back.
import { escape as escapeHtml, unescape as unescapeHtml } from 'es-toolkit'
import type {
  AlignType,
  Code,
  List,
  ListItem,
  Nodes,
  Paragraph,
  PhrasingContent,
  TableCell,
  TableRow,
} from 'mdast'
import { textOf } from '../../../base/values'
import { decodePath, encodePath } from '../../common/addresses'
import { findFormulas, joinFormulaLines } from '../../common/formulas'
import { buildText, getRichTextNodeText, type RichTextNode } from '../document'
import type { NodeType } from '../kinds'
import type { MarkdownNode, MarkdownReader, MarkdownWriter, NodeConversion } from './conversion'

/** If several nodes can be made from the same Markdown, the first one that accepts it is used. */
export const nodeConversions: Record<NodeType, NodeConversion> = {
  doc: { toMarkdown: ({ content }, write) => write.blocks(content), fromMarkdown: {} },

  titleHeading: {
    toMarkdown: ({ content }, write) => [{ type: 'heading', depth: 1, children: write.oneLine(content) }],
    fromMarkdown: {}, // The document takes its title from the first heading.
  },

  heading: {
    toMarkdown: ({ attrs, content }, write) => {
      const depth = Math.min(Number(attrs?.level) || 2, 6) as 1 | 2 | 3 | 4 | 5 | 6
      return [{ type: 'heading', depth, children: write.oneLine(content) }]
    },
    fromMarkdown: {
      heading: ({ depth, children }, read) => ({
        type: 'heading',
        attrs: { level: depth },
        content: read.inline(children),
      }),
    },
  },

  image: {
    toMarkdown: ({ attrs }) => writePicture(attrs),
    fromMarkdown: { paragraph: readLonePicture },
  },

  paragraph: {
    toMarkdown: ({ content = [] }, write) => {
      const end = content.findLastIndex(({ type }) => type !== 'hardBreak') + 1
      return splitAtFormulas(write.inline(content.slice(0, end))).map((children) => ({
        type: 'paragraph',
        children,
      }))
    },
    fromMarkdown: {
      paragraph: ({ children }, read) => buildParagraph(read.inline(children)),
      formula: ({ value }) => buildParagraph(buildText(value)),
    },
  },

  taskList: {
    toMarkdown: writeList,
    fromMarkdown: {
      list: ({ children }, read) =>
        children.every(isTask)
          ? { type: 'taskList', content: readItems('taskItem', children, read) }
          : undefined,
    },
  },

  taskItem: {
    toMarkdown: (item, write) => [{ ...writeItem(item, write), checked: Boolean(item.attrs?.checked) }],
    fromMarkdown: {}, // The list reads its items.
  },

  orderedList: {
    toMarkdown: (list, write) =>
      writeList(list, write).map((written) => ({
        ...written,
        ordered: true,
        start: Number(list.attrs?.start) || 1,
      })),
    fromMarkdown: {
      list: ({ ordered, start, children }, read) =>
        ordered
          ? {
              type: 'orderedList',
              ...(start !== 1 && { attrs: { start } }),
              content: readItems('listItem', children, read),
            }
          : undefined,
    },
  },

  bulletList: {
    toMarkdown: writeList,
    fromMarkdown: {
      list: ({ children }, read) => ({ type: 'bulletList', content: readItems('listItem', children, read) }),
    },
  },

  listItem: {
    toMarkdown: (item, write) => [writeItem(item, write)],
    fromMarkdown: {}, // The list reads its items.
  },

  blockquote: {
    toMarkdown: ({ content }, write) => [{ type: 'blockquote', children: write.blocks(content) }],
    fromMarkdown: {
      blockquote: ({ children }, read) => ({ type: 'blockquote', content: withText(read.blocks(children)) }),
    },
  },

  quoteNode: {
    toMarkdown: ({ attrs, content }, write) => {
      const source = textOf(attrs?.source) || textOf(attrs?.sourceId)
      const line = [{ type: 'paragraph', content: buildText(`引用来源: ${source}`) }]
      return [content, ...(source ? [line] : [])].map((blocks) => ({
        type: 'blockquote',
        children: write.blocks(blocks),
      }))
    },
    fromMarkdown: {}, // Markdown can't link to the passage, so it is read as a plain quotation.
  },

  codeBlock: {
    toMarkdown: ({ attrs, content = [] }) => {
      const code: Code = { type: 'code', value: content.map(({ text = '' }) => text).join('\n') }
      return [{ ...code, lang: textOf(attrs?.language) || undefined }]
    },
    fromMarkdown: {
      code: ({ lang, value }) => ({
        type: 'codeBlock',
        attrs: { language: lang || null },
        content: buildText(value),
      }),
    },
  },

  table: {
    toMarkdown: writeTable,
    fromMarkdown: {
      table: ({ children, align }, read) => ({
        type: 'table',
        content: children.map((row, index) => readRow(row, index === 0, align ?? [], read)),
      }),
    },
  },
  tableRow: { toMarkdown: ({ content }, write) => write.blocks(content), fromMarkdown: {} },
  tableHeader: { toMarkdown: writeCell, fromMarkdown: {} },
  tableCell: { toMarkdown: writeCell, fromMarkdown: {} },

  imageUpload: {
    toMarkdown: ({ attrs = {} }) => {
      const path = textOf(attrs.absolutePath) || decodePath(textOf(attrs.url))
      return path ? writePicture({ src: `images/${encodePath(nameIn(path))}`, alt: attrs.alt }) : []
    },
    fromMarkdown: {}, // Pictures in a file are read as `image`.
  },

  horizontalRule: {
    toMarkdown: () => [{ type: 'thematicBreak' }],
    fromMarkdown: { thematicBreak: () => ({ type: 'horizontalRule' }) },
  },

  details: {
    toMarkdown: ({ content }, write) => [...write.blocks(content), { type: 'html', value: '</details>' }],
    fromMarkdown: {
      element: ({ opening, children }, read) => {
        const [, summary] =
          /^<details(?: open(?:="")?)?>\s*<summary>([^<]*)<\/summary>\s*$/.exec(opening.value) ?? []
        if (summary === undefined) return undefined
        const content = [
          { type: 'detailsSummary', content: buildText(unescapeHtml(summary.trim())) },
          { type: 'detailsContent', content: withText(read.blocks(children)) },
        ]
        return { type: 'details', content }
      },
    },
  },
  detailsSummary: {
    toMarkdown: (summary) => {
      const text = escapeHtml(getRichTextNodeText(summary))
      return [{ type: 'html', value: `<details>\n<summary>${text}</summary>` }]
    },
    fromMarkdown: {},
  },
  detailsContent: { toMarkdown: ({ content }, write) => write.blocks(content), fromMarkdown: {} },

  tableOfContentsNode: {
    toMarkdown: () => [], // Programs that show Markdown create their own.
    fromMarkdown: {},
  },

  inlineImage: {
    isInline: true,
    toMarkdown: ({ attrs }) => writePicture(attrs).flatMap(({ children }) => children),
    fromMarkdown: {
      image: ({ url, alt, title }) => ({ type: 'inlineImage', attrs: { src: url, alt, title } }),
      imageReference: (node, read) => {
        const address = read.addressOf(node)
        return (
          address && { type: 'inlineImage', attrs: { src: address.url, alt: node.alt, title: address.title } }
        )
      },
    },
  },

  hardBreak: {
    isInline: true,
    toMarkdown: () => [{ type: 'break' }],
    fromMarkdown: {
      break: () => ({ type: 'hardBreak' }),
      html: ({ value }) => (/^<br ?\/?>$/.test(value) ? { type: 'hardBreak' } : undefined),
    },
  },

  text: {
    isInline: true,
    toMarkdown: ({ text = '' }) => writeText(text),
    fromMarkdown: {
      text: ({ value }) => ({ type: 'text', text: joinLines(value) }),
      formula: ({ value }) => ({ type: 'text', text: joinFormulaLines(value) }),
    },
  },
}

const buildParagraph = (content: RichTextNode[]): RichTextNode => ({ type: 'paragraph', content })

/** Adds an empty paragraph if there are no blocks, since the editor refuses quotations and the like without any. */
const withText = (blocks: RichTextNode[]) => (blocks.length ? blocks : [buildParagraph([])])

/** Joins wrapped lines. Between Chinese or Japanese characters a line break is dropped, elsewhere it becomes a space. */
const joinLines = (text: string) =>
  text
    .replace(
      /(?<=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}，。、；：！？」』）])\n(?=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}「『（])/gu,
      '',
    )
    .replace(/\n/g, ' ')

/**
 * Gives formulas with several lines between double signs a paragraph of their own. If text followed them on the last line,
 * other programs would take the rest of the file for the formula.
 */
function splitAtFormulas(children: PhrasingContent[]): PhrasingContent[][] {
  const index = children.findIndex((child) => child.type === 'formula' && /^\$\$[\s\S]*\n/.test(child.value))
  const formula = children[index]
  if (formula?.type !== 'formula') return [children]
  const value = `$$\n${formula.value.slice(2, -2).trim()}\n$$`
  const before = trimLine(children.slice(0, index))
  const after = trimLine(children.slice(index + 1))
  return [
    ...(before.length ? [before] : []),
    [{ type: 'formula', value }],
    ...(after.length ? splitAtFormulas(after) : []),
  ]
}

/** Removes line breaks and spaces at the beginning and at the end. */
function trimLine(children: PhrasingContent[]): PhrasingContent[] {
  const isBlank = (child: PhrasingContent) =>
    child.type === 'break' || (child.type === 'text' && !child.value.trim())
  const start = children.findIndex((child) => !isBlank(child))
  if (start < 0) return []
  const line = children.slice(start, children.findLastIndex((child) => !isBlank(child)) + 1)
  return line.map((child, index) => {
    if (child.type !== 'text') return child
    const value = index ? child.value : child.value.trimStart()
    return { ...child, value: index === line.length - 1 ? value.trimEnd() : value }
  })
}

/** Writes text but leaves formulas unescaped, since their signs have another meaning. */
function writeText(text: string): PhrasingContent[] {
  const written: PhrasingContent[] = []
  let end = 0
  for (const { index, source } of findFormulas(text)) {
    written.push(...writeLines(text.slice(end, index)), { type: 'formula', value: source })
    end = index + source.length
  }
  return [...written, ...writeLines(text.slice(end))]
}

/** Writes the line breaks inside a text. Pasted plain text may contain them, and the editor shows them. */
const writeLines = (text: string): PhrasingContent[] =>
  text
    .split('\n')
    .flatMap((value, index) => [
      ...(index ? [{ type: 'break' } as const] : []),
      ...(value ? [{ type: 'text', value } as const] : []),
    ])

const PICTURE = '图片'

/** Returns the file name at the end of a path from any system. */
const nameIn = (path: string) => path.replace(/^.*[\\/]/, '') || 'image.png'

function writePicture(attrs: RichTextNode['attrs'] = {}): Paragraph[] {
  const source = textOf(attrs.src)
  if (!source) return []
  const url = source.startsWith('file://') ? `images/${nameIn(source)}` : source
  const picture = {
    type: 'image',
    url,
    alt: typeof attrs.alt === 'string' ? attrs.alt : PICTURE,
    title: textOf(attrs.title),
  } as const
  return [{ type: 'paragraph', children: [picture] }]
}

/** Reads a picture that is alone in its paragraph as a block. */
function readLonePicture({ children }: Paragraph, read: MarkdownReader): RichTextNode | undefined {
  const [picture, ...others] = children
  if (others.length || (picture?.type !== 'image' && picture?.type !== 'imageReference')) return undefined
  const [inline] = read.inline(children)
  return inline?.type === 'inlineImage' ? { ...inline, type: 'image' } : undefined
}

const isTask = ({ checked }: Pick<ListItem, 'checked'>) => typeof checked === 'boolean'

function writeList({ content }: RichTextNode, write: MarkdownWriter): List[] {
  return [{ type: 'list', spread: false, children: write.blocks<ListItem>(content) }]
}

function writeItem({ content = [] }: RichTextNode, write: MarkdownWriter): ListItem {
  // The editor needs a paragraph at the start of each item. If it is empty and other blocks follow, it is not written.
  const [first, ...others] = content
  const isEmpty = first?.type === 'paragraph' && !first.content?.length
  return {
    type: 'listItem',
    spread: false,
    children: write.blocks(isEmpty && others.length ? others : content),
  }
}

const readItems = (type: 'listItem' | 'taskItem', items: ListItem[], read: MarkdownReader): RichTextNode[] =>
  items.map((item) => {
    const blocks = read.blocks(type === 'listItem' ? withBoxAsText(item) : item.children)
    const content = blocks[0]?.type === 'paragraph' ? blocks : [buildParagraph([]), ...blocks]
    return { type, ...(type === 'taskItem' && { attrs: { checked: Boolean(item.checked) } }), content }
  })

/** Writes the box of a task as text if the list also has other items, since the editor allows tasks only in task lists. */
function withBoxAsText({ checked, children: [first, ...others] }: ListItem): MarkdownNode[] {
  if (!isTask({ checked }) || first?.type !== 'paragraph') return first ? [first, ...others] : []
  const box = { type: 'text', value: checked ? '[x] ' : '[ ] ' } as const
  return [{ ...first, children: [box, ...first.children] }, ...others]
}

const MAX_SPAN = 1000 // The limit of HTML.

const spanOf = (value: unknown) => Math.min(Math.max(Number(value) || 1, 1), MAX_SPAN)

/** Markdown has no merged cells. They are filled up with empty ones, so that each value stays below its heading. */
function writeTable({ content: rows = [] }: RichTextNode, write: MarkdownWriter): Nodes[] {
  const cells: TableCell[][] = rows.map(() => [])
  const align: AlignType[] = []
  for (const [top, row] of rows.entries()) {
    let left = 0
    for (const cell of row.content ?? []) {
      while (cells[top]?.[left]) left++
      if (top === 0) align[left] = alignmentOf(cell)
      const { rowspan, colspan } = cell.attrs ?? {}
      for (const line of cells.slice(top, top + spanOf(rowspan)))
        for (let column = left; column < left + spanOf(colspan); column++) line[column] = emptyCell()
      const [written] = write.blocks<TableCell>([cell])
      if (written) (cells[top] ?? [])[left] = written
    }
  }
  const width = Math.max(0, ...cells.map(({ length }) => length))
  if (!width) return []
  const children = cells.map((line): TableRow => {
    const filled = Array.from({ length: width }, (_, column) => line[column] ?? emptyCell())
    return { type: 'tableRow', children: filled }
  })
  return [
    { type: 'table', align: Array.from({ length: width }, (_, column) => align[column] ?? null), children },
  ]
}

const emptyCell = (): TableCell => ({ type: 'tableCell', children: [] })

const ALIGNMENTS: AlignType[] = ['left', 'center', 'right']

const alignmentOf = ({ content }: RichTextNode) =>
  ALIGNMENTS.find((one) => one === content?.[0]?.attrs?.textAlign) ?? null

function writeCell({ content }: RichTextNode, write: MarkdownWriter): Nodes[] {
  const lines = write.blocks(content).flatMap(linesOf)
  const children = lines.flatMap((line, index) => [...(index ? [LINE_END] : []), ...line])
  return [{ type: 'tableCell', children }]
}

const LINE_END = { type: 'html', value: '<br/>' } as const

/** Splits a block into lines, which is all that a cell can contain. */
function linesOf(block: Nodes): PhrasingContent[][] {
  if (block.type === 'paragraph' || block.type === 'heading')
    return [block.children.map((child) => (child.type === 'break' ? LINE_END : child))]
  if (block.type === 'code') return block.value.split('\n').map((value) => [{ type: 'inlineCode', value }])
  return 'children' in block ? block.children.flatMap(linesOf) : []
}

const readRow = (
  { children }: TableRow,
  isHead: boolean,
  align: AlignType[],
  read: MarkdownReader,
): RichTextNode => ({
  type: 'tableRow',
  content: align.map((textAlign, column) => {
    const paragraph = buildParagraph(read.inline(children[column]?.children ?? []))
    return {
      type: isHead ? 'tableHeader' : 'tableCell',
      content: [textAlign ? { ...paragraph, attrs: { textAlign } } : paragraph],
    }
  }),
})
