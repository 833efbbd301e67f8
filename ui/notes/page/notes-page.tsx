/*
 * Shows the stored notes beside an editor, or a prompt to start a note when none is chosen. One
 * `OpenNote` belongs to the page and is handed to both the list and the editor. Rows and buttons
 * call its methods, and the observing components redraw when its note changes. If its note is
 * neither stored nor just begun, an effect opens the first note of the list.
 */
import { Button, EmptyState } from '@mantine/core'
import { useMediaQuery } from '@mantine/hooks'
import { Download, Link2, NotebookPen, Plus, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { formatTimestamp } from '../../common/formats'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { NoteData } from '../../common/types'
import { ChoiceRow, IconButton, SidebarResizer } from '../../kit'
import { session } from '../../library'
import { confirmDeletion } from '../confirm-deletion'
import { SimpleEditor } from '../editor/simple-editor'
import { exportNote } from '../export/export-note'
import { nameOfNote } from '../note-name'
import { openDocument } from '../open-document'
import { OpenNote } from '../open-note'
import css from './notes-page.module.css'

/**
 * Only the starting width. The resized one is state of `NoteList`, so it is lost when a narrow
 * window removes the list.
 */
const LIST_WIDTH_PX = 280

/** The list of notes beside the open one. In a narrow window, the toolbar of the editor has a list instead. */
export const NotesPage = observer(() => {
  const t = useText()
  const { dataStore, workspaceStore } = useStores()
  const { noteData, noteFailure } = dataStore
  // The initializer runs once. An `OpenNote` made at each render would lose the pending text.
  const [open] = useState(() => new OpenNote({ dataStore, workspaceStore }, session, 'notes-list'))
  // A blank note is not in `noteData` until it is stored. Its id is kept here so that it counts as
  // chosen meanwhile.
  const [newId, setNewId] = useState<string>()
  // The query is answered during the first render, so a narrow window does not show the list for a
  // moment.
  const isNarrow = useMediaQuery('(width < 900px)', undefined, { getInitialValueInEffect: false })
  const { noteId } = open.note
  // False at first and after the shown note is deleted, because `OpenNote` then holds a blank note
  // with an id that is found in neither place.
  const isChosen = noteId === newId || noteData.some((note) => note.noteId === noteId)
  const [newest] = noteData
  // React calls the returned function at unmount, which saves what is pending.
  useEffect(() => open.connect(), [open])
  // Opens without taking the focus, since the user has not asked for this note. With an empty list
  // nothing opens and the prompt stays.
  useEffect(() => {
    if (!isChosen && newest) open.open(newest, false)
  }, [isChosen, newest, open])

  // The id is read after `startNew`, which replaces the note.
  const startNew = () => {
    open.startNew()
    setNewId(open.note.noteId)
  }
  // A failure also shows the editor, as the prompt could otherwise report that there are no notes
  // when they just failed to load.
  return (
    <div className={css.page}>
      {!isNarrow && <NoteList open={open} onNew={startNew} />}
      <div className={css.room}>
        {isChosen || noteFailure ? (
          <SimpleEditor open={open} hideHistoryAndNew={!isNarrow} />
        ) : (
          <EmptyState
            h="100%"
            style={{ justifyContent: 'center' }}
            icon={<NotebookPen size={32} />}
            title={newest ? t('sivu239', '请选择一个笔记') : t('sivu238', '暂无笔记')}
          >
            <EmptyState.Actions>
              <Button variant="filled" onClick={startNew}>
                {t('sivu237', '新建笔记')}
              </Button>
            </EmptyState.Actions>
          </EmptyState>
        )}
      </div>
    </div>
  )
})

/**
 * Reads the open note's id here and passes `isShown` down, because `Row` is not an observer
 * itself.
 */
const NoteList = observer(({ open, onNew }: { open: OpenNote; onNew(): void }) => {
  const t = useText()
  const { noteData } = useStores().dataStore
  const [width, setWidth] = useState(LIST_WIDTH_PX)
  return (
    <nav className={css.list} style={{ width }} aria-label={t('sivu125', '笔记')}>
      <Button fullWidth leftSection={<Plus size={16} />} onClick={onNew}>
        {t('sivu237', '新建笔记')}
      </Button>
      <div className={css.notes}>
        {noteData.map((note) => (
          <Row key={note.noteId} note={note} open={open} isShown={note.noteId === open.note.noteId} />
        ))}
      </div>
      <SidebarResizer className={css.edge} onResize={setWidth} />
    </nav>
  )
})

/**
 * For the shown row, export takes the note from the editor, which can hold quotes that the list
 * does not have yet. Deleting goes through `open`, so that pending text of the same note is
 * dropped as well.
 */
function Row({ note, open, isShown }: { note: NoteData; open: OpenNote; isShown: boolean }) {
  const t = useText()
  const { dataStore } = useStores()
  const title = nameOfNote(note)
  return (
    <ChoiceRow
      name={title}
      detail={formatTimestamp(note.updateTime, true)}
      isChosen={isShown}
      showsActions
      keepsFocus // Without the focus the text is saved, which moves its row to the top, and the click would be lost.
      onChoose={() => open.open(note)}
    >
      {note.linkedFileId && (
        <IconButton
          size="sm"
          label={(note.linkedFileName as string | undefined) || t('sivu2241', '关联当前文档')}
          onClick={() => openDocument(dataStore.getFileData(note.linkedFileId))}
        >
          <Link2 size={14} />
        </IconButton>
      )}
      <IconButton
        size="sm"
        label={t('sivu4', '导出为 Markdown')}
        onClick={() => exportNote(isShown ? open.note : note)}
      >
        <Download size={14} />
      </IconButton>
      <IconButton
        size="sm"
        color="red"
        label={t('sivu18', '删除')}
        onClick={() => confirmDeletion(title, () => open.remove(note))}
      >
        <Trash2 size={14} />
      </IconButton>
    </ChoiceRow>
  )
}
