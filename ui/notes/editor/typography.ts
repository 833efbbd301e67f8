import { InputRule } from '@tiptap/core'
import Typography from '@tiptap/extension-typography'
import type { EditorState } from '@tiptap/pm/state'
import { FORMULA } from '../../rich-text'

/** Replaces quotes, arrows and the like while the user types, except in formulas. */
export const TextTypography = Typography.extend({
  addInputRules() {
    const { editor } = this
    return (this.parent?.() ?? []).map(
      ({ find, handler }) =>
        new InputRule({
          find,
          handler(typed) {
            if (isFormulaOpen(typed.state, typed.range.from)) return null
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

/** Whether the text before the position would end with a formula if that was closed there. */
function isFormulaOpen({ doc }: EditorState, position: number): boolean {
  const { parent, parentOffset } = doc.resolve(position)
  const before = parent.textBetween(0, parentOffset, undefined, '\ufffc')
  return ['x$', 'x$$'].some((end) => {
    const text = before + end
    const last = [...text.matchAll(FORMULA)].at(-1)
    return last !== undefined && last.index + last[0].length === text.length
  })
}
