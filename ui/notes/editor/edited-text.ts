import type { NoteQuote } from '../../common/events'
import type { MarkdownMode, RichTextDocument } from '../../rich-text'

/** The text as it was after a change. It stays as it is while the editor goes on. */
export interface ChangedText {
  toJSON(): RichTextDocument
}

/** Called with what was stored before and after the change. Throws when the editor cannot hold it. */
export type OutsideChangeListener = (before: RichTextDocument, after: RichTextDocument) => void

/** What an editor needs of the note or the text file that it shows. */
export interface EditedText {
  mode: MarkdownMode
  /** Names the folder of its pictures. */
  id: string
  content: RichTextDocument
  startsAtEnd?: boolean
  takesFocus?: boolean
  change(text: ChangedText): void
  /** Stores at once what waits for it. */
  save(): Promise<void>
  /** The listener gets what others change in the text. Returns its disposer. */
  onOutsideChange(listener: OutsideChangeListener): () => void
  findQuote?(id: string): NoteQuote | undefined
}
