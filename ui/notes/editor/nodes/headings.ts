import { textblockTypeInputRule } from '@tiptap/core'
import Heading from '@tiptap/extension-heading'
import type { MarkdownMode } from '../../../rich-text'

/** A note's title is the only heading of the first level, so signs and levels are one apart, as they are in Markdown. */
const NoteHeadings = Heading.extend({
  addInputRules() {
    return [1, 2, 3].map((signs) =>
      textblockTypeInputRule({
        find: new RegExp(`^#{${signs}}\\s$`),
        type: this.type,
        getAttributes: { level: signs + 1 },
      }),
    )
  },
}).configure({ levels: [2, 3, 4, 5, 6] })

export const headingsByMode: Record<MarkdownMode, typeof Heading> = {
  note: NoteHeadings,
  'markdown-file': Heading,
}
