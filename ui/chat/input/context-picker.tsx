/*
 * Lets the user attach and detach documents of the workspace in a popover with a searchable tree.
 * ContextPicker knows only whether the popover is open, while DocumentTree holds the search and
 * the open folders and builds its rows from the stores. What is attached is not kept here: a
 * choice calls onAdd or onRemove, and the check marks follow when the parent passes new
 * attachedIds.
 */
import { Popover } from '@mantine/core'
import { Check, Folder, Plus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useMemo, useState } from 'react'
import { toSearchText } from '../../../base/search-text'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { IconButton, KindIcon, RowTree, SearchField, TreeItem } from '../../kit'
import { type EntryRow, entryDragProps, treeRows, useOpenFolders } from '../../library'
import css from './input.module.css'

interface ContextPickerProps {
  /** Documents that are attached already. */
  attachedIds: ReadonlySet<string>
  disabled: boolean
  onAdd(file: LibraryFileRecord): void
  onRemove(fileId: string): void
  onClose(): void
}

/** The button that attaches documents of the workspace, with the tree that it opens. */
export function ContextPicker({ disabled, onClose, ...tree }: ContextPickerProps) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  return (
    <Popover
      position="top-start"
      width="clamp(280px, 30vw, 440px)"
      opened={isOpen}
      onChange={setOpen}
      onClose={onClose}
      trapFocus
    >
      <Popover.Target>
        <IconButton
          label={t('sivu90', '添加上下文文件')}
          disabled={disabled}
          onClick={() => setOpen(!isOpen)}
          aria-expanded={isOpen}
        >
          <Plus size={16} />
        </IconButton>
      </Popover.Target>
      <Popover.Dropdown className={css.picker}>
        <DocumentTree {...tree} />
      </Popover.Dropdown>
    </Popover>
  )
}

/**
 * The two omitted properties concern the button and the popover, so the tree doesn't get them.
 */
interface DocumentTreeProps extends Omit<ContextPickerProps, 'disabled' | 'onClose'> {}

const DocumentTree = observer(function DocumentTree(props: DocumentTreeProps) {
  const { attachedIds, onAdd, onRemove } = props
  const { dataStore, workspaceStore } = useStores()
  const t = useText()
  // Mantine removes a closed dropdown by default, so the search starts empty when the popover is
  // opened again.
  const [search, setSearch] = useState('')
  const { openIds, setOpen } = useOpenFolders()
  const files = dataStore.originFileData
  const folders = workspaceStore.allFolderList
  // The memo compares the lists by identity, so it builds new rows when a store hands out a new
  // array, and not on each render.
  const rows = useMemo(() => {
    // A search of nothing but blanks is trimmed to nothing and shows the whole tree.
    const wanted = toSearchText(search.trim())
    if (!wanted) return treeRows({ folders, files }, openIds)
    // Name and search both pass through toSearchText, so they are compared in the same form. A
    // file without a name is compared as empty text.
    const found = files.filter(({ name }) => toSearchText(name ?? '').includes(wanted))
    // Matches are listed without their folders. The folderId is cleared on copies, so the records
    // in the store keep theirs.
    return treeRows({ folders: [], files: found.map((file) => ({ ...file, folderId: '' })) }, openIds)
  }, [files, folders, search, openIds])

  const toggle = ({ id, isOpen }: EntryRow) => setOpen(id, !isOpen)
  // A folder opens or closes, and a document is attached, or detached if it was attached already.
  // While searching, the file of a row is a copy without its folder, so the record of the store is
  // preferred. The popover stays open for further choices.
  const choose = (row: EntryRow) => {
    if (!row.file) toggle(row)
    else if (attachedIds.has(row.id)) onRemove(row.id)
    else onAdd(dataStore.getFileData(row.id) ?? row.file)
  }
  return (
    <>
      <SearchField
        data-autofocus
        size="sm"
        placeholder={t('sivu135', '搜索文件...')}
        value={search}
        onChange={setSearch}
      />
      <div className={css.tree}>
        {!rows.length && (
          <p className={css.none}>
            {search ? t('sivu486', '没有找到匹配的文件') : t('sivu487', '没有可用的文件')}
          </p>
        )}
        <RowTree label={t('sivu90', '添加上下文文件')} rows={rows} onChoose={choose} onToggle={toggle}>
          {(row, place) => (
            <TreeItem
              key={row.id}
              place={place}
              icon={row.file ? <KindIcon kind={row.file.classify} /> : <Folder size={16} />}
              aria-selected={attachedIds.has(row.id)}
              {...(row.file && entryDragProps(row.file))}
            >
              <span className={css.name} title={row.name}>
                {row.name || t('sivu106', '未命名')}
              </span>
              {attachedIds.has(row.id) && <Check size={16} />}
            </TreeItem>
          )}
        </RowTree>
      </div>
    </>
  )
})
