import type { EditorState } from '@tiptap/pm/state'

/** A backtick behind a letter or a digit is an apostrophe, and one in front of a space a sign by itself. */
const OPENING = '(?<![\\p{Script=Latin}\\p{Script=Cyrillic}\\d`])`(?!\\s)'
const CLOSED_CODE = new RegExp(`${OPENING}[^\`]+\``, 'gu')
const OPEN_CODE = new RegExp(`${OPENING}[^\`]*$`, 'u')

/** Whether the last typed sign is part of code, in which signs must stay as they are, also before the code is closed. */
export function isTypingCode({ selection: { $from } }: EditorState): boolean {
  const before = $from.parent.textBetween(0, $from.parentOffset, undefined, '\ufffc')
  return OPEN_CODE.test(before.replace(CLOSED_CODE, '')) || $from.marks().some(({ type }) => type.spec.code)
}
