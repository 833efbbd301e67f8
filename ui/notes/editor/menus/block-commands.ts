// The commands that change the type of a block or insert a new one.
import type { Editor } from '@tiptap/core'
import type { HeadingOptions } from '@tiptap/extension-heading'
import { TextSelection } from '@tiptap/pm/state'
import type { LucideIcon } from 'lucide-react'
import {
  CodeXml,
  Heading1,
  Heading2,
  Heading3,
  ImagePlus,
  List,
  ListOrdered,
  ListTodo,
  Minus,
  Pilcrow,
  Quote,
  Sigma,
  Table,
  TableOfContents,
} from 'lucide-react'
import { storeMessage, type TextPair } from '../../../common/texts'

type Chain = ReturnType<Editor['chain']>

export interface BlockCommand {
  icon: LucideIcon
  /** Finds the command after "/" in every language, for users who type Latin letters. */
  word: string
  name(): string
  run(chain: Chain): Chain
}

const HEADING_NAMES: Record<1 | 2 | 3, TextPair> = {
  1: ['sivu377', '标题 1'],
  2: ['sivu378', '标题 2'],
  3: ['sivu379', '标题 3'],
}

const heading = (icon: LucideIcon, level: 1 | 2 | 3): BlockCommand => ({
  icon,
  word: `heading${level}`,
  name: () => storeMessage(...HEADING_NAMES[level]),
  run: (chain) =>
    chain.command(({ editor, commands }) => {
      // In a note the title is the only heading of level 1, so the others start at level 2.
      const { options } = editor.extensionManager.extensions.find(({ name }) => name === 'heading') ?? {}
      return commands.setNode('heading', { level: (options as HeadingOptions).levels[level - 1] })
    }),
})

export const blockCommands: BlockCommand[] = [
  {
    icon: Pilcrow,
    word: 'paragraph',
    name: () => storeMessage('sivu376', '段落'),
    run: (chain) => chain.clearNodes(),
  },
  heading(Heading1, 1),
  heading(Heading2, 2),
  heading(Heading3, 3),
  {
    icon: List,
    word: 'bullet',
    name: () => storeMessage('sivu380', '无序列表'),
    run: (chain) => chain.toggleBulletList(),
  },
  {
    icon: ListOrdered,
    word: 'numbered',
    name: () => storeMessage('sivu381', '有序列表'),
    run: (chain) => chain.toggleOrderedList(),
  },
  {
    icon: ListTodo,
    word: 'task',
    name: () => storeMessage('sivu382', '任务列表'),
    run: (chain) => chain.toggleTaskList(),
  },
  {
    icon: CodeXml,
    word: 'code',
    name: () => storeMessage('sivu383', '代码块'),
    run: (chain) => chain.toggleCodeBlock(),
  },
  {
    icon: Quote,
    word: 'quote',
    name: () => storeMessage('sivu384', '引用'),
    run: (chain) => chain.toggleBlockquote(),
  },
  {
    icon: Table,
    word: 'table',
    name: () => storeMessage('sivu2381', '表格'),
    run: (chain) => chain.insertTable({ rows: 3, cols: 3, withHeaderRow: true }),
  },
  {
    icon: ImagePlus,
    word: 'picture',
    name: () => storeMessage('sivu385', '图片'),
    run: (chain) => chain.setImageUploadNode(),
  },
  {
    icon: Sigma,
    word: 'formula',
    name: () => storeMessage('sivu424', '数学公式'),
    run: insertFormula,
  },
  {
    icon: TableOfContents,
    word: 'outline',
    name: () => storeMessage('sivu308', '目录'),
    run: (chain) => chain.insertTableOfContents(),
  },
  {
    icon: Minus,
    word: 'divider',
    name: () => storeMessage('sivu386', '分割线'),
    run: (chain) => chain.setHorizontalRule(),
  },
]

const SAMPLE = '\\LaTeX'

/**
 * A formula is text between two dollar signs. This puts them around the selected text. Without a selection it inserts a
 * sample and selects it, so that typing replaces it.
 */
export function insertFormula(chain: Chain): Chain {
  return chain.command(({ tr }) => {
    const { from, to, $from, $to } = tr.selection
    const selected = $from.sameParent($to) ? tr.doc.textBetween(from, to, ' ', ' ') : ''
    const formula = selected.trim()
    if (formula) {
      const start = from + selected.indexOf(formula)
      const end = start + formula.length
      tr.insertText('$', end).insertText('$', start)
      tr.setSelection(TextSelection.create(tr.doc, end + 2))
    } else {
      tr.insertText(`$${SAMPLE}$`, to)
      tr.setSelection(TextSelection.create(tr.doc, to + 1, to + 1 + SAMPLE.length))
    }
    return true
  })
}
