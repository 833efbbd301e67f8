// Applies changes of an open text that were made elsewhere: by another editor, a link from another program or a sync.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { listDifferences } from '../../../base/list-differences'
import type { RichTextDocument } from '../../rich-text'
import { withoutIds } from './node-ids'
import { withoutEmptyTexts } from './stored-text'

/** A part of the older text, and of the newer one that replaces it. */
interface Difference {
  start: number
  end: number
  newStart: number
  newEnd: number
}

/**
 * Applies the differences between two stored versions of the text to the editor. The caret, the focus and the text that
 * was typed since the older version are kept. Returns false when the differences were left out, because text was typed in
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
  const typed = differencesOf(older, parse(state.doc.toJSON()))
  const { tr } = state
  for (const { start, end, newStart, newEnd } of differencesOf(older, newer).reverse()) {
    // Both have changed the same place. The text that is being typed is newer.
    if (typed.some((one) => start < one.end && end > one.start)) return false
    const shifts = typed.map((one) =>
      one.end <= start ? one.newEnd - one.newStart - (one.end - one.start) : 0,
    )
    const shift = shifts.reduce((sum, one) => sum + one, 0)
    const isCaretLine = isEmptyLineWithCaret(editor, start + shift) && end === start + EMPTY_LINE_SIZE
    // `tr.replace` fits a slice in as if it were pasted, and adds cells when the slice reaches from one cell into another.
    tr.step(
      new ReplaceStep(start + shift, (isCaretLine ? start : end) + shift, newer.slice(newStart, newEnd)),
    )
  }
  // Words that were inserted at the caret must not part the word that is being typed, nor become a part of the selection.
  const { selection } = state
  const end = tr.mapping.map(selection.to, -1)
  const resolve = (position: number) =>
    tr.doc.resolve(position === selection.to ? end : Math.min(tr.mapping.map(position), end))
  const [$anchor, $head] = [resolve(selection.anchor), resolve(selection.head)]
  if (selection instanceof TextSelection && $anchor.parent.inlineContent && $head.parent.inlineContent)
    tr.setSelection(new TextSelection($anchor, $head))
  // If nothing was typed here, the text is the same as the stored one and needs no saving.
  if (tr.docChanged)
    editor.view.dispatch(tr.setMeta('addToHistory', false).setMeta('preventUpdate', !typed.length))
  return true
}

const EMPTY_LINE_SIZE = 2

/** The user is about to write there. If somebody else has filled the line first, his text is put before it. */
function isEmptyLineWithCaret({ view, state }: Editor, position: number): boolean {
  const { $head } = state.selection
  return view.hasFocus() && $head.depth > 0 && !$head.parent.content.size && $head.before() === position
}

/**
 * Compares block by block, so that a paragraph that was added elsewhere never becomes a part of the one in which somebody
 * is typing.
 */
function differencesOf(older: Node, newer: Node, start = 0, newStart = 0): Difference[] {
  const differences: Difference[] = []
  const position = { start, newStart }
  let removed: Node[] = []
  let added: Node[] = []
  const addDifferences = () => {
    if (removed.length === added.length) {
      for (const [index, block] of removed.entries()) {
        const changed = added[index] as Node
        differences.push(...differencesInBlock(block, changed, position))
        position.start += block.nodeSize
        position.newStart += changed.nodeSize
      }
    } else {
      const before = { ...position }
      position.start += sizeOf(removed)
      position.newStart += sizeOf(added)
      differences.push({ ...before, end: position.start, newEnd: position.newStart })
    }
    removed = []
    added = []
  }
  for (const part of listDifferences([...older.children], [...newer.children], isEqual)) {
    if (part.removed) removed.push(...part.value)
    else if (part.added) added.push(...part.value)
    else {
      addDifferences()
      position.start += sizeOf(part.value)
      position.newStart += sizeOf(part.value)
    }
  }
  addDifferences()
  return differences
}

const isEqual = (one: Node, other: Node) => one.eq(other)

const sizeOf = (blocks: Node[]) => blocks.reduce((sum, { nodeSize }) => sum + nodeSize, 0)

function differencesInBlock(
  older: Node,
  newer: Node,
  { start, newStart }: Pick<Difference, 'start' | 'newStart'>,
): Difference[] {
  // Two people who fill the same empty line write two paragraphs.
  if (!older.content.size || !older.sameMarkup(newer))
    return [{ start, end: start + older.nodeSize, newStart, newEnd: newStart + newer.nodeSize }]
  if (!older.isTextblock) return differencesOf(older, newer, start + 1, newStart + 1)
  const from = older.content.findDiffStart(newer.content)
  const ends = older.content.findDiffEnd(newer.content)
  if (from === null || !ends) return []
  // In "aa" and "aaa", both searches include the same letters.
  const overlap = Math.max(0, from - Math.min(ends.a, ends.b))
  return [
    {
      start: start + 1 + from,
      end: start + 1 + ends.a + overlap,
      newStart: newStart + 1 + from,
      newEnd: newStart + 1 + ends.b + overlap,
    },
  ]
}
