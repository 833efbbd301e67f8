import { Mark } from '@tiptap/core'

/** Source text of a Markdown file that the editor doesn't support otherwise, such as HTML and footnotes. */
export const RawMarkdown = Mark.create({
  name: 'rawMarkdown',
  parseHTML: () => [{ tag: 'span[data-type="raw-markdown"]' }],
  renderHTML: () => ['span', { 'data-type': 'raw-markdown', spellcheck: 'false' }, 0],
})
