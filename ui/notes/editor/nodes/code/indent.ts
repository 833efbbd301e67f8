import type { Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'

const FOCUS_MODE_MS = 2000 // The editor for long code has the same rule and time.

/** The Tab key indents code. After Escape, it moves the focus out of the code instead. */
export function indentKeys(editor: Editor) {
  let lastEscape = 0
  const press = (change: (tr: Transaction) => void) => () => {
    const { state, view } = editor
    if (!state.selection.$from.parent.type.spec.code || Date.now() - lastEscape < FOCUS_MODE_MS) return false
    const { tr } = state
    change(tr)
    view.dispatch(tr.scrollIntoView())
    return true
  }
  return {
    Tab: press(indent),
    'Shift-Tab': press(outdent),
    Escape() {
      lastEscape = Date.now()
      return false
    },
  }
}

/** Returns the indent that the code itself uses, or two blanks. */
const indentOf = (code: string) => /^(?:\t| {2,8})(?=\S)/m.exec(code)?.[0] ?? '  '

function indent(tr: Transaction) {
  const { empty, from, $from } = tr.selection
  const unit = indentOf($from.parent.textContent)
  if (empty) tr.insertText(unit, from)
  else for (const start of lineStarts(tr)) tr.insertText(unit, start)
}

function outdent(tr: Transaction) {
  const { $from } = tr.selection
  const code = $from.parent.textContent
  for (const start of lineStarts(tr)) {
    const [space = ''] = /^(?:\t| +)/.exec(code.slice(start - $from.start())) ?? []
    tr.delete(start, start + Math.min(space.length, indentOf(code).length))
  }
}

/** Returns where the selected lines start, the last one first, because a change moves all positions behind it. */
function lineStarts({ selection: { $from, $to } }: Transaction): number[] {
  const code = $from.parent.textContent
  const starts: number[] = []
  let line = code.lastIndexOf('\n', Math.min($to.pos - $from.start(), code.length) - 1)
  while (line >= 0 && $from.start() + line >= $from.pos) {
    starts.push($from.start() + line + 1)
    line = line ? code.lastIndexOf('\n', line - 1) : -1
  }
  return [...starts, $from.start() + line + 1]
}
