/*
 * Shows the entries of the trash in a table and lets the user restore them or delete them for
 * good. The data store supplies the entries, the filters held here narrow them, and the table
 * reports its selected rows through `onSelect`. Row buttons, selection bar and the table's
 * `onDelete` share one `erase`, which asks first, while restoring runs at once. The table owns the
 * selection, so it is cleared through its handle and not by setting the state here.
 */
import { Button } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useCallback, useDeferredValue, useMemo, useRef, useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { TrashEntry } from '../../common/types'
import { confirm, toast } from '../../kit'
import { KindFilter, ListHead, TagFilter, useFolderNames } from '../list'
import { perWorkspace } from '../per-workspace'
import { DataTable, type DataTableHandle, SelectionBar } from '../table'
import { trashColumns } from './trash-columns'
import { filterTrash, noFilters, type TrashFilters } from './trash-filters'
import css from './trash-page.module.css'

/**
 * `all` is left out because it stands for no choice of a kind.
 */
const kinds: Exclude<TrashFilters['kind'], 'all'>[] = ['pdf', 'epub', 'document', 'link', 'folders']

/** The trash of the workspace, from which documents and folders can be restored or deleted for good. */
export const TrashPage = perWorkspace(
  observer(function TrashPage() {
    const t = useText()
    const { dataStore, tagStore } = useStores()
    // `revertFile` is passed on and called without its store, so it must not rely on `this`.
    const { trashData, revertFile } = dataStore
    const { tags } = tagStore
    const folderName = useFolderNames()
    const table = useRef<DataTableHandle>(null)
    const [selected, setSelected] = useState<TrashEntry[]>([])
    const [filters, setFilters] = useState(noFilters)
    // Merges into the latest state, so two changes in one event don't overwrite each other.
    const change = (changed: Partial<TrashFilters>) => setFilters((before) => ({ ...before, ...changed }))

    // The controls take `filters` and follow each keystroke, while the list may lag behind, so
    // filtering a long trash doesn't hold up typing.
    const shownFilters = useDeferredValue(filters)
    const entries = useMemo(() => filterTrash(trashData, shownFilters), [trashData, shownFilters])

    // Kept stable because the columns depend on it; a new function on each render would rebuild
    // them each time.
    const erase = useCallback(
      async (erased: TrashEntry[]) => {
        const isConfirmed = await confirm({
          title: t('sivu130', '删除文件'),
          text: t('sivu347', '彻底删除文件后，相关内容不可恢复'),
          action: t('sivu348', '确定删除'),
        })
        // The deletion starts only after a yes. A falsy result brings up the message that some
        // files are still on the disk.
        if (isConfirmed && !(await dataStore.removeCompletelyFile(erased)))
          toast.error(t('sivu2321', '部分文件未能从磁盘中删除'))
      },
      [dataStore, t],
    )
    const columns = useMemo(
      () => trashColumns({ t, tags, folderName, restore: revertFile, erase }),
      [t, tags, folderName, revertFile, erase],
    )
    // The table's selection is cleared first, but `selected` still holds the entries of this
    // render: with three rows selected, `act` gets all three. The selection is therefore gone even
    // if the user then declines the deletion.
    const withSelected = (act: (entries: TrashEntry[]) => void) => () => {
      table.current?.cancelSelected()
      act(selected)
    }
    // `isFiltered` looks at kind and tags only, so a search text alone doesn't count as a filter
    // there.
    return (
      <div className={css.page}>
        <ListHead
          controls={filters}
          onChange={change}
          isFiltered={filters.kind !== 'all' || filters.tags.length > 0}
          filters={
            <>
              <TagFilter value={filters.tags} onChange={(tags) => change({ tags })} />
              <KindFilter value={filters.kind} kinds={kinds} onChange={(kind) => change({ kind })} />
            </>
          }
        />
        <DataTable
          ref={table}
          tableId="trash-table"
          label={t('sivu190', '回收站')}
          columns={columns}
          data={entries}
          onSelect={setSelected}
          onDelete={erase}
        >
          {selected.length > 0 && (
            <SelectionBar count={selected.length} onClear={() => table.current?.cancelSelected()}>
              <Button size="compact-sm" variant="subtle" color="red" onClick={withSelected(erase)}>
                {t('sivu18', '删除')}
              </Button>
              <Button size="compact-sm" variant="subtle" onClick={withSelected(revertFile)}>
                {t('sivu346', '回撤')}
              </Button>
            </SelectionBar>
          )}
        </DataTable>
      </div>
    )
  }),
)
