import { Link } from '@tiptap/extension-link'

/** A press selects the whole text of a link, beside which its address can then be changed or opened. */
export const Links = Link.extend({
  inclusive: false, // what one types behind it does not belong to it
  addKeyboardShortcuts() {
    return {
      Escape: ({ editor }) => {
        const { empty, to } = editor.state.selection
        return !empty && editor.commands.setTextSelection(to)
      },
    }
  },
}).configure({ openOnClick: false, enableClickSelection: true, defaultProtocol: 'https' })
