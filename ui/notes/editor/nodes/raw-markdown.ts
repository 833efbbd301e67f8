import { Mark } from '@tiptap/core'

/** What a Markdown file has and the editor doesn't know, such as HTML and footnotes: it is shown as it is written there. */
export const RawMarkdown = Mark.create({
  name: 'rawMarkdown',
  parseHTML: () => [{ tag: 'span[data-type="raw-markdown"]' }],
  renderHTML: () => ['span', { 'data-type': 'raw-markdown', spellcheck: 'false' }, 0],
})
