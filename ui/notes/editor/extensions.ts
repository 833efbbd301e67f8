// Everything that the editor supports. A stored note with a node that is missing here could not be opened.
import type { Extension, Extensions, Mark, Node } from '@tiptap/core'
import { Blockquote } from '@tiptap/extension-blockquote'
import { Bold } from '@tiptap/extension-bold'
import { Code } from '@tiptap/extension-code'
import { Details, DetailsContent, DetailsSummary } from '@tiptap/extension-details'
import { Document } from '@tiptap/extension-document'
import { HardBreak } from '@tiptap/extension-hard-break'
import Highlight from '@tiptap/extension-highlight'
import { HorizontalRule } from '@tiptap/extension-horizontal-rule'
import { Italic } from '@tiptap/extension-italic'
import { BulletList, ListItem, ListKeymap, OrderedList, TaskItem, TaskList } from '@tiptap/extension-list'
import { Paragraph } from '@tiptap/extension-paragraph'
import { Strike } from '@tiptap/extension-strike'
import Subscript from '@tiptap/extension-subscript'
import Superscript from '@tiptap/extension-superscript'
import { Table, TableRow } from '@tiptap/extension-table'
import { Text } from '@tiptap/extension-text'
import TextAlign from '@tiptap/extension-text-align'
import { Color, FontFamily, FontSize, TextStyle } from '@tiptap/extension-text-style'
import { Underline } from '@tiptap/extension-underline'
import { Dropcursor, Gapcursor, Selection, TrailingNode, UndoRedo } from '@tiptap/extensions'
import type { MarkdownMode, MarkType, NodeType } from '../../rich-text'
import { CaretBlock } from './caret-block'
import { Hints } from './hints'
import { Links } from './links'
import { withMarkdownRules } from './mark-rules'
import { SlashCommandExtension, type SlashCommands } from './menus/slash-commands'
import { NodeIds } from './node-ids'
import { CodeBlock } from './nodes/code/code-block'
import { CodeColors } from './nodes/code/colors'
import { Mathematics } from './nodes/formulas'
import { headingsByMode } from './nodes/headings'
import { TableOfContentsNode } from './nodes/outline-node'
import { ImageUploadNode, InlineImage, OutsideImage, type PictureOptions } from './nodes/picture-nodes'
import { QuoteMarks } from './nodes/quote-marks'
import { QuoteNodeExtension } from './nodes/quote-node'
import { RawMarkdown } from './nodes/raw-markdown'
import { TitleHeading } from './nodes/title-heading'
import { OwnPictures, type OwnPicturesOptions } from './own-pictures'
import { CaretAfterPictures } from './paste'
import { TableCell, TableHeader } from './tables/table-cells'
import { TableGrips, type TableMenu } from './tables/table-grips'
import { TextTypography } from './typography'

/**
 * What differs from one editor to the next; the rest of the list is fixed. The same object goes to
 * buildNodes and buildBehaviour, which each take only the fields they need.
 */
interface EditorParts {
  /**
   * Selects the variant of the heading node from `headingsByMode`. No other entry of the list
   * depends on it.
   */
  mode: MarkdownMode
  /**
   * Configures two extensions, the upload node in buildNodes and OwnPictures in buildBehaviour, so
   * one object has to satisfy both option types.
   */
  pictures: PictureOptions & OwnPicturesOptions
  commands: SlashCommands
  tableMenu: TableMenu
  /**
   * Handed to the quote node as its `onSelect` option.
   */
  onSelectQuote(sourceId: string, fileId: string): void
}

/**
 * Builds the list for one editor: nodes, then marks, then behaviour. Object.values keeps the order
 * in which the keys are written, and Tiptap keeps the order of extensions with equal priority, so
 * moving an entry in the objects below can change how the editor behaves.
 */
export function buildExtensions(parts: EditorParts): Extensions {
  return [...Object.values(buildNodes(parts)), ...Object.values(marks), ...buildBehaviour(parts)]
}

/**
 * The Record type makes the compiler demand an entry for each NodeType and reject unknown keys, so
 * a node type added to the stored format cannot be forgotten here. The keys serve only this check:
 * buildExtensions drops them, and Tiptap registers each node under its own `name`. This is a
 * function because the headings, the quotes and the upload node depend on the parts of the
 * particular editor.
 */
const buildNodes = ({ mode, pictures, onSelectQuote }: EditorParts): Record<NodeType, Node> => ({
  paragraph: Paragraph, // First, because the editor starts an empty text with the first type of block.
  doc: Document,
  titleHeading: TitleHeading,
  heading: headingsByMode[mode],
  bulletList: BulletList,
  orderedList: OrderedList,
  listItem: ListItem,
  taskList: TaskList,
  taskItem: TaskItem.configure({ nested: true }),
  blockquote: Blockquote,
  quoteNode: QuoteNodeExtension.configure({ onSelect: onSelectQuote }),
  codeBlock: CodeBlock,
  table: Table.configure({ resizable: true }),
  tableRow: TableRow,
  tableCell: TableCell,
  tableHeader: TableHeader,
  image: OutsideImage,
  inlineImage: InlineImage,
  imageUpload: ImageUploadNode.configure(pictures),
  horizontalRule: HorizontalRule,
  details: Details.configure({ persist: true }),
  detailsContent: DetailsContent,
  detailsSummary: DetailsSummary,
  tableOfContentsNode: TableOfContentsNode,
  hardBreak: HardBreak,
  text: Text,
})

/**
 * Checked against MarkType in the same way as the nodes. No mark depends on the parts of an
 * editor, so this object is created once and shared by all editors. Color, FontSize and FontFamily
 * below keep their values as attributes of `textStyle` and need that entry.
 */
const marks: Record<MarkType, Mark> = {
  link: Links,
  bold: withMarkdownRules(Bold),
  italic: withMarkdownRules(Italic),
  strike: withMarkdownRules(Strike),
  underline: Underline,
  code: Code.extend({ excludes: '' }), // In Markdown, code can be a link, or bold.
  highlight: withMarkdownRules(Highlight.configure({ multicolor: true })),
  subscript: Subscript,
  superscript: Superscript,
  textStyle: TextStyle,
  rawMarkdown: RawMarkdown,
}

/**
 * Unlike the two records above, this is a plain array, so the compiler doesn't notice when an
 * entry is left out. The `types` of TextAlign are node names and must match the registered ones;
 * `titleHeading` is not among them, so a title gets no alignment attribute.
 */
const buildBehaviour = ({ pictures, commands, tableMenu }: EditorParts): Extension[] => [
  UndoRedo,
  Dropcursor.configure({ color: 'var(--pen)', width: 2 }),
  Gapcursor,
  ListKeymap,
  TrailingNode,
  Color,
  FontSize,
  FontFamily,
  TextAlign.configure({ types: ['heading', 'paragraph'] }),
  TextTypography,
  TableGrips.configure({ menu: tableMenu }),
  SlashCommandExtension.configure({ commands }),
  Selection,
  CaretAfterPictures,
  OwnPictures.configure(pictures),
  NodeIds,
  Hints,
  CaretBlock,
  Mathematics,
  CodeColors,
  QuoteMarks,
]
