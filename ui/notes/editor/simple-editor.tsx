/*
 * Shows one open note in the shared text editor, with the toolbar above it unless the parent hides
 * it. A failure held by the data store replaces the whole view with a retry, which reloads the
 * session. Otherwise the note is wrapped in an object that hands edits, saving and outside changes
 * on to the open note.
 */
import type { Editor } from '@tiptap/react'
import { observer } from 'mobx-react-lite'
import type { NoteQuote } from '../../common/events'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { LoadFailure } from '../../kit'
import { session } from '../../library'
import { isBlankNoteData } from '../../rich-text'
import type { OpenNote } from '../open-note'
import { NoteToolbarContent } from '../toolbar/note-toolbar'
import type { EditedText } from './edited-text'
import css from './simple-editor.module.css'
import { TextEditor } from './text-editor'

interface SimpleEditorProps {
  open: OpenNote
  hideHistoryAndNew?: boolean
  onEditor?(editor?: Editor): void
}

/** The editor of a note, which is saved automatically. */
export const SimpleEditor = observer(({ open, hideHistoryAndNew = false, onEditor }: SimpleEditorProps) => {
  const t = useText()
  const { noteFailure } = useStores().dataStore
  if (noteFailure) return <LoadFailure error={noteFailure} onRetry={() => session.reload()} />
  return (
    <div className={css.frame}>
      {!hideHistoryAndNew && <NoteToolbarContent open={open} />}
      <TextEditor
        key={open.showing.id}
        openText={() => toEditedText(open)}
        failureText={t('sivu2382', '此笔记无法在这里显示，内容保持不变。')}
        onEditor={onEditor}
      />
    </div>
  )
})

/**
 * Runs once per mounted editor, so `content` and `takesFocus` are those of that moment. A new
 * `showing.id` changes the key and brings a fresh object.
 */
const toEditedText = (open: OpenNote): EditedText => ({
  mode: 'note',
  id: open.note.noteId,
  content: open.content,
  startsAtEnd: !isBlankNoteData(open.note),
  takesFocus: open.showing.takesFocus,
  change: open.change,
  save: open.save,
  onOutsideChange: open.onOutsideChange,
  findQuote: (id) => (open.note.quotes as NoteQuote[] | undefined)?.find((quote) => quote.id === id),
})
