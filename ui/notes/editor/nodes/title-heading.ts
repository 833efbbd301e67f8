/*
 * Declares the title block and guards its place in two ways. The Enter shortcut puts a paragraph
 * behind the title, and a plugin corrects the document after transactions, whatever caused them.
 */
import { mergeAttributes, Node } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'

/** The title of the document: always there, always first, and never split. */
export const TitleHeading = Node.create({
  name: 'titleHeading',
  group: 'block',
  content: 'inline*',
  defining: true,

  addAttributes: () => ({
    level: { default: 1, rendered: false },
    class: { default: 'title-heading', renderHTML: () => ({ class: 'title-heading' }) },
    'data-type': { default: 'titleHeading', renderHTML: () => ({ 'data-type': 'titleHeading' }) },
    'data-empty-text': { default: 'New Page' },
  }),

  // Ranks above the default priority of 50, so that no ordinary rule for h1 takes the title first.
  parseHTML: () => [{ tag: 'h1[data-type="titleHeading"]', priority: 60 }],
  renderHTML: ({ HTMLAttributes }) => ['h1', mergeAttributes(HTMLAttributes), 0],

  addKeyboardShortcuts() {
    return {
      Enter: ({ editor }) => {
        const { $from } = editor.state.selection
        if ($from.parent.type !== this.type) return false
        return editor.commands.command(({ state, tr, dispatch }) => {
          const after = $from.after()
          const paragraph = state.schema.nodes.paragraph?.create()
          if (!paragraph) return false
          tr.insert(after, paragraph)
          // With the title "T", after is 3 and the caret goes to 4, inside the new paragraph.
          tr.setSelection(TextSelection.create(tr.doc, after + 1)).scrollIntoView()
          dispatch?.(tr)
          return true
        })
      },
    }
  },

  addProseMirrorPlugins() {
    return [
      new Plugin({
        appendTransaction: (_transactions, _before, { doc, tr, schema }) => {
          if (doc.firstChild?.type !== this.type) tr.insert(0, this.type.create())
          // A title that was pasted from another note becomes a heading.
          tr.doc.forEach(({ type }, position, index) => {
            // Changing the type leaves sizes alone, so the positions of the loop stay valid.
            if (type === this.type && index > 0)
              tr.setNodeMarkup(position, schema.nodes.heading, { level: 2 })
          })
          // Null ends the rounds in which ProseMirror asks plugins for further changes.
          return tr.docChanged ? tr : null
        },
      }),
    ]
  },
})
