// What somebody else changes in a text that is open: another editor, a link from another program, a sync.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { RichTextDocument } from '../../rich-text'
import { withoutIds } from './node-ids'
import { withoutEmptyTexts } from './stored-text'

interface Difference {
  start: number
  /** The end of the replaced part in the older text. */
  oldEnd: number
  newEnd: number
}

/**
 * Brings into the editor what differs between two stored versions of its text. Caret, focus and what has been typed since
 * the older one stay. Throws when the editor cannot hold the newer one.
 */
export function takeInChanges(editor: Editor, before: RichTextDocument, after: RichTextDocument) {
  const { schema, state } = editor
  const parse = (content: RichTextDocument) => schema.nodeFromJSON(withoutIds(withoutEmptyTexts(content)))
  const [older, newer] = [before, after].map(parse) as [Node, Node]
  newer.check()
  const change = differenceOf(older, newer)
  if (!change) return
  const typed = differenceOf(older, parse(state.doc.toJSON()))
  const isBehindTyped = typed !== undefined && change.start >= typed.oldEnd
  const isInTyped = typed !== undefined && !isBehindTyped && change.oldEnd > typed.start
  if (isInTyped) return // Where both have changed the same place, what is being typed comes later.
  const shift = isBehindTyped ? typed.newEnd - typed.oldEnd : 0
  const { tr } = state
  tr.replace(change.start + shift, change.oldEnd + shift, newer.slice(change.start, change.newEnd))
  // Without new words of its own the text is as it is stored.
  editor.view.dispatch(tr.setMeta('addToHistory', false).setMeta('preventUpdate', !typed))
}

function differenceOf(older: Node, newer: Node): Difference | undefined {
  const start = older.content.findDiffStart(newer.content)
  const ends = older.content.findDiffEnd(newer.content)
  if (start === null || !ends) return undefined
  // Of equal neighbours, as two empty lines, both searches count one.
  const overlap = Math.max(0, start - Math.min(ends.a, ends.b))
  return { start, oldEnd: ends.a + overlap, newEnd: ends.b + overlap }
}
