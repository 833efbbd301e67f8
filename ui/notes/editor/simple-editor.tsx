import { Typography } from '@mantine/core'
import { type Editor, EditorContent } from '@tiptap/react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { getLocalFileUrl } from '../../common/addresses'
import type { NoteQuote } from '../../common/events'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { LoadFailure } from '../../kit'
import { session } from '../../library'
import { openDocument } from '../open-document'
import type { OpenNote } from '../open-note'
import { storePicture } from '../pictures'
import { RemovedPictures } from '../removed-pictures'
import { NoteToolbarContent } from '../toolbar/note-toolbar'
import { buildExtensions } from './extensions'
import { createNoteEditor } from './note-editor'
import css from './simple-editor.module.css'
import { SlashCommands } from './slash-commands'
import { SlashCommandMenu } from './slash-menu'
import { TableMenu } from './table-grips'
import { TableLineMenu } from './table-line-menu'
import { TextMenu } from './text-menu'

interface SimpleEditorProps {
  open: OpenNote
  hideHistoryAndNew?: boolean
  /** For who puts something into the text: called with each new editor, and without one when it has gone. */
  onEditor?(editor?: Editor): void
}

/** Writes a note. It is stored by itself. */
export const SimpleEditor = observer(({ open, hideHistoryAndNew = false, onEditor }: SimpleEditorProps) => {
  const { noteFailure } = useStores().dataStore
  if (noteFailure) return <LoadFailure error={noteFailure} onRetry={() => session.reload()} />
  return (
    <div className={css.frame}>
      {!hideHistoryAndNew && <NoteToolbarContent open={open} />}
      <NoteText key={open.showing.id} open={open} onEditor={onEditor} />
    </div>
  )
})

function NoteText({ open, onEditor }: Pick<SimpleEditorProps, 'open' | 'onEditor'>) {
  const t = useText()
  const [{ editor, commands, tableMenu, end }] = useState(useOpening(open))
  useEffect(() => {
    editor?.on('update', () => open.change(editor.state.doc))
    // Another editor may show the same note next, and shall have all of it.
    editor?.on('blur', () => open.save().catch(() => {}))
    if (open.showing.takesFocus) editor?.commands.focus()
    return end
  }, [editor, open, end])
  useEffect(() => {
    onEditor?.(editor)
    return () => onEditor?.()
  }, [editor, onEditor])
  if (!editor) return <p className={css.failure}>{t('sivu2382', '此笔记无法在这里显示，内容保持不变。')}</p>
  return (
    <>
      <Typography className={css.text}>
        <EditorContent editor={editor} />
      </Typography>
      <TextMenu editor={editor} />
      <SlashCommandMenu editor={editor} commands={commands} />
      <TableLineMenu editor={editor} menu={tableMenu} />
    </>
  )
}

/** Prepares the editor of the note that is shown now. */
function useOpening(open: OpenNote) {
  const { dataStore, workspaceStore } = useStores()
  return () => {
    const { note } = open
    const { noteId } = note
    // Not the note's own: one that came with a package still names the workspace from which it was taken.
    const workspaceId = workspaceStore.curWorkspace?.workspaceId ?? ''
    const commands = new SlashCommands()
    const tableMenu = new TableMenu()
    const removed = new RemovedPictures({ dataStore, workspaceStore })
    const store = (file: File) => storePicture(file, noteId)
    const extensions = buildExtensions({
      commands,
      tableMenu,
      onSelectQuote(sourceId, fileId) {
        const annotation = (open.note.quotes as NoteQuote[] | undefined)?.find(({ id }) => id === sourceId)
        if (annotation) openDocument(dataStore.getFileData(fileId), annotation)
      },
      pictures: {
        store,
        addressOf: (path) => getLocalFileUrl(workspaceStore.getFullPath(workspaceId, path)),
        onRemove: removed.add,
      },
    })
    const editor = tryTo(() => createNoteEditor(note, extensions, store))
    const end = () => {
      editor?.destroy()
      removed
        .deleteUnused()
        .catch((error) => console.error('The removed pictures of a note were not deleted:', error))
    }
    return { editor, commands, tableMenu, end }
  }
}

function tryTo(create: () => Editor): Editor | undefined {
  try {
    return create()
  } catch (error) {
    console.error('A note cannot be shown:', error)
    return undefined
  }
}
