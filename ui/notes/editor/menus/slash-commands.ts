// "/" opens a list of commands for the block. Letters that are typed after it filter the list.
import { type Editor, Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { toSearchText } from '../../../../base/search-text'
import { type BlockCommand, blockCommands } from './block-commands'

interface Trigger {
  from: number
  to: number
  word: string
  /** False after a letter, where the slash is probably part of a text like "and/or". Enter then chooses no command. */
  isCommand: boolean
  place: { left: number; top: number; bottom: number }
}

/** How many characters before the caret are searched for the slash. */
const MAX_SEARCHED_CHARS = 10

export class SlashCommands {
  trigger: Trigger | undefined
  /** The index of the chosen command, or -1. */
  chosen = 0
  #closedAt: number | undefined

  constructor() {
    makeObservable(this, { trigger: observableRef, chosen: observableRef, offered: computed })
  }

  get offered(): BlockCommand[] {
    if (!this.trigger) return []
    const word = toSearchText(this.trigger.word)
    // A blank ends the word, so "/标题1" stands for "标题 1".
    const nameOf = (command: BlockCommand) => toSearchText(command.name()).replaceAll(' ', '')
    return blockCommands.filter((one) => one.word.startsWith(word) || nameOf(one).includes(word))
  }

  update(view: EditorView) {
    const { $from, empty } = view.state.selection
    const from = Math.max(0, $from.parentOffset - MAX_SEARCHED_CHARS)
    const text = $from.parent.textBetween(from, $from.parentOffset, undefined, '\ufffc')
    const isPlace =
      empty && view.hasFocus() && $from.parent.type.name !== 'titleHeading' && !$from.parent.type.spec.code
    const found = isPlace ? /(^|[^:/])\/([\p{L}\p{M}\p{N}]*)$/u.exec(text) : null // but not in web addresses
    const start = found ? $from.pos - (found[2]?.length ?? 0) - 1 : undefined
    if (start !== this.#closedAt) this.#closedAt = undefined
    if (!found || start === undefined || start === this.#closedAt) {
      if (this.trigger) this.#set(undefined)
      return
    }
    const isCommand = !/[^\s]/.test(found[1] ?? '')
    const { left, top, bottom } = view.coordsAtPos(start)
    this.#set({ from: start, to: $from.pos, word: found[2] ?? '', isCommand, place: { left, top, bottom } })
  }

  close = () => {
    this.#closedAt = this.trigger?.from
    this.#set(undefined)
  }

  run = (editor: Editor, command: BlockCommand | undefined) => {
    const { trigger } = this
    if (!trigger || !command) return
    this.#set(undefined)
    command.run(editor.chain().focus().deleteRange(trigger)).run()
  }

  /** Handles a key for the list. Returns false when the editor has to handle it. */
  handleKey(editor: Editor, { key, isComposing }: KeyboardEvent): boolean {
    const count = this.offered.length
    if (!count || isComposing) return false
    switch (key) {
      case 'ArrowDown':
      case 'ArrowUp':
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
    const isSame = trigger && trigger.from === this.trigger?.from && trigger.word === this.trigger.word
    if (isSame) return
    runInAction(() => {
      this.trigger = trigger
      this.chosen = trigger?.isCommand ? 0 : -1
    })
  }
}

export const SlashCommandExtension = Extension.create<{ commands: SlashCommands }>({
  name: 'slashCommand',
  priority: 1000, // handles keys before the blocks do
  addOptions: () => ({ commands: new SlashCommands() }),
  addProseMirrorPlugins() {
    const { editor } = this
    const { commands } = this.options
    return [
      new Plugin({
        view: () => ({ update: (view) => commands.update(view), destroy: commands.close }),
        props: {
          handleKeyDown: (_view, event) => commands.handleKey(editor, event),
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
