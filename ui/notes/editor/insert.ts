// Answers and passages that come into a note from beside it.

import type { Editor } from '@tiptap/core'
import { Fragment, type Node } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import type { InsertedContent, NoteQuote } from '../../common/events'
import { buildText, type RichTextNode } from '../../rich-text'

export const isAnswer = (
  inserted: InsertedContent,
): inserted is Extract<InsertedContent, { type: 'chat-message' }> => inserted.type === 'chat-message'

export const buildQuote = ({ id, text, fileId, fileName, sourceLabel }: NoteQuote): RichTextNode => ({
  type: 'quoteNode',
  attrs: { source: sourceLabel || fileName || null, sourceId: id ?? null, fileId: fileId ?? null },
  content: [{ type: 'paragraph', content: buildText(text ?? '') }],
})

/** Goes with a block that has no text: one types on in it, while the block alone would be selected and typed over. */
export const NEXT_LINE: RichTextNode = { type: 'paragraph' }

/** Behind the block in which the caret is, or instead of an empty one. The caret follows, to a new line at the end. */
export function insertBlocks({ view, schema }: Editor, blocks: RichTextNode[]) {
  if (!blocks.length) return
  const { tr, selection, doc } = view.state
  const current = selection.$from.index(0)
  const wanted = Math.max(current, 1) // the title stays
  const isFree = isEmptyParagraph(doc.maybeChild(wanted))
  const index = isFree ? wanted : current + 1
  const isLast = index + (isFree ? 1 : 0) >= doc.childCount
  const nodes = Fragment.from([
    ...blocks.map((block) => schema.nodeFromJSON(block)),
    ...(isLast ? [schema.node('paragraph')] : []),
  ])
  let start = 0
  for (let before = 0; before < index; before++) start += doc.child(before).nodeSize
  tr.replaceWith(start, isFree ? start + doc.child(index).nodeSize : start, nodes)
  // Never on a picture: what is pasted next would take its place.
  const isText = !nodes.lastChild?.isAtom
  tr.setSelection(Selection.near(tr.doc.resolve(start + nodes.size), isText ? -1 : 1))
  view.dispatch(tr.scrollIntoView())
}

const isEmptyParagraph = (node: Node | null) => node?.type.name === 'paragraph' && !node.childCount
