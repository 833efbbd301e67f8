import { Link } from '@tiptap/extension-link'
import { containsSentence } from '../../common/address-end'

/** A click selects the whole text of a link, so that the menu for selected text can change or open its address. */
export const Links = Link.extend({
  inclusive: false, // text that is typed after a link is not part of it
  addKeyboardShortcuts() {
    return {
      Escape: ({ editor }) => {
        const { empty, to } = editor.state.selection
        return !empty && editor.commands.setTextSelection(to)
      },
    }
  },
}).configure({
  openOnClick: false,
  enableClickSelection: true,
  defaultProtocol: 'https',
  shouldAutoLink: (address) => !containsSentence(address) && Link.options.shouldAutoLink(address),
})
