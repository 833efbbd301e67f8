import { InputRule } from '@tiptap/core'
import Typography from '@tiptap/extension-typography'
import type { EditorState } from '@tiptap/pm/state'
import { findFormulas } from '../../rich-text'
import { isTypingCode } from './typed-code'

/** The source of the rule that replaces each quotation mark which is not at the beginning of a word. */
const CLOSING_QUOTE = '"$'

/** Replaces quotes, arrows and the like while the user types, except in formulas and code. */
export const TextTypography = Typography.extend({
  addInputRules() {
    const { editor } = this
    return (this.parent?.() ?? []).map(
      ({ find, handler }) =>
        new InputRule({
          find,
          handler(typed) {
            const before = textBefore(typed.state, typed.range.from)
            if (isFormulaOpen(before) || isTypingCode(typed.state)) return null
            // Chinese has no space before a quotation, so its first mark would be a closing one.
            const isClosing = find instanceof RegExp && find.source === CLOSING_QUOTE
            if (isClosing && before.lastIndexOf('“') <= before.lastIndexOf('”')) return null
            const result = handler(typed)
            if (!typed.match[0].endsWith('\n')) return result
            // The key that ends a fraction may be Enter, which must still begin a new line or item.
            const { tr } = typed.state
            const end = tr.mapping.map(typed.range.to)
            editor.view.dispatch(tr.delete(end - 1, end))
            return null
          },
        }),
    )
  },
})

function textBefore({ doc }: EditorState, position: number): string {
  const { parent, parentOffset } = doc.resolve(position)
  return parent.textBetween(0, parentOffset, undefined, '\ufffc')
}

/** Whether the text would end with a formula if that was closed there. */
function isFormulaOpen(before: string): boolean {
  return ['x$', 'x$$'].some((end) => {
    const text = before + end
    const last = findFormulas(text).at(-1)
    return last !== undefined && last.index + last.source.length === text.length
  })
}
