// An editor inside the editor for long code, such as a JSON file of some megabytes. It draws only the visible lines.
import { defaultKeymap, indentWithTab } from '@codemirror/commands'
import { EditorState } from '@codemirror/state'
import {
  EditorView as CodeEditor,
  type Command,
  Decoration,
  type DecorationSet,
  drawSelection,
  type KeyBinding,
  keymap,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view'
import type { Editor, NodeViewRendererProps } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Selection, TextSelection } from '@tiptap/pm/state'
import type { NodeView } from '@tiptap/pm/view'
import { ReactRenderer } from '@tiptap/react'
import { CodeHead, type CodeHeadProps } from './code-head'
import { colorCode } from './highlight'

export class LongCode implements NodeView {
  readonly dom = document.createElement('div')
  readonly #editor: Editor
  readonly #positionOf: NodeViewRendererProps['getPos']
  readonly #head: ReactRenderer
  readonly #code: CodeEditor
  #node: Node
  /** True while one of the two editors applies a change of the other, which must not be sent back. */
  #isSyncing = false

  constructor({ node, editor, getPos }: NodeViewRendererProps, className: string) {
    this.#node = node
    this.#editor = editor
    this.#positionOf = getPos
    this.#head = new ReactRenderer(CodeHead, {
      editor,
      props: {
        node,
        isEditable: editor.isEditable,
        onChooseLanguage: this.#setLanguage,
      } satisfies CodeHeadProps,
    })
    this.#code = new CodeEditor({
      doc: node.textContent,
      extensions: [
        EditorState.lineSeparator.of('\n'), // Keeps other line ends, so that both editors count the same characters.
        EditorState.readOnly.of(!editor.isEditable),
        keymap.of([...this.#keys, indentWithTab, ...defaultKeymap]),
        drawSelection(),
        visibleColors(() => this.#node.attrs.language),
        CodeEditor.updateListener.of((update) => this.#sendChanges(update)),
        CodeEditor.contentAttributes.of({ spellcheck: 'false' }),
      ],
    })
    this.dom.className = className
    this.dom.append(this.#head.element, this.#code.dom)
  }

  update(node: Node): boolean {
    // Code that has become short keeps this view, or the caret would be lost.
    if (node.type !== this.#node.type) return false
    this.#node = node
    this.#head.updateProps({ node })
    const isSame = this.#isSyncing && node.content.size === this.#code.state.doc.length
    if (!isSame) this.#applySync(() => this.#code.dispatch({ changes: changesTo(node, this.#code) }))
    return true
  }

  setSelection(anchor: number, head: number) {
    this.#code.focus()
    this.#applySync(() => this.#code.dispatch({ selection: { anchor, head } }))
  }

  selectNode() {
    this.#code.focus()
  }

  stopEvent = () => true
  ignoreMutation = () => true

  destroy() {
    this.#head.destroy()
    this.#code.destroy()
  }

  /** The outer editor keeps all undo steps. The arrow keys move the caret out of the code at its edges. */
  get #keys(): KeyBinding[] {
    const editor = this.#editor
    // The library's `commands` belong to the text at the time when they are read, so each key reads them anew.
    const undo = () => editor.commands.undo()
    const redo = () => editor.commands.redo()
    return [
      { key: 'Mod-z', run: undo, shift: redo },
      { key: 'Mod-y', run: redo },
      { key: 'ArrowUp', run: this.#leaveAt(-1) },
      { key: 'ArrowLeft', run: this.#leaveAt(-1) },
      { key: 'ArrowDown', run: this.#leaveAt(1) },
      { key: 'ArrowRight', run: this.#leaveAt(1) },
    ]
  }

  #leaveAt =
    (direction: 1 | -1): Command =>
    ({ state }) => {
      const { main } = state.selection
      const position = this.#positionOf()
      if (!main.empty || main.head !== (direction > 0 ? state.doc.length : 0) || position === undefined)
        return false
      const { view } = this.#editor
      const edge = view.state.doc.resolve(direction > 0 ? position + this.#node.nodeSize : position)
      view.dispatch(view.state.tr.setSelection(Selection.near(edge, direction)).scrollIntoView())
      view.focus()
      return true
    }

  #setLanguage = (language: string) => {
    const position = this.#positionOf()
    const { view } = this.#editor
    if (position !== undefined) view.dispatch(view.state.tr.setNodeAttribute(position, 'language', language))
  }

  #sendChanges({ changes, docChanged, selectionSet, state }: ViewUpdate) {
    const position = this.#positionOf()
    if (this.#isSyncing || position === undefined || !(docChanged || selectionSet)) return
    const { view } = this.#editor
    const { tr, schema } = view.state
    const start = position + 1
    // The positions of each change refer to the text after the previous changes.
    changes.iterChanges((from, to, newFrom, _newTo, inserted) => {
      const text = inserted.toString()
      tr.replaceWith(start + newFrom, start + newFrom + to - from, text ? schema.text(text) : [])
    })
    const { anchor, head } = state.selection.main
    tr.setSelection(TextSelection.create(tr.doc, start + anchor, start + head))
    this.#applySync(() => view.dispatch(tr))
  }

  #applySync(change: () => void) {
    this.#isSyncing = true
    change()
    this.#isSyncing = false
  }
}

/** Returns only the part that differs, so that the caret and the scroll position stay. */
function changesTo(node: Node, { state }: CodeEditor) {
  const [before, after] = [state.doc.toString(), node.textContent]
  let start = 0
  while (start < before.length && before[start] === after[start]) start++
  let end = 0
  const most = Math.min(before.length, after.length) - start
  while (end < most && before.at(-1 - end) === after.at(-1 - end)) end++
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) }
}

const MAX_COLORED_CHARS = 20_000 // A single visible line may be very long.

const visibleColors = (languageOf: () => unknown) =>
  ViewPlugin.define(
    (view) => {
      const plugin = {
        colors: colorsOf(view, languageOf()),
        language: languageOf(),
        update({ view, docChanged, viewportChanged }: ViewUpdate) {
          if (!docChanged && !viewportChanged && plugin.language === languageOf()) return
          plugin.language = languageOf()
          plugin.colors = colorsOf(view, plugin.language)
        },
      }
      return plugin
    },
    { decorations: ({ colors }) => colors },
  )

function colorsOf({ visibleRanges, state }: CodeEditor, language: unknown): DecorationSet {
  const marks = visibleRanges.flatMap(({ from, to }) =>
    colorCode(state.sliceDoc(from, Math.min(to, from + MAX_COLORED_CHARS)), String(language)).map((part) =>
      Decoration.mark({ class: part.className }).range(from + part.from, from + part.to),
    ),
  )
  return Decoration.set(marks)
}
