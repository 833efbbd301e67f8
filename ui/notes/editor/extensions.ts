// All that a note can hold. A stored note with a node that is missing here could not be opened.
import type { Extensions } from '@tiptap/core'
import { Details, DetailsContent, DetailsSummary } from '@tiptap/extension-details'
import Highlight from '@tiptap/extension-highlight'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import Subscript from '@tiptap/extension-subscript'
import Superscript from '@tiptap/extension-superscript'
import { Table, TableRow } from '@tiptap/extension-table'
import TextAlign from '@tiptap/extension-text-align'
import { TextStyleKit } from '@tiptap/extension-text-style'
import { Selection } from '@tiptap/extensions'
import StarterKit from '@tiptap/starter-kit'
import type { MarkdownMode } from '../../rich-text'
import { CaretBlock } from './caret-block'
import { Hints } from './hints'
import { Links } from './links'
import { SlashCommandExtension, type SlashCommands } from './menus/slash-commands'
import { NodeIds } from './node-ids'
import { CodeBlock } from './nodes/code-block-view'
import { Mathematics } from './nodes/formulas'
import { headingsByMode } from './nodes/headings'
import { TableOfContentsNode } from './nodes/outline-node'
import { ImageUploadNode, OutsideImage, type PictureOptions } from './nodes/picture-nodes'
import { QuoteMarks } from './nodes/quote-marks'
import { QuoteNodeExtension } from './nodes/quote-node'
import { TitleHeading } from './nodes/title-heading'
import { CaretBehindPictures } from './paste'
import { TableCell, TableHeader } from './tables/table-cells'
import { TableGrips, type TableMenu } from './tables/table-grips'
import { TextTypography } from './typography'

interface EditorParts {
  mode: MarkdownMode
  pictures: PictureOptions
  commands: SlashCommands
  tableMenu: TableMenu
  onSelectQuote(sourceId: string, fileId: string): void
}

export const buildExtensions = ({
  mode,
  pictures,
  commands,
  tableMenu,
  onSelectQuote,
}: EditorParts): Extensions => [
  StarterKit.configure({
    codeBlock: false,
    link: false,
    heading: false,
    dropcursor: { color: 'var(--pen)', width: 2 },
  }),
  TitleHeading,
  headingsByMode[mode],
  TableOfContentsNode,
  Details.configure({ persist: true }),
  DetailsContent,
  DetailsSummary,
  CodeBlock,
  TextStyleKit.configure({ backgroundColor: false, lineHeight: false }),
  Highlight.configure({ multicolor: true }),
  TextAlign.configure({ types: ['heading', 'paragraph'] }),
  TaskList,
  TaskItem.configure({ nested: true }),
  OutsideImage,
  ImageUploadNode.configure(pictures),
  TextTypography,
  Superscript,
  Subscript,
  Table.configure({ resizable: true }),
  TableRow,
  TableCell,
  TableHeader,
  TableGrips.configure({ menu: tableMenu }),
  Links,
  QuoteNodeExtension.configure({ onSelect: onSelectQuote }),
  SlashCommandExtension.configure({ commands }),
  Selection,
  CaretBehindPictures,
  NodeIds,
  Hints,
  CaretBlock,
  Mathematics,
  QuoteMarks,
]
