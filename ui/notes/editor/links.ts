import { Link } from '@tiptap/extension-link'
import { containsSentence } from '../../common/address-end'

/** Matches names of files whose extension is also a top-level domain. */
const FILE_NAME = /^(?!www\.)[^/:@]+\.(?:java|md|mov|ps|py|rs|sh|zip)$/i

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
  shouldAutoLink: (address) =>
    !containsSentence(address) && !FILE_NAME.test(address) && Link.options.shouldAutoLink(address),
})
