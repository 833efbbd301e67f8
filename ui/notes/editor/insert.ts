// Inserts answers of the chat and passages of documents into a note.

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

/**
 * To be inserted after a block without text, so that the caret has a place. Otherwise the block would be selected, and
 * typing would replace it.
 */
export const NEXT_LINE: RichTextNode = { type: 'paragraph' }

/** Inserts the blocks after the one with the caret, or instead of it if it is empty. The caret moves to their end. */
export function insertBlocks({ view, schema }: Editor, blocks: RichTextNode[]) {
  if (!blocks.length) return
  const { tr, selection, doc } = view.state
  const current = selection.$from.index(0)
  const target = Math.max(current, 1) // the title stays
  const isFree = isEmptyParagraph(doc.maybeChild(target))
  const index = isFree ? target : current + 1
  const isLast = index + (isFree ? 1 : 0) >= doc.childCount
  const nodes = Fragment.from([
    ...blocks.map((block) => schema.nodeFromJSON(block)),
    ...(isLast ? [schema.node('paragraph')] : []),
  ])
  let start = 0
  for (let before = 0; before < index; before++) start += doc.child(before).nodeSize
  tr.replaceWith(start, isFree ? start + doc.child(index).nodeSize : start, nodes)
  // The caret must not select a picture, or the next paste would replace it.
  const isText = !nodes.lastChild?.isAtom
  tr.setSelection(Selection.near(tr.doc.resolve(start + nodes.size), isText ? -1 : 1))
  view.dispatch(tr.scrollIntoView())
}

const isEmptyParagraph = (node: Node | null) => node?.type.name === 'paragraph' && !node.childCount
