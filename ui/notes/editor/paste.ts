// Inserts text that is pasted or dropped: Markdown, formatted text and plain text.
import { type Editor, Extension } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { NodeSelection, Plugin, Selection } from '@tiptap/pm/state'
import { looksLikeMarkdownContent, type MarkdownMode, parseMarkdownToRichTextFragment } from '../../rich-text'
import { insertBlocks } from './insert'
import { buildWordLists, hasWordLists } from './word-lists'

/** Moves the caret behind a pasted picture. It would stay selected, and the next key or paste would replace it. */
export const CaretAfterPictures = Extension.create({
  name: 'caretBehindPictures',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { selection, tr }) {
        // A later transaction may add the last line, into which the caret moves. So this also looks at appended ones.
        const isPasted = transactions.some((one) =>
          (one.getMeta('appendedTransaction') ?? one).getMeta('paste'),
        )
        if (!isPasted || !(selection instanceof NodeSelection)) return null
        return tr.setSelection(Selection.near(selection.$to))
      },
    }),
  ],
})

/** Whether the text was copied in this editor. It is then pasted unchanged. */
const isOwn = (html: string) => html.includes('data-pm-slice')

/** Matches what says more than the plain text: elements, and the white space of code. */
const MARKUP = /<(?:a|b|blockquote|code|em|h[1-6]|i|img|li|pre|strong|table)[\s>]|white-space:\s*pre\s*[;"]/i

/** Matches what a browser copies from a tab with a text file. Unlike code, its lines are wrapped. */
const TEXT_FILE = /<pre\s[^>]*white-space:\s*pre-wrap[^>]*>[^<]*<\/pre>/i

/** Whether the text must not be read as Markdown, since its lines only happen to begin like it. */
function hasOwnMarkup(data: DataTransfer, html: string): boolean {
  const [, language] = /"mode":"([^"]+)"/.exec(data.getData('vscode-editor-data')) ?? []
  if (language) return !['markdown', 'plaintext'].includes(language)
  return hasWordLists(html) || MARKUP.test(html.replace(TEXT_FILE, ''))
}

/** Inserts the text. Returns false when the editor has to insert the data in its usual way. */
export function pasteText(editor: Editor, data: DataTransfer, mode: MarkdownMode = 'note'): boolean {
  const text = data.getData('text/plain')
  const html = data.getData('text/html')
  if (!text || isOwn(html)) return false
  const { $from } = editor.state.selection
  if ($from.parent.type.spec.code) return insertPlain(editor, text)
  if (!hasOwnMarkup(data, html) && looksLikeMarkdownContent(text) && insertMarkdown(editor, text, mode))
    return true
  return html ? false : insertPlain(editor, text)
}

function insertPlain({ view }: Editor, text: string): boolean {
  const isTitle = view.state.selection.$from.parent.type.name === 'titleHeading'
  const lines = isTitle ? text.trim().replace(/\s*[\r\n]\s*/g, ' ') : text.replace(/\r\n?/g, '\n')
  view.dispatch(view.state.tr.insertText(lines).scrollIntoView())
  return true
}

function insertMarkdown(editor: Editor, text: string, mode: MarkdownMode): boolean {
  const { view, schema } = editor
  try {
    const blocks = parseMarkdownToRichTextFragment(text, { mode })
    const nodes = blocks.map((block) => schema.nodeFromJSON(block))
    for (const node of nodes) node.check()
    if (!nodes.length) return false
    if (view.state.selection.$from.parent.type.name === 'titleHeading') insertBlocks(editor, blocks)
    else view.dispatch(view.state.tr.replaceSelection(new Slice(Fragment.from(nodes), 0, 0)).scrollIntoView())
    return true
  } catch (error) {
    console.error('Failed to insert markdown content:', error)
    return false
  }
}

/**
 * Removes colours and fonts, which suit only the page of their origin: text could be illegible in the dark theme. In a note,
 * headings move one level down if the page has its own title, as they do in pasted Markdown.
 */
export function adaptForeignMarkup(html: string, mode: MarkdownMode = 'note'): string {
  if (isOwn(html)) return html
  const page = new DOMParser().parseFromString(html, 'text/html')
  buildWordLists(page)
  if (mode === 'note' && page.querySelector('h1')) lowerHeadings(page)
  // A page doesn't show the line ending at the end of code. The editor would show an empty line.
  for (const { lastChild } of page.querySelectorAll('pre, pre code'))
    if (lastChild instanceof Text) lastChild.data = lastChild.data.replace(/\n$/, '')
  for (const element of page.querySelectorAll<HTMLElement>('[style]')) {
    for (const property of ['color', 'background', 'background-color', 'font-size', 'font-family'])
      element.style.removeProperty(property)
  }
  return page.body.innerHTML
}

function lowerHeadings(page: Document) {
  for (const heading of page.querySelectorAll('h1, h2, h3, h4, h5')) {
    const lower = page.createElement(`h${Number(heading.localName.slice(1)) + 1}`)
    lower.append(...heading.childNodes)
    heading.replaceWith(lower)
  }
}
