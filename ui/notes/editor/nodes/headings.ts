import { textblockTypeInputRule } from '@tiptap/core'
import Heading from '@tiptap/extension-heading'
import type { MarkdownMode } from '../../../rich-text'

/** The title of a note is its only heading of level 1, so "#" makes a heading of level 2. */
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
