import { Plus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type PropsWithChildren, useCallback, useMemo, useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { IconButton, SidebarGroup } from '../../kit'
import { countTopLevel, treeRows, useFolderActions, useOpenFolders } from '../../library'
import { EntryTree } from './entry-tree'
import css from './nav-folders.module.css'
import { useEntryDrop } from './use-entry-drop'

/** The list is cut to this many rows of the top level until the user unfolds it. */
const TOP_ROWS = 10

/**
 * The folders of the workspace with their documents, and the documents outside of folders. `children` are the groups below
 * the folders. They are part of the drop target, which reaches to the end of the sidebar.
 */
export const NavFolders = observer(function NavFolders({ children }: PropsWithChildren) {
  const t = useText()
  const { dataStore, workspaceStore } = useStores()
  const { add: addFolder } = useFolderActions()
  const { allFolderList: folders } = workspaceStore
  const { originFileData: files } = dataStore
  const [isExpanded, setExpanded] = useState(false)
  const { openIds, setOpen } = useOpenFolders()
  const unfold = useCallback((folderId: string) => setOpen(folderId, true), [setOpen])
  const { overId, dropProps } = useEntryDrop(unfold)

  const hasMore = useMemo(() => countTopLevel({ folders, files }) > TOP_ROWS, [folders, files])
  const rows = useMemo(
    () => treeRows({ folders, files }, openIds, isExpanded ? undefined : TOP_ROWS),
    [folders, files, openIds, isExpanded],
  )
  const addSubfolder = async (folderId: string) => {
    await addFolder(folderId)
    unfold(folderId)
  }
  return (
    <div className={css.drop} data-over={overId === '' || undefined} {...dropProps}>
      <SidebarGroup
        label={t('sivu163', '文件夹')}
        action={
          <IconButton size="sm" label={t('sivu2312', '新建文件夹')} onClick={() => addFolder()}>
            <Plus size={16} />
          </IconButton>
        }
      >
        <EntryTree
          list="homeFolder"
          label={t('sivu163', '文件夹')}
          rows={rows}
          isExpanded={hasMore ? isExpanded : undefined}
          onExpand={setExpanded}
          onToggle={({ id, isOpen }) => setOpen(id, !isOpen)}
          onAddSubfolder={addSubfolder}
          overId={overId}
        />
      </SidebarGroup>
      {children}
    </div>
  )
})
