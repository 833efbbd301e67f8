/*
 * Shows a page's documents below their search and filter controls, and opens the bar for selected
 * rows and the tag picker. The filters belong to the parent: a control sends a complete new set
 * through `onFilters`, the parent passes it back, and a deferred copy of it narrows `files` to the
 * rows. The table reports its selection to this component, and the selection bar clears it through
 * the table's handle. A tag cell opens the picker by storing a document id and a point.
 */
import { Button, EmptyState } from '@mantine/core'
import { LayoutGrid } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useDeferredValue, useMemo, useRef, useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { Classify, LibraryFileRecord } from '../../common/types'
import { EmptyShelf, IconButton } from '../../kit'
import { type DocumentFilters, filterDocuments, noFilters, useDocumentActions } from '../documents'
import { startEntryDrag } from '../folders'
import { DataTable, type DataTableHandle } from '../table'
import { TagPickerBox } from '../tags'
import { documentColumns, type RowSources } from './document-columns'
import { useFolderNames } from './folder-names'
import css from './home-table.module.css'
import { FolderFilter, KindFilter, TagFilter } from './list-filters'
import { ListHead } from './list-head'
import { cornerOf, type Point } from './point'
import { SelectedDocuments } from './selected-documents'

interface HomeTableProps {
  /**
   * The unfiltered list. Whether it is empty decides which message replaces a table without rows.
   */
  files: LibraryFileRecord[]
  /**
   * Used only for the id of the table; the caller has to choose `files` to match.
   */
  folderId?: string
  filters: DocumentFilters
  onFilters(filters: DocumentFilters): void
  onShowCards(): void
}

/**
 * The kinds offered in the menu, which puts "all" before them itself.
 */
const kinds: Classify[] = ['pdf', 'epub', 'document', 'link']

/** The documents of a page as a table, with filters and actions. */
export const HomeTable = observer(function HomeTable(props: HomeTableProps) {
  const { files, folderId, filters, onFilters, onShowCards } = props
  const t = useText()
  const { workspaceStore, dataStore, tagStore } = useStores()
  const folderName = useFolderNames()
  const actions = useDocumentActions()
  const table = useRef<DataTableHandle>(null)
  const [selected, setSelected] = useState<LibraryFileRecord[]>([])
  // The document whose tags are being edited, and the place of the picker. It holds the id rather
  // than the record, so the tags are read from the store when the picker is rendered.
  const [tagged, setTagged] = useState<Point & { fileId: string }>()

  // The controls show each key at once; the list is filtered as soon as there is time.
  const { search, kind, tags, folder } = useDeferredValue(filters)
  // Depends on the single values, not on the filter object, so a new object with the same values
  // does not filter again.
  const found = useMemo(
    () => filterDocuments(files, { ...noFilters, search, kind, tags, folder }),
    [files, search, kind, tags, folder],
  )
  // The table needs the same column objects from one render to the next, so they are rebuilt only
  // when a source changes.
  const columns = useMemo(() => {
    const openTags: RowSources['openTags'] = ({ fileId }, cell) => setTagged({ fileId, ...cornerOf(cell) })
    return documentColumns({ t, tags: tagStore.tags, folderName, actions, openTags })
  }, [t, tagStore.tags, folderName, actions])
  // Merges into the current filters, not the deferred ones. Otherwise choosing a kind right after
  // typing could bring back the older search text.
  const change = (changed: Partial<DocumentFilters>) => onFilters({ ...filters, ...changed })
  // Gives each folder its own table id: folder "f1" in workspace "w1" yields "home-table-f1-w1",
  // and without a folder it is "home-table-w1".
  const place = folderId ? `${folderId}-` : ''
  return (
    <div className={css.page}>
      <ListHead
        controls={filters}
        onChange={change}
        isFiltered={filters.kind !== 'all' || filters.tags.length > 0 || Boolean(filters.folder)}
        filters={
          <>
            <TagFilter value={filters.tags} onChange={(tags) => change({ tags })} />
            <KindFilter value={filters.kind} kinds={kinds} onChange={(kind) => change({ kind })} />
            <FolderFilter value={filters.folder} onChange={(folder) => change({ folder })} />
          </>
        }
      >
        <IconButton label={t('sivu232', '切换为卡片视图')} onClick={onShowCards}>
          <LayoutGrid size={16} />
        </IconButton>
      </ListHead>
      {found.length > 0 ? (
        <DataTable
          ref={table}
          tableId={`home-table-${place}${workspaceStore.curWorkspace?.workspaceId}`}
          label={t('sivu137', '文档')}
          columns={columns}
          data={found}
          onSelect={setSelected}
          onOpen={actions.open}
          onDelete={(records) => actions.moveToTrash(...records)}
          onDrag={startEntryDrag}
        >
          {selected.length > 0 && (
            <SelectedDocuments files={selected} onClear={() => table.current?.cancelSelected()} />
          )}
        </DataTable>
      ) : (
        <NothingToList isFiltered={files.length > 0} onClear={() => change(clearedFilters)} />
      )}
      {tagged && (
        <TagPickerBox
          {...tagged}
          initialTags={dataStore.getFileData(tagged.fileId)?.tags}
          onTagsChange={(tags) => dataStore.updateFileData({ tags }, tagged.fileId)}
          onClose={() => setTagged(undefined)}
        />
      )}
    </div>
  )
})

/**
 * `folder` must be listed although it is undefined: the spread in `change` overwrites only keys
 * that are present, so leaving it out would keep the chosen folder.
 */
const clearedFilters: Partial<DocumentFilters> = { search: '', kind: 'all', tags: [], folder: undefined }

/**
 * `isFiltered` means that the page has documents but none passes the filters. Only then is there
 * something to clear.
 */
function NothingToList({ isFiltered, onClear }: { isFiltered: boolean; onClear(): void }) {
  const t = useText()
  if (!isFiltered) {
    return (
      <EmptyState
        className={css.empty}
        icon={<EmptyShelf />}
        title={t('sivu131', '暂无文档')}
        description={t('sivu132', '拖拽PDF、EPUB或Word文档到这里')}
      />
    )
  }
  return (
    <EmptyState className={css.empty} title={t('sivu486', '没有找到匹配的文件')}>
      <EmptyState.Actions>
        <Button onClick={onClear}>{t('sivu233', '清除筛选')}</Button>
      </EmptyState.Actions>
    </EmptyState>
  )
}
