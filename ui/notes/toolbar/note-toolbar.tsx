import { Download, Link2, Plus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { exportNote } from '../export/export-note'
import type { OpenNote } from '../open-note'
import { NoteHistoryButton } from './note-history'
import css from './note-toolbar.module.css'

/** The buttons to start, find and export notes, and to link the open one to the document beside it. */
export const NoteToolbarContent = observer(({ open }: { open: OpenNote }) => {
  const t = useText()
  return (
    <div className={css.bar} role="toolbar" aria-label={t('sivu447', '编辑工具栏')}>
      <IconButton label={t('sivu237', '新建笔记')} onClick={open.startNew}>
        <Plus size={16} />
      </IconButton>
      <NoteHistoryButton open={open} />
      <IconButton label={t('sivu4', '导出为 Markdown')} onClick={() => exportOpenNote(open)}>
        <Download size={16} />
      </IconButton>
      <LinkCurrentDocumentButton open={open} />
    </div>
  )
})

/** Saves the note first, so that the export contains the latest text. */
async function exportOpenNote(open: OpenNote) {
  await open.save().catch(() => {}) // `open.note` has the latest text even when the list could not be stored
  await exportNote(open.note)
}

const LinkCurrentDocumentButton = observer(({ open }: { open: OpenNote }) => {
  const t = useText()
  const { file, isLinked } = open
  if (!file) return null
  const name = t('sivu2241', '关联当前文档')
  return (
    <IconButton
      label={name}
      title={file.name}
      aria-pressed={isLinked}
      onClick={() => open.setLinked(!isLinked).catch(() => {})}
    >
      <Link2 size={16} />
    </IconButton>
  )
})
