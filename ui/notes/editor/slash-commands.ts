// "/" opens a list of what the block can become; letters behind it narrow the list.
import { type Editor, Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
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
  Table,
  TableOfContents,
} from 'lucide-react'
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { storeMessage } from '../../common/texts'

interface Command {
  icon: LucideIcon
  /** In English too, which is what the keys behind the sign can write. */
  word: string
  name(): string
  run(chain: ReturnType<Editor['chain']>): ReturnType<Editor['chain']>
}

/**
 * The number in the list is one less than the stored level: `heading1` sets level 2 and `heading3`
 * sets level 4.
 */
const heading = (icon: LucideIcon, level: 1 | 2 | 3): Command => ({
  icon,
  word: `heading${level}`,
  name: () => storeMessage('sivu2373', '标题 {{level}}', { level }),
  run: (chain) => chain.setNode('heading', { level: level + 1 }), // the title is the only one of the first level
})

const commands: Command[] = [
  {
    ...{ icon: Pilcrow, word: 'paragraph', name: () => storeMessage('sivu376', '段落') },
    run: (chain) => chain.clearNodes(),
  },
  heading(Heading1, 1),
  heading(Heading2, 2),
  heading(Heading3, 3),
  {
    ...{ icon: List, word: 'bullet', name: () => storeMessage('sivu2374', '无序列表') },
    run: (chain) => chain.toggleBulletList(),
  },
  {
    ...{ icon: ListOrdered, word: 'numbered', name: () => storeMessage('sivu2375', '有序列表') },
    run: (chain) => chain.toggleOrderedList(),
  },
  {
    ...{ icon: ListTodo, word: 'task', name: () => storeMessage('sivu2376', '任务列表') },
    run: (chain) => chain.toggleTaskList(),
  },
  {
    ...{ icon: CodeXml, word: 'code', name: () => storeMessage('sivu2377', '代码块') },
    run: (chain) => chain.toggleCodeBlock(),
  },
  {
    ...{ icon: Quote, word: 'quote', name: () => storeMessage('sivu2378', '引用') },
    run: (chain) => chain.toggleBlockquote(),
  },
  {
    ...{ icon: Table, word: 'table', name: () => storeMessage('sivu2381', '表格') },
    run: (chain) => chain.insertTable({ rows: 3, cols: 3, withHeaderRow: true }),
  },
  {
    ...{ icon: ImagePlus, word: 'picture', name: () => storeMessage('sivu2379', '图片') },
    run: (chain) => chain.setImageUploadNode(),
  },
  {
    ...{ icon: TableOfContents, word: 'outline', name: () => storeMessage('sivu308', '目录') },
    run: (chain) => chain.insertTableOfContents(),
  },
  {
    ...{ icon: Minus, word: 'divider', name: () => storeMessage('sivu2380', '分割线') },
    run: (chain) => chain.setHorizontalRule(),
  },
]

/**
 * `from` lies before the sign and `to` at the caret, both as document positions, so the pair is
 * also the range that `run` deletes.
 */
interface Trigger {
  from: number
  to: number
  word: string
  /** Behind a letter the sign is most likely one of "and/or": then Enter stays what it is. */
  isMeant: boolean
  place: { left: number; top: number; bottom: number }
}

/** As far back as one looks for the sign. */
const REACH = 10

export class SlashCommands {
  trigger: Trigger | undefined
  /** -1 while none is chosen. */
  chosen = 0
  /**
   * Where the sign of a dismissed list stands. While the caret stays behind that sign, further
   * letters don't reopen the list.
   */
  #closedAt: number | undefined

  constructor() {
    makeObservable(this, { trigger: observableRef, chosen: observableRef, offered: computed })
  }

  /**
   * Without a trigger nothing is offered, while a bare sign offers everything, since each word
   * starts with an empty text. The English word has to match from its beginning, the translated
   * name anywhere: `/ta` finds at least `task` and `table`.
   */
  get offered(): Command[] {
    const word = this.trigger?.word.toLowerCase()
    if (word === undefined) return []
    return commands.filter((one) => one.word.startsWith(word) || one.name().toLowerCase().includes(word))
  }

