/*
 * Draws a button whose popover restricts the files of a batch to chosen folders. The choice in
 * force is files.folderIds, which feeds the number on the button and the highlighted rows, while
 * the ticked boxes are a draft inside the popover. A click on a row changes the choice in force
 * and sets the draft to match. The boxes and the buttons for ticking or clearing all folders
 * change only the draft, until it is confirmed. The tree itself is worked out at each render from
 * the stores, the kind of work and the search text.
 */
import { Button, Checkbox, Popover } from '@mantine/core'
import { xor } from 'es-toolkit'
import { ListFilter } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { RowTree, SearchField, type TreeRow } from '../../kit'
import { FolderButton, useOpenFolders } from '../../library'
import type { BatchFiles } from './batch-files'
import { type CountedFolder, countedFolders, folderIdsOf } from './counted-folders'
import css from './folder-filter.module.css'

/**
 * Limits the folders of the top level only. Folders below a listed one do not count towards it.
 */
const FIRST_FOLDERS = 8

/** Restricts the library's files to chosen folders. */
export const FolderFilter = observer(function FolderFilter({ files }: { files: BatchFiles }) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const count = files.folderIds.length
  return (
    <Popover opened={isOpen} onChange={setOpen} position="bottom-end" width={380} trapFocus returnFocus>
      <Popover.Target>
        <Button
          size="xs"
          variant={count ? 'light' : 'subtle'}
          leftSection={<ListFilter size={14} />}
          onClick={() => setOpen(!isOpen)}
        >
          {count ? t('sivu559', '{{count}}个文件夹', { count }) : t('sivu558', '筛选文件夹')}
        </Button>
      </Popover.Target>
      <Popover.Dropdown className={css.box} onKeyDownCapture={({ target }) => keepEscapeFromDialog(target)}>
        <FolderChoice files={files} onClose={() => setOpen(false)} />
      </Popover.Dropdown>
    </Popover>
  )
})

/** Marks the key event's target, so that Escape closes only this popover: the dialog ignores targets with the mark. */
const keepEscapeFromDialog = (target: EventTarget) =>
  (target as Element).setAttribute('data-mantine-stop-propagation', 'true')

/** Chooses folders. A click on a row applies at once, while ticked boxes wait for "Confirm". */
const FolderChoice = observer(function FolderChoice({
  files,
  onClose,
}: {
  files: BatchFiles
  onClose(): void
}) {
  const t = useText()
  const { dataStore, workspaceStore } = useStores()
  // The draft starts as the choice in force but is not tied to it, so cancelling only has to close
  // the popover.
  const [ticked, setTicked] = useState(files.folderIds)
  const [search, setSearch] = useState('')
  const [showsAll, setShowsAll] = useState(false)
  const { openIds, setOpen } = useOpenFolders()

  // Only files of the class that the current kind reads are counted. A folder that holds nothing
  // but other files is therefore missing from the tree.
  const counted = dataStore.originFileData.filter(({ classify }) => classify === files.kind.reads)
  const folders = countedFolders(workspaceStore.allFolderList, counted, search)
  // A search lists all its hits, so the limit applies only without one. With 11 top folders
  // hiddenCount is 3, and with 6 it is 0 rather than -2. It does not depend on showsAll, which
  // keeps the button there for folding the list up again.
  const hiddenCount = search ? 0 : Math.max(0, folders.length - FIRST_FOLDERS)
  const listed = hiddenCount && !showsAll ? folders.slice(0, FIRST_FOLDERS) : folders
  // During a search all branches are open, so that a hit deep in the tree is visible. The openIds
  // stay untouched and count again once the search is empty.
  const rows = toRows(listed, (folderId) => Boolean(search) || openIds.has(folderId))

  // The draft has to follow, or a later confirmation would bring back older ticks. If folder a is
  // in force, a and b are ticked and the row of c is clicked, xor gives a and c, and the tick at b
  // is gone.
  function apply(folderIds: readonly string[]) {
    files.setFolderIds(folderIds)
    setTicked(folderIds)
  }

  function confirm() {
    apply(ticked)
    onClose()
  }

  return (
    <>
      <SearchField
        size="sm"
        data-autofocus
        placeholder={t('sivu179', '搜索文件夹')}
        value={search}
        onChange={setSearch}
      />
      <div className={css.list}>
        <RowTree
          label={t('sivu163', '文件夹')}
          rows={rows}
          onChoose={({ id }) => apply(xor(files.folderIds, [id]))}
          onToggle={({ id, isOpen }) => setOpen(id, !isOpen)}
        >
          {({ id, name, folder, count }, place) => (
            <FolderButton
              key={id}
              folder={folder}
              place={{ ...place, isCurrent: files.folderIds.includes(id) }}
            >
              <small className={css.count}>{count}</small>
              <Checkbox
                aria-label={name}
                checked={ticked.includes(id)}
                onChange={() => setTicked(xor(ticked, [id]))}
              />
            </FolderButton>
          )}
        </RowTree>
        {!rows.length && (
          <p className={css.none}>
            {t('sivu501', '未找到匹配的文件夹')}
            <small>{t('sivu502', '尝试调整搜索条件或检查文件夹是否包含可处理的文件')}</small>
          </p>
        )}
        {hiddenCount > 0 && (
          <Button size="xs" variant="subtle" fullWidth onClick={() => setShowsAll(!showsAll)}>
            {showsAll
              ? t('sivu499', '收起文件夹')
              : `${t('sivu497', '显示更多文件夹')} ${t('sivu498', '{{count}}个', { count: hiddenCount })}`}
          </Button>
        )}
      </div>
      <footer className={css.foot}>
        <small>{t('sivu503', '已选择{{count}}个文件夹', { count: ticked.length })}</small>
        <Button size="xs" variant="subtle" onClick={() => setTicked(folderIdsOf(listed))}>
          {t('sivu22', '全选')}
        </Button>
        <Button size="xs" variant="subtle" mr="auto" onClick={() => setTicked([])}>
          {t('sivu504', '清除')}
        </Button>
        <Button size="xs" onClick={onClose}>
          {t('sivu17', '取消')}
        </Button>
        <Button size="xs" variant="filled" onClick={confirm}>
          {t('sivu220', '确认')}
        </Button>
      </footer>
    </>
  )
})

/**
 * Flattens the tree depth first, so that the rows of an open folder's children follow it directly,
 * one level deeper. If A contains B, an open A gives A at level 1 and B at level 2, while a closed
 * A gives one row.
 */
function toRows(
  folders: CountedFolder[],
  isOpen: (folderId: string) => boolean,
  level = 1,
): (TreeRow & CountedFolder)[] {
  return folders.flatMap((counted) => {
    const { folderId: id, name } = counted.folder
    // A folder without children gets undefined instead of false, which tells it apart from a
    // folder that is merely closed.
    const row = { ...counted, id, name, level, isOpen: counted.children.length ? isOpen(id) : undefined }
    return [row, ...(row.isOpen ? toRows(counted.children, isOpen, level + 1) : [])]
  })
}
