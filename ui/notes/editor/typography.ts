import { InputRule } from '@tiptap/core'
import Typography from '@tiptap/extension-typography'
import type { EditorState } from '@tiptap/pm/state'

/** Replaces quotes, arrows and the like while the user types, except in formulas. */
export const TextTypography = Typography.extend({
  addInputRules() {
    return (this.parent?.() ?? []).map(
      ({ find, handler }) =>
        new InputRule({
          find,
          handler: (typed) => (isFormulaOpen(typed.state, typed.range.from) ? null : handler(typed)),
        }),
    )
  },
})

function isFormulaOpen({ doc }: EditorState, position: number): boolean {
  const { parent, parentOffset } = doc.resolve(position)
  return parent.textBetween(0, parentOffset, undefined, '\ufffc').split('$').length % 2 === 0
}
