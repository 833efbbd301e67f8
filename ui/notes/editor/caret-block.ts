import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

/**
 * Marks the block that holds the caret, so that the style sheet always lays it out. Other blocks are laid out only when
 * they are in sight, which for a new one the browser decides a frame later; a key typed before that misplaces the caret.
 */
export const CaretBlock = Extension.create({
  name: 'caretBlock',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        decorations({ doc, selection: { $head } }) {
          if (!$head.depth) return null
          const mark = Decoration.node($head.before(1), $head.after(1), { class: 'has-caret' })
          return DecorationSet.create(doc, [mark])
        },
      },
    }),
  ],
})
