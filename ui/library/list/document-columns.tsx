/*
 * Builds the column definitions for a table of documents, from the name to the row actions. The
 * caller passes one set of sources and the cell renderers close over it, so a cell takes its
 * record from the row and everything else from these sources. No cell changes a document itself:
 * clicks leave through `actions` and `openTags`.
 */
import { FolderOpen, Star, StarOff, Trash2 } from 'lucide-react'
import type { LookUp } from '../../common/texts'
import type { LibraryFileRecord, Tag } from '../../common/types'
import { IconButton } from '../../kit'
import { type DocumentActions, documentDate, favouriteText, kindName, lastUsed } from '../documents'
import { columnsOf, RowTools, useRowTabIndex } from '../table'
import css from './document-columns.module.css'
import { FittingTags } from './fitting-tags'
import type { FolderNames } from './folder-names'
import { NameCell } from './name-cell'

/** Data and functions for the rows, which are looked up once: many rows are mounted while the user scrolls. */
export interface RowSources {
  t: LookUp
  /**
   * Keyed by tag id. Documents store only the ids, so a cell looks up the text here.
   */
  tags: Map<string, Tag>
  folderName: FolderNames
  actions: DocumentActions
  /**
   * `cell` is the button that was clicked, from which the caller derives where the tag picker
   * opens.
   */
  openTags(file: LibraryFileRecord, cell: Element): void
}

interface CellProps extends RowSources {
  file: LibraryFileRecord
}

const { accessor, display, columns } = columnsOf<LibraryFileRecord>()

/**
 * Headers and cells keep the values they were built with. Call this again when a source changes,
 * such as the language or the folder names.
 */
export const documentColumns = (sources: RowSources) => {
  const { t, folderName } = sources
  const renameLabel = t('sivu159', '重命名')
  return columns([
    accessor('name', {
      header: t('sivu225', '文件名'),
      size: 300,
      meta: { isName: true },
      cell: ({ row }) => <NameCell file={row.original} renameLabel={renameLabel} {...sources} />,
    }),
    display({
      id: 'tags',
      header: t('sivu227', '标签'),
      size: 200,
      cell: ({ row }) => <TagsCell file={row.original} {...sources} />,
    }),
    accessor('classify', {
      header: t('sivu228', '文件类型'),
      size: 100,
      cell: ({ row }) => kindName(t, row.original.classify),
    }),
    accessor((file) => file.folderId ?? '', {
      id: 'folderId',
      header: t('sivu163', '文件夹'),
      size: 100,
      // The value of this column is the folder's id, or an empty text at the top level; only the
      // cell turns it into a name.
      cell: ({ row }) => folderName(row.original.folderId),
    }),
    accessor(lastUsed, {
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
          <ActionsCell file={row.original} {...sources} />
        </RowTools>
      ),
    }),
  ])
}

/**
 * The label is set only while there are no tags, because the button would then have no name for a
 * screen reader.
 */
function TagsCell({ file, t, tags, openTags }: CellProps) {
  return (
    <button
      type="button"
      tabIndex={useRowTabIndex()}
      className={css.tags}
      aria-label={file.tags?.length ? undefined : t('sivu227', '标签')}
      aria-haspopup="dialog"
      onClick={({ currentTarget }) => openTags(file, currentTarget)}
    >
      {file.tags?.length ? <FittingTags tags={file.tags.map((id) => tags.get(id))} /> : null}
    </button>
  )
}

/**
 * The star shows what a click will do, not the present state: a favourite gets the crossed-out
 * one.
 */
function ActionsCell({ file, t, actions }: CellProps) {
  const StarSign = file.isFavorate ? StarOff : Star
  return (
    <div className={css.actions}>
      <IconButton label={t('sivu127', '打开文件夹')} onClick={() => actions.openFolder(file)}>
        <FolderOpen size={16} />
      </IconButton>
      <IconButton
        ignoresDoubleClick
        label={t(...favouriteText(file))}
        onClick={() => actions.toggleFavourite(file)}
      >
        <StarSign size={16} />
      </IconButton>
      <IconButton ignoresDoubleClick label={t('sivu18', '删除')} onClick={() => actions.moveToTrash(file)}>
        <Trash2 size={16} />
      </IconButton>
    </div>
  )
}
