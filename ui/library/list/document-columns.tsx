import { FolderOpen, Star, StarOff, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { toTime } from '../../common/formats'
import type { LookUp } from '../../common/texts'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { IconButton } from '../../kit'
import { documentDate, favouriteText, useDocumentActions } from '../documents'
import { columnsOf, RowTools, useRowTabIndex } from '../table'
import { TagChip } from '../tags'
import css from './document-columns.module.css'
import { FolderName } from './folder-name'
import { NameCell } from './name-cell'

type OpenTags = (file: LibraryFileRecord, cell: Element) => void

const { accessor, display, columns } = columnsOf<LibraryFileRecord>()

export const documentColumns = (t: LookUp, openTags: OpenTags) =>
  columns([
    accessor('name', {
      header: t('sivu225', '文件名'),
      size: 300,
      meta: { takesSpareWidth: true },
      cell: ({ row }) => <NameCell file={row.original} />,
    }),
    display({
      id: 'tags',
      header: t('sivu227', '标签'),
      size: 200,
      cell: ({ row }) => <TagsCell file={row.original} onOpen={openTags} />,
    }),
    accessor('classify', { header: t('sivu228', '文件类型'), size: 100 }),
    accessor((file) => file.folderId ?? '', {
      id: 'folderId',
      header: t('sivu163', '文件夹'),
      size: 100,
      cell: ({ row }) => <FolderName folderId={row.original.folderId} />,
    }),
    accessor((file) => toTime(file.cTime), {
      id: 'cTime',
      header: t('sivu229', '最近阅读时间'),
      size: 150,
      cell: ({ row }) => documentDate(row.original),
    }),
    display({
      id: 'actions',
      header: t('sivu230', '操作'),
      size: 200,
      cell: ({ row }) => (
        <RowTools>
          <Actions file={row.original} />
        </RowTools>
      ),
    }),
  ])

function TagsCell({ file, onOpen }: { file: LibraryFileRecord; onOpen: OpenTags }) {
  const t = useText()
  return (
    <button
      type="button"
      tabIndex={useRowTabIndex()}
      className={css.tags}
      aria-label={file.tags?.length ? undefined : t('sivu227', '标签')}
      aria-haspopup="dialog"
      onClick={({ currentTarget }) => onOpen(file, currentTarget)}
    >
      {file.tags?.map((tag) => (
        <TagChip key={tag} tag={tag} />
      ))}
    </button>
  )
}

const Actions = observer(function Actions({ file }: { file: LibraryFileRecord }) {
  const t = useText()
  const { openFolder, toggleFavourite, moveToTrash } = useDocumentActions()
  const StarSign = file.isFavorate ? StarOff : Star
  return (
    <div className={css.actions}>
      <IconButton label={t('sivu127', '打开文件夹')} onClick={() => openFolder(file)}>
        <FolderOpen size={16} />
      </IconButton>
      <IconButton label={t(...favouriteText(file))} onClick={() => toggleFavourite(file)}>
        <StarSign size={16} />
      </IconButton>
      <IconButton label={t('sivu18', '删除')} onClick={() => moveToTrash(file)}>
        <Trash2 size={16} />
      </IconButton>
    </div>
  )
})
