// Wraps quoted text in inline elements, because the marker colour must follow each line. Paragraphs themselves are
// blocks.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

const key = new PluginKey<DecorationSet>('quoteMarks')

const QUOTES = ['blockquote', 'quoteNode']

export const QuoteMarks = Extension.create({
  name: 'quoteMarks',
  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: (_config, { doc }) => mark(doc),
        // The set is built anew from the whole document after a change. Other transactions, such
        // as a moved caret, keep the old set, whose positions still fit.
        apply: ({ docChanged }, before, _old, { doc }) => (docChanged ? mark(doc) : before),
      },
      props: { decorations: (state) => key.getState(state) },
    }),
  ],
})

function mark(doc: Node) {
  const marks: Decoration[] = []
  doc.forEach((block, start) => {
    if (!QUOTES.includes(block.type.name)) return
    block.forEach((child, offset) => {
      // One step enters the quote and one enters the child. In a quote at 3, the text of the first
      // paragraph thus begins at 5.
      const from = start + 2 + offset
      // Lists and other nested blocks get no mark.
      if (child.isTextblock)
        marks.push(Decoration.inline(from, from + child.content.size, { class: 'quoted' }))
    })
  })
  return DecorationSet.create(doc, marks)
}
