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
import { CodeBlock } from './code-block-view'
import { Mathematics } from './formulas'
import { headingsByMode } from './headings'
import { Hints } from './hints'
import { Links } from './links'
import { NodeIds } from './node-ids'
import { TableOfContentsNode } from './outline-node'
import { CaretBehindPictures } from './paste'
import { ImageUploadNode, OutsideImage, type PictureOptions } from './picture-nodes'
import { QuoteMarks } from './quote-marks'
import { QuoteNodeExtension } from './quote-node'
import { SlashCommandExtension, type SlashCommands } from './slash-commands'
import { TableCell, TableHeader } from './table-cells'
import { TableGrips, type TableMenu } from './table-grips'
import { TitleHeading } from './title-heading'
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
