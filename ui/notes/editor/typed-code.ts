import type { EditorState } from '@tiptap/pm/state'

/** Matches code without its second backtick. A backtick behind a Latin letter is an apostrophe. */
const OPEN_CODE = /(?<![\p{Script=Latin}`])`[^`]*$/u

/** Whether the last typed sign is part of code, in which signs must stay as they are, also before the code is closed. */
export function isTypingCode({ selection: { $from } }: EditorState): boolean {
  const before = $from.parent.textBetween(0, $from.parentOffset, undefined, '\ufffc')
  return OPEN_CODE.test(before) || $from.marks().some(({ type }) => type.spec.code)
}
