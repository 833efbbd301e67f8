/*
 * Lists the notes of the data store in a popover, to search, open or delete them. The search text
 * and the document filter narrow the list, which is then split by day into two groups. Both belong
 * to the content of the popover, which Mantine unmounts on closing by default, so each opening
 * starts unfiltered. Choosing or deleting a note closes the popover first and leaves the work to
 * the given `OpenNote`.
 */
import { Button, Popover } from '@mantine/core'
import dayjs from 'dayjs'
import { History, Link2, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { toSearchText } from '../../../base/search-text'
import { getHistoryTime } from '../../common/formats'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { NoteData } from '../../common/types'
import { ChoiceRow, IconButton, SearchField } from '../../kit'
import { confirmDeletion } from '../confirm-deletion'
import { nameOfNote } from '../note-name'
import type { OpenNote } from '../open-note'
import css from './note-toolbar.module.css'

/** The button that opens the list of all notes. */
export const NoteHistoryButton = observer(({ open }: { open: OpenNote }) => {
  const t = useText()
  const { noteData } = useStores().dataStore
  const [isOpen, setOpen] = useState(false)
  // The button goes away together with the last note.
  if (!noteData.length) return null
  return (
    <Popover position="bottom-start" width={320} opened={isOpen} onChange={setOpen} trapFocus returnFocus>
      <Popover.Target>
        <IconButton label={t('sivu125', '笔记')} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <History size={16} />
        </IconButton>
      </Popover.Target>
      <Popover.Dropdown p={8}>
        <NoteSearch open={open} onClose={() => setOpen(false)} />
      </Popover.Dropdown>
    </Popover>
  )
})

const NoteSearch = observer(({ open, onClose }: { open: OpenNote; onClose(): void }) => {
  const t = useText()
  const { noteData } = useStores().dataStore
  const [search, setSearch] = useState('')
  const [isOfDocument, setOfDocument] = useState(false)
  const { file } = open
  // Without a file no note counts as linked. The number on the filter button uses this over all
  // notes, not just the found ones.
  const isLinked = (note: NoteData) => file !== undefined && note.linkedFileId === file.fileId
  // The name and the search go through the same conversion, so they are compared in the same form.
  // An empty `wanted` occurs in every name and thus lists all notes; it also selects the message
  // for an empty list.
  const wanted = toSearchText(search.trim())
  // `!file` switches the document filter off when the file goes away while it is pressed. Its
  // button is hidden then, so the user could not release it.
  const found = noteData.filter(
    (note) => toSearchText(nameOfNote(note)).includes(wanted) && (!isOfDocument || !file || isLinked(note)),
  )
  // Compares calendar days, not the last 24 hours: at 00:10 a note changed at 23:50 already
  // belongs to the second group.
  const isOfToday = ({ updateTime }: NoteData) => dayjs(updateTime).isSame(dayjs(), 'day')
  // The second condition negates the first, so each found note is in exactly one group, and both
  // keep the order of the store.
  const groups = [
    { label: t('sivu29', '今天'), notes: found.filter(isOfToday) },
    { label: t('sivu30', '更早'), notes: found.filter((note) => !isOfToday(note)) },
  ]
  const show = (note: NoteData) => {
    onClose()
    open.open(note)
  }
  // The popover traps the focus, so it is closed before the confirmation is asked for. The note is
  // removed only by the callback given to `confirmDeletion`.
  const remove = (note: NoteData) => {
    onClose()
    confirmDeletion(nameOfNote(note), () => open.remove(note))
  }
  return (
    <>
      <SearchField
        data-autofocus
        placeholder={t('sivu319', '搜索笔记')}
        value={search}
        onChange={setSearch}
      />
      {file && (
        <Button
          mt={8}
          size="xs"
          aria-pressed={isOfDocument}
          leftSection={<Link2 size={14} />}
          onClick={() => setOfDocument(!isOfDocument)}
        >
          {t('sivu34', '当前文档')}
          <sup className={css.count}>{noteData.filter(isLinked).length}</sup>
        </Button>
      )}
      <div className={css.notes}>
        {!found.length && (
          <p className={css.none}>{wanted ? t('sivu365', '未找到笔记') : t('sivu238', '暂无笔记')}</p>
        )}
        {groups.map(
          ({ label, notes }) =>
            notes.length > 0 && (
              <section key={label}>
                <h3>{label}</h3>
                {notes.map((note) => (
                  <ChoiceRow
                    key={note.noteId}
                    name={nameOfNote(note)}
                    detail={getHistoryTime(note.updateTime)}
                    isChosen={note.noteId === open.note.noteId}
                    onChoose={() => show(note)}
                  >
                    <IconButton
                      size="sm"
                      color="red"
                      label={t('sivu18', '删除')}
                      onClick={() => remove(note)}
                    >
                      <Trash2 size={14} />
                    </IconButton>
                  </ChoiceRow>
                ))}
              </section>
            ),
        )}
      </div>
    </>
  )
})
