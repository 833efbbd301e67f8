import type { NoteQuote } from '../../common/events'
import type { MarkdownMode, RichTextDocument } from '../../rich-text'

/** A snapshot of the text after a change. Further changes in the editor don't affect it. */
export interface ChangedText {
  toJSON(): RichTextDocument
}

/**
 * Called with the stored text before and after the change. Returns false when the change was left out, because text was
 * typed in the same place. Throws when the editor doesn't support the new text.
 */
export type OutsideChangeListener = (before: RichTextDocument, after: RichTextDocument) => boolean

/** The note or text file that an editor shows, as far as the editor needs it. */
export interface EditedText {
  mode: MarkdownMode
  /** Also the name of the folder with its pictures. */
  id: string
  content: RichTextDocument
  startsAtEnd?: boolean
  takesFocus?: boolean
  change(text: ChangedText): void
  /** Saves pending changes at once. */
  save(): Promise<void>
  /** Calls the listener when the text was changed elsewhere. Returns a function that removes the listener. */
  onOutsideChange(listener: OutsideChangeListener): () => void
  findQuote?(id: string): NoteQuote | undefined
}
