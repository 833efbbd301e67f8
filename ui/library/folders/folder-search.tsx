/*
 * Lets the user pick a folder from a tree or by searching for its name. The folders of the store
 * pass an optional filter and become rows: the top level and the tree without a search text, a
 * flat list of matches with one. Choosing a row marks it and hands its folder to the parent
 * component. The search text, the open folders and the mark live in this component.
 */
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, type ReactNode, useMemo, useState } from 'react'
import { cn } from '../../common/class-names'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { FolderRecord } from '../../common/types'
import { RowTree, SearchField, type TreeRow } from '../../kit'
import { treeRows } from './entry-rows'
import { FolderButton, type FolderChoice } from './folder-button'
import css from './folder-search.module.css'
import { useOpenFolders } from './use-open-folders'

interface FolderSearchProps {
  /** The top level of the workspace has an empty id. */
  onSelectFolder(folder: FolderChoice): void
  /** Folders that cannot be chosen are not offered. */
  isOffered?(folder: FolderRecord): boolean
  /** On the list of folders, for example to limit its height. */
  className?: string
  /** Shown above the search field. */
  children?: ReactNode
}

/**
 * Holds a `FolderChoice` and not a full record, because the row for the top level has no record
 * behind it.
 */
interface FolderRow extends TreeRow {
  folder: FolderChoice
}

/** Picks a folder of the workspace. The parent component closes the picker. */
export const FolderSearch = observer(function FolderSearch(props: FolderSearchProps) {
  const { onSelectFolder, isOffered, className, children } = props
  const { allFolderList } = useStores().workspaceStore
  const t = useText()
  const [search, setSearch] = useState('')
  const { openIds, setOpen } = useOpenFolders()
  // Undefined until the first choice. An empty string would mark the top level, whose id is empty.
  const [chosenId, setChosenId] = useState<string>()

  const rows = useMemo(() => {
    // The tree is built from the top down, so a subfolder whose parent is filtered out is missing
    // from it, yet a search still finds it.
    const folders = isOffered ? allFolderList.filter(isOffered) : allFolderList
    if (search) return folders.filter(({ name }) => name.includes(search)).map((folder) => toRow(folder))
    // Without files the filter removes nothing. It narrows the type to rows that have a folder.
    const tree = treeRows({ folders, files: [] }, openIds).filter((row) => row.folder !== undefined)
    return [toRow({ folderId: '', name: t('sivu178', '空间') }), ...tree]
  }, [allFolderList, isOffered, search, openIds, t])

  const choose = ({ folder }: FolderRow) => {
    setChosenId(folder.folderId)
    onSelectFolder(folder)
  }

  return (
    <search className={css.picker} onKeyDown={focusList}>
      {children}
      <SearchField
        size="sm"
        data-autofocus
        placeholder={t('sivu179', '搜索文件夹')}
        value={search}
        onChange={setSearch}
      />
      <div className={cn(css.list, className)}>
        <RowTree
          label={t('sivu163', '文件夹')}
          rows={rows}
          onChoose={choose}
          onToggle={({ id, isOpen }) => setOpen(id, !isOpen)}
        >
          {(row, place) => (
            <FolderButton
              key={row.id}
              folder={row.folder}
              place={place}
              aria-selected={row.id === chosenId}
              className={css.row}
            />
          )}
        </RowTree>
      </div>
    </search>
  )
})

const toRow = (folder: FolderChoice): FolderRow => ({
  id: folder.folderId,
  name: folder.name,
  level: 1,
  folder,
})

/** The down key moves the focus from the search field into the list. */
function focusList(event: KeyboardEvent<HTMLElement>) {
  // Keys pressed on a row have no input as their target and are left to the tree.
  if (event.key !== 'ArrowDown' || !(event.target instanceof HTMLInputElement)) return
  event.preventDefault()
  // Takes the row that is the tab stop of the tree. Without such a row the focus stays in the
  // field.
  event.currentTarget.querySelector<HTMLElement>('[role="treeitem"][tabindex="0"]')?.focus()
}
