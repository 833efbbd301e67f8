// Applies changes of an open text that were made elsewhere: by another editor, a link from another program or a sync.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { ReplaceStep } from '@tiptap/pm/transform'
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
 * Applies the difference between two stored versions of the text to the editor. The caret, the focus and the text that
 * was typed since the older version are kept. Returns false when the difference was left out, because text was typed in
 * the same place. Throws when the editor doesn't support the newer version.
 */
export function applyOutsideChanges(
  editor: Editor,
  before: RichTextDocument,
  after: RichTextDocument,
): boolean {
  const { schema, state } = editor
  const parse = (content: RichTextDocument) => schema.nodeFromJSON(withoutIds(withoutEmptyTexts(content)))
  const [older, newer] = [before, after].map(parse) as [Node, Node]
  newer.check()
  const change = differenceOf(older, newer)
  if (!change) return true
  const typed = differenceOf(older, parse(state.doc.toJSON()))
  const isBehindTyped = typed !== undefined && change.start >= typed.oldEnd
  const isInTyped = typed !== undefined && !isBehindTyped && change.oldEnd > typed.start
  if (isInTyped) return false // Both have changed the same place. The text that is being typed is newer.
  const shift = isBehindTyped ? typed.newEnd - typed.oldEnd : 0
  const { tr } = state
  const slice = newer.slice(change.start, change.newEnd)
  // `tr.replace` fits a slice in as if it were pasted, and adds cells when the slice reaches from one cell into another.
  tr.step(new ReplaceStep(change.start + shift, change.oldEnd + shift, slice))
  // If nothing was typed here, the text is the same as the stored one and needs no saving.
  editor.view.dispatch(tr.setMeta('addToHistory', false).setMeta('preventUpdate', !typed))
  return true
}

function differenceOf(older: Node, newer: Node): Difference | undefined {
  const start = older.content.findDiffStart(newer.content)
  const ends = older.content.findDiffEnd(newer.content)
  if (start === null || !ends) return undefined
  // Where equal blocks follow each other, such as two empty lines, both searches include the same block.
  const overlap = Math.max(0, start - Math.min(ends.a, ends.b))
  return { start, oldEnd: ends.a + overlap, newEnd: ends.b + overlap }
}
