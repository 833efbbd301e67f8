// The syntax colours of short code. A block is coloured when it comes near the view, and again when it changes.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { changedPlaces } from '../../changed-places'
import { colorCode, isLongCode } from './highlight'

/**
 * Names both the plugin's state and the meta entry that carries a position to it.
 */
const key = new PluginKey<DecorationSet>('codeColors')

/** Colours the block at the position. */
export function showCodeColors({ state, dispatch }: EditorView, position: number) {
  // This transaction changes no text. It only takes the position to apply below.
  dispatch(state.tr.setMeta(key, position))
}

export const CodeColors = Extension.create({
  name: 'codeColors',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: () => DecorationSet.empty,
        apply(transaction, before, _old, { doc }) {
          const shown = transaction.getMeta(key) as number | undefined
          // One position is enough, because color redoes the whole block that it touches.
          if (shown !== undefined) return color(doc, before, { from: shown, to: shown + 1 })
          if (!transaction.docChanged) return before
          // The old colours must move first, since color works with positions in the new document.
          const moved = before.map(transaction.mapping, doc)
          return changedPlaces(transaction).reduce((colors, place) => color(doc, colors, place), moved)
        },
      },
      props: { decorations: (state) => key.getState(state) },
    }),
  ],
})

function color(doc: Node, before: DecorationSet, { from, to }: { from: number; to: number }): DecorationSet {
  let colors = before
  doc.nodesBetween(from, Math.min(to, doc.content.size), (node, position) => {
    if (!node.type.spec.code) return !node.isTextblock
    // The text begins one position inside the block. For a block at 10, a part from 0 to 5 covers
    // 11 to 16.
    const start = position + 1
    // A block that has grown too long gets no parts, and so loses its old colours below.
    const parts = isLongCode(node) ? [] : colorCode(node.textContent, String(node.attrs.language))
    const fresh = parts.map(({ from, to, className }) =>
      Decoration.inline(start + from, start + to, { class: className }),
    )
    // Removing before adding keeps colours from piling up. Neighbouring blocks keep theirs,
    // because their text lies outside this range.
    colors = colors.remove(colors.find(position, position + node.nodeSize)).add(doc, fresh)
    return false
  })
  return colors
}