  follow(view: EditorView) {
    const { $from, empty } = view.state.selection
    // The window holds the sign and up to nine letters: `/paragraph` just fits, and one more
    // letter pushes the sign out and ends the list.
    const from = Math.max(0, $from.parentOffset - REACH)
    // The placeholder stands for inline nodes without text. If they were skipped, a sign, such a
    // node and `ab` would read as `/ab`, and the start would be counted wrongly.
    const text = $from.parent.textBetween(from, $from.parentOffset, undefined, '\ufffc')
    const isPlace =
      empty && view.hasFocus() && $from.parent.type.name !== 'titleHeading' && !$from.parent.type.spec.code
    const found = isPlace ? /(^|[^:/])\/([a-z\d]*)$/i.exec(text) : null // but not in web addresses
    // With the caret at 25 behind `/ta`, this is 25 - 2 - 1 = 22, the position before the sign.
    const start = found ? $from.pos - (found[2]?.length ?? 0) - 1 : undefined
    // Leaving the dismissed sign forgets it, so a later return can open the list again.
    if (start !== this.#closedAt) this.#closedAt = undefined
    if (!found || start === undefined || start === this.#closedAt) {
      if (this.trigger) this.#set(undefined)
      return
    }
    // At the start of the text or behind white space this is true. In `and/` the sign follows `d`,
    // so nothing is chosen at first.
    const isMeant = !/[^\s]/.test(found[1] ?? '')
    // Measured at the sign and not at the caret, so the list doesn't wander along with the
    // letters.
    const { left, top, bottom } = view.coordsAtPos(start)
    this.#set({ from: start, to: $from.pos, word: found[2] ?? '', isMeant, place: { left, top, bottom } })
  }

  close = () => {
    this.#closedAt = this.trigger?.from
    this.#set(undefined)
  }

  run = (editor: Editor, command: Command | undefined) => {
    const { trigger } = this
    if (!trigger || !command) return
    // Clears the field before the chain changes the text, which calls `follow` again. The local
    // `trigger` still has the range to delete. Deletion and command share one chain, and so one
    // transaction.
    this.#set(undefined)
    command.run(editor.chain().focus().deleteRange(trigger)).run()
  }

  /** Answers whether the key was meant for the list. */
  press(editor: Editor, { key, isComposing }: KeyboardEvent): boolean {
    // No offers means a closed list or no match, and the editor gets the key. During composition,
    // Enter and the arrows belong to the input method.
    const count = this.offered.length
    if (!count || isComposing) return false
    switch (key) {
      case 'ArrowDown':
      case 'ArrowUp':
        // Both directions wrap around. With five offers and none chosen, down gives (-1 + 1) % 5 =
        // 0 and up gives (0 + 5 - 1) % 5 = 4, the last.
        this.#choose(
          key === 'ArrowDown' ? (this.chosen + 1) % count : (Math.max(0, this.chosen) + count - 1) % count,
        )
        return true
      case 'Enter':
      case 'Tab':
        if (this.chosen < 0) return false
        this.run(editor, this.offered[this.chosen])
        return true
      case 'Escape':
        this.close()
        return true
      default:
        return false
    }
  }

  #choose(index: number) {
    runInAction(() => {
      this.chosen = index
    })
  }

  #set(trigger: Trigger | undefined) {
    // The view also updates when the word is unchanged. Setting the trigger then would undo the
    // choice made with the arrow keys.
    const isSame = trigger && trigger.from === this.trigger?.from && trigger.word === this.trigger.word
    if (isSame) return
    runInAction(() => {
      this.trigger = trigger
      this.chosen = trigger?.isMeant ? 0 : -1
    })
  }
}

export const SlashCommandExtension = Extension.create<{ commands: SlashCommands }>({
  name: 'slashCommand',
  priority: 1000, // its keys come before those of the blocks
  addOptions: () => ({ commands: new SlashCommands() }),
  addProseMirrorPlugins() {
    const { editor } = this
    const { commands } = this.options
    return [
      new Plugin({
        // `close` is passed on without its object, which works because it is an arrow function.
        view: () => ({ update: (view) => commands.follow(view), destroy: commands.close }),
        props: {
          handleKeyDown: (_view, event) => commands.press(editor, event),
          handleDOMEvents: {
            blur() {
              commands.close()
              return false
            },
          },
        },
      }),
    ]
  },
})
