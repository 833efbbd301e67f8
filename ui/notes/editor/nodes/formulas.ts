// Formulas are plain text in the document. The editor shows them rendered, except where the caret is.
import { Extension } from '@tiptap/core'
import type { Node as TextNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import katex from 'katex'
import 'katex/dist/katex.min.css'
import { findFormulas } from '../../../rich-text'
import { BlocksInSight } from '../blocks-in-sight'
import { changedPlaces } from '../changed-places'

interface Formula {
  from: number
  to: number
  source: string
  isDisplayed: boolean
}

interface Drawn {
  formulas: DecorationSet
  /** The selection for which they were drawn. */
  caret: { from: number; to: number }
}

const key = new PluginKey<Drawn>('formulas')

export const Mathematics = Extension.create({
  name: 'Mathematics',
  addProseMirrorPlugins() {
    const sight = new BlocksInSight()
    return [
      new Plugin<Drawn>({
        key,
        state: {
          init: (_config, state) => ({
            formulas: draw(state, DecorationSet.empty, [{ from: 0, to: state.doc.content.size }], sight),
            caret: caretOf(state),
          }),
          apply: (transaction, before, _old, state) => redraw(transaction, before, state, sight),
        },
        props: { decorations: (state) => key.getState(state)?.formulas },
        view: () => ({ destroy: () => sight.dispose() }),
      }),
    ]
  },
})

const caretOf = ({ selection: { from, to } }: EditorState) => ({ from, to })

/** Updates only the paragraphs that have changed and those that the caret has left or entered: notes may be long. */
function redraw(transaction: Transaction, before: Drawn, state: EditorState, sight: BlocksInSight): Drawn {
  const caret = caretOf(state)
  const isMoved = caret.from !== before.caret.from || caret.to !== before.caret.to
  if (!transaction.docChanged && !isMoved) return before
  const { mapping } = transaction
  // The source of a formula is shown only while the selection lies inside it, so the beginning of the selection is
  // enough.
  const ends = [mapping.map(before.caret.from, -1), caret.from].map((at) => ({ from: at, to: at }))
  const places = [...ends, ...changedPlaces(transaction)]
  return { formulas: draw(state, before.formulas.map(mapping, transaction.doc), places, sight), caret }
}

function draw(
  state: EditorState,
  drawn: DecorationSet,
  places: { from: number; to: number }[],
  sight: BlocksInSight,
) {
  const seen = new Set<number>()
  let set = drawn
  for (const { from, to } of places) {
    const end = Math.min(to, state.doc.content.size)
    state.doc.nodesBetween(Math.min(from, end), end, (node, position) => {
      if (!node.isTextblock) return true
      if (seen.has(position)) return false
      seen.add(position)
      const stale = set.find(position, position + node.nodeSize)
      const fresh = node.type.spec.code
        ? []
        : formulasIn(node, position + 1).flatMap((one) => show(one, state, sight))
      if (stale.length) set = set.remove(stale)
      if (fresh.length) set = set.add(state.doc, fresh)
      return false
    })
  }
  return set
}

/**
 * Replaces nodes without text, and code, which may contain many dollar signs. Line breaks are part of a formula: the editor
 * makes nodes of them when text beside them is typed.
 */
const BLANK = '\ufffc'

function formulasIn(block: TextNode, start: number): Formula[] {
  let text = ''
  block.forEach((child) => {
    const isCode = child.marks.some(({ type }) => type.spec.code)
    if (child.type.name === 'hardBreak') text += '\n'
    else text += child.isText && !isCode ? child.text : BLANK.repeat(child.nodeSize)
  })
  return findFormulas(text).flatMap(({ index, source: all }) => {
    if (all.includes(BLANK)) return []
    const isDisplayed = all.startsWith('$$')
    const source = isDisplayed ? all.slice(2, -2) : all.slice(1, -1)
    const from = start + index
    return { from, to: from + all.length, source, isDisplayed }
  })
}

function show(formula: Formula, { selection }: EditorState, sight: BlocksInSight): Decoration[] {
  const { from, to, source, isDisplayed } = formula
  const isEdited = selection.from >= from && selection.to <= to
  if (isEdited) return [Decoration.inline(from, to, { class: 'formula-source' })]
  return [
    Decoration.inline(from, to, { class: 'formula-hidden' }),
    Decoration.widget(from, (view, position) => render(formula, view, position, sight), {
      key: `${isDisplayed}${source}`,
      side: -1,
    }),
  ]
}

function render(
  { source, isDisplayed }: Formula,
  view: EditorView,
  position: () => number | undefined,
  sight: BlocksInSight,
) {
  const element = document.createElement('span')
  element.className = isDisplayed ? 'formula formula-displayed' : 'formula'
  element.contentEditable = 'false'
  element.textContent = source
  sight.whenInSight(element, () => {
    try {
      katex.render(source, element, { displayMode: isDisplayed })
    } catch {
      element.textContent = source // not a valid formula, for example while it is being typed
    }
  })
  element.addEventListener('mousedown', (event) => {
    const at = position()
    if (at === undefined || !view.editable) return
    event.preventDefault()
    view.focus()
    const { tr } = view.state
    // Between two dollar signs, the first typed letter would end the formula.
    const beforeSource = (isDisplayed ? 2 : 1) + source.search(/\S|$/)
    view.dispatch(tr.setSelection(TextSelection.create(tr.doc, at + beforeSource)))
  })
  return element
}
