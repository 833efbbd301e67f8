/*
 * Builds the columns of the trash table, whose rows are documents as well as folders.
 * `trashColumns` gets the texts, lookups and actions from its caller and closes over them, so the
 * caller has to build new columns when one of these changes. Each row's buttons pass on a list
 * with just that entry, so the same actions can also serve a selection of many.
 */
import { Folder, Trash2, Undo2 } from 'lucide-react'
import { formatTimestamp, toTime } from '../../common/formats'
import type { LookUp } from '../../common/texts'
import type { LibraryFileRecord, Tag, TrashEntry } from '../../common/types'
import { IconButton, KindIcon, titleWhenCut } from '../../kit'
import { kindName } from '../documents'
import type { FolderNames } from '../list'
import { columnsOf, RowTools } from '../table'
import { TagLabel } from '../tags'
import css from './trash-columns.module.css'

interface RowSources {
  t: LookUp
  /**
   * Tags by id. An entry may name an id that isn't in here, and its label then gets undefined.
   */
  tags: Map<string, Tag>
  folderName: FolderNames
  restore(entries: TrashEntry[]): void
  erase(entries: TrashEntry[]): void
}

const { accessor, display, columns } = columnsOf<TrashEntry>()

export const trashColumns = (sources: RowSources) => {
  const { t, tags, folderName } = sources
  return columns([
    accessor('name', {
      header: t('sivu225', '文件名'),
      size: 300,
      meta: { isName: true },
      // `folders` is no document kind, so it is handled before `KindIcon`. An empty name is
      // replaced only in the display, not in the column's value.
      cell: ({ row: { original } }) => (
        <div className={css.name}>
          {original.classify === 'folders' ? <Folder size={16} /> : <KindIcon kind={original.classify} />}
          <span {...titleWhenCut}>{original.name || t('sivu106', '未命名')}</span>
        </div>
      ),
    }),
    display({
      id: 'tags',
      header: t('sivu227', '标签'),
      size: 200,
      // A missing list and an empty one both show dashes.
      cell: ({ row: { original } }) =>
        original.tags?.length ? (
          <div className={css.tags}>
            {original.tags.map((id) => (
              <TagLabel key={id} tag={tags.get(id)} />
            ))}
          </div>
        ) : (
          '--'
        ),
    }),
    accessor('classify', {
      header: t('sivu228', '文件类型'),
      size: 100,
      // Only the cell translates the kind; the column's value stays the raw `classify`.
      cell: ({ row: { original } }) => kindName(t, original.classify),
    }),
    display({
      id: 'folderId',
      header: t('sivu163', '文件夹'),
      size: 100,
      // The cast holds for documents only, so the check for folders has to come before
      // `originalData` is read.
      cell: ({ row: { original } }) =>
        // The `folderId` of a folder is its own id.
        folderName(
          original.classify === 'folders' ? '' : (original.originalData as LibraryFileRecord).folderId,
        ),
    }),
    accessor((entry) => toTime(entry.cTime), {
      id: 'cTime',
      header: t('sivu349', '创建时间'),
      size: 150,
      // The value is already the result of `toTime`. A zero or missing time leaves the cell empty
      // instead of showing a wrong date.
      cell: ({ getValue }) => (getValue() ? formatTimestamp(getValue(), true) : ''),
    }),
    display({
      id: 'actions',
      header: t('sivu230', '操作'),
      size: 200,
      cell: ({ row: { original } }) => (
        <RowTools>
          <Actions entry={original} {...sources} />
        </RowTools>
      ),
    }),
  ])
}

/**
 * Nothing is asked here. The page's `erase` shows the confirmation itself, while `restore` starts
 * with the click.
 */
function Actions({ entry, t, restore, erase }: RowSources & { entry: TrashEntry }) {
  return (
    <div className={css.actions}>
      <IconButton ignoresDoubleClick label={t('sivu346', '回撤')} onClick={() => restore([entry])}>
        <Undo2 size={16} />
      </IconButton>
      <IconButton ignoresDoubleClick color="red" label={t('sivu18', '删除')} onClick={() => erase([entry])}>
        <Trash2 size={16} />
      </IconButton>
    </div>
  )
}
