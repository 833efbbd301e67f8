// Notes and edited text files are kept as documents of the rich-text editor: trees of nodes.
import type { RichTextDocument, RichTextNode } from '../common/rich-text-types'
import type { NoteData } from '../common/types'
import { CONTENTFUL_RICH_TEXT_NODE_TYPES } from './kinds'

export type { RichTextDocument, RichTextNode }

export const UNTITLED = 'Untitled'

/** Titles that the user has not chosen. */
export const DEFAULT_NOTE_TITLES = ['', UNTITLED]

export const buildTitleHeading = (title: string): RichTextNode => ({
  type: 'titleHeading',
  attrs: { level: 1 },
  content: buildText(title),
})

export const buildText = (text: string): RichTextNode[] => (text ? [{ type: 'text', text }] : [])

export const getRichTextNodeText = (node?: RichTextNode | null): string =>
  (node?.text ?? '') + (node?.content ?? []).map(getRichTextNodeText).join('')

export const hasContentfulRichTextNode = (node?: RichTextNode | null): boolean =>
  !!node &&
  (CONTENTFUL_RICH_TEXT_NODE_TYPES.has(node.type) || (node.content ?? []).some(hasContentfulRichTextNode))

/** Whether the note is still empty. */
export function isBlankNoteData(note?: NoteData | null): boolean {
  if (!note) return true
  const [first, ...others] = (note.content as RichTextDocument | undefined)?.content ?? []
  const title = (getRichTextNodeText(first) || note.title || '').trim()
  return (
    DEFAULT_NOTE_TITLES.includes(title) &&
    !others.map(getRichTextNodeText).join('').trim() &&
    !others.some(hasContentfulRichTextNode) &&
    !note.quotes?.length
  )
}
