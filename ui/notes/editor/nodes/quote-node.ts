/*
 * Declares a block that wraps other blocks and keeps in its attributes where they came from. The
 * attributes are read from data attributes and written back by renderHTML, so the reference
 * survives a round trip through HTML. In the editor a node view takes the place of that markup,
 * with a button that hands the ids to onSelect.
 */
import { Node } from '@tiptap/core'

interface QuoteOptions {
  /** Opens the document at the quoted passage. */
  onSelect(sourceId: string, fileId: string): void
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    quoteNode: { toggleQuote: () => ReturnType }
  }
}

const SOURCE_COLOR = '#888888'

/**
 * The fallback serves twice: for nodes created without the attribute and for elements that lack
 * it.
 */
const fromAttribute = (name: string, fallback: string | null = null) => ({
  default: fallback,
  parseHTML: (element: HTMLElement) => element.getAttribute(name) ?? fallback,
})

/** A passage from a document, with a link back to it. */
export const QuoteNodeExtension = Node.create<QuoteOptions>({
  name: 'quoteNode',
  group: 'block',
  content: 'block+',
  defining: true,
  draggable: true,

  addOptions: () => ({ onSelect() {} }),

  addAttributes: () => ({
    source: fromAttribute('data-source'),
    sourceId: fromAttribute('data-source-id'),
    fileId: fromAttribute('data-file-id'),
    sourceColor: fromAttribute('data-source-color', SOURCE_COLOR),
  }),

  // Only the blockquote is read as content. Otherwise the text of the cite element would become
  // part of the passage.
  parseHTML: () => [{ tag: 'div.note-quote-node', contentElement: 'blockquote' }],

  renderHTML({ node }) {
    const { source, sourceId, fileId, sourceColor } = node.attrs as Record<string, string | null>
    const attributes = {
      class: 'note-quote-node',
      'data-source': source,
      'data-source-id': sourceId,
      'data-file-id': fileId,
      'data-source-color': sourceColor,
    }
    return ['div', attributes, ['blockquote', 0], ...(source ? [['cite', source]] : [])]
  },

  addCommands() {
    return {
      toggleQuote:
        () =>
        ({ commands }) =>
          commands.toggleWrap(this.name),
    }
  },

  addKeyboardShortcuts() {
    return { 'Mod-Shift-q': () => this.editor.commands.toggleQuote() }
  },

  addNodeView() {
    // There is no update method, so ProseMirror builds the view again when attributes change, and
    // the listener never keeps old ids.
    return ({ node }) => {
      const { source, sourceId, fileId } = node.attrs as Record<string, string | null>
      const dom = document.createElement('div')
      dom.className = 'note-quote-node'
      const contentDOM = dom.appendChild(document.createElement('blockquote'))
      if (source) {
        const link = dom.appendChild(document.createElement('button'))
        link.type = 'button'
        link.className = 'note-quote-source'
        // Keeps the caret out of the button, which is no part of the content.
        link.contentEditable = 'false'
        link.textContent = source
        link.addEventListener('click', () => this.options.onSelect(sourceId ?? '', fileId ?? ''))
      }
      return { dom, contentDOM }
    }
  },
})
