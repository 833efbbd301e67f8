import { shorten } from '../../base/cut-text'
import { storeMessage } from '../common/texts'
import type { NoteData } from '../common/types'
import { DEFAULT_NOTE_TITLES, getRichTextNodeText, type RichTextDocument } from '../rich-text'

const MAX_NAME_CHARS = 80

/** Returns the name of a note in lists. A note without a title is named by its first words. */
export function nameOfNote({ title, content }: NoteData): string {
  if (!DEFAULT_NOTE_TITLES.includes(title)) return title
  const blocks = (content as RichTextDocument | undefined)?.content ?? []
  for (const block of blocks) {
    const text = getRichTextNodeText(block).trim()
    if (text) return shorten(text, MAX_NAME_CHARS)
  }
  return storeMessage('sivu364', '无标题笔记')
}
