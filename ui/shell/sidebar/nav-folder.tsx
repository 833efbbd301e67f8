/*
 * Draws one folder row with its menu, keys and drag behaviour, for both the folder tree and the
 * favourites. The list decides which actions are offered. Most of them go to the shared folder
 * actions, while adding a subfolder and editing the settings are passed back to the parent, which
 * owns the unfolded rows and the dialog.
 */
import { Download, FolderInput, Link, PencilLine, Plus, Settings2, Star, StarOff, Trash2 } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { FolderRecord } from '../../common/types'
import { ActionMenu, IconButton, type MenuAction, type TreePlace } from '../../kit'
import {
  entryDragProps,
  FolderBox,
  FolderButton,
  type FolderButtonHandle,
  type FolderListType,
  favouriteText,
  useFolderActions,
} from '../../library'

interface NavFolderProps {
  folder: FolderRecord
  place: TreePlace
  list: FolderListType
  isOver: boolean
  onAddSubfolder(): void
  onEdit(): void
}

/** A folder in the sidebar. Among the favourites it can be neither moved, exported nor deleted. */
export function NavFolder({ folder, place, list, isOver, onAddSubfolder, onEdit }: NavFolderProps) {
  const t = useText()
  const folders = useFolderActions()
  const { libraryExports } = useStores()
  const exportAction: MenuAction = {
    icon: Download,
    text: t('sivu1283', '导出当前文件夹'),
    run: () => libraryExports.exportWorkspaceFolderToZip(folder),
  }
  const row = useRef<FolderButtonHandle>(null)
  const isInTree = list === 'homeFolder'
  // Folders go only two levels deep, so a folder that already has a parent gets no button for a
  // subfolder.
  const canHaveSubfolders = isInTree && !folder.pid

  // FolderButton looks after the editing itself and reports the new name through onSave, so no
  // renaming state is kept here.
  const rename = () => row.current?.focus()
  const moveToTrash = () => folders.moveToTrash(folder)
  const press = ({ key }: KeyboardEvent) => {
    if (key === 'F2') rename()
    // Keeps the key in step with the menu, which offers deletion only in the tree.
    if (key === 'Delete' && isInTree) void moveToTrash()
  }

  const actions: MenuAction[] = [
    {
      icon: folder.isFavorate ? StarOff : Star,
      text: t(...favouriteText(folder)),
      run: () => folders.toggleFavourite(folder),
    },
    { icon: Link, text: t('sivu158', '复制链接'), run: () => folders.copyLink(folder) },
    ...(isInTree ? [exportAction] : []),
    { icon: PencilLine, text: t('sivu159', '重命名'), run: rename, startsGroup: true },
    { icon: Settings2, text: t('sivu160', '文件夹设置'), run: onEdit },
  ]
  if (isInTree) {
    // Added last, so that deletion stays at the end of the menu in a group of its own.
    actions.push(
      {
        icon: FolderInput,
        text: t('sivu235', '移动到'),
        // Offers only folders of the top level, since a target with a parent would create a third
        // level, and leaves out the folder itself.
        box: (close) => (
          <FolderBox
            isOffered={({ pid, folderId }) => !pid && folderId !== folder.folderId}
            onSelectFolder={({ folderId }) => {
              // The box closes at once and does not wait for the move to finish.
              close()
              void folders.move(folder, folderId)
            }}
          />
        ),
      },
      { icon: Trash2, text: t('sivu18', '删除'), run: moveToTrash, isDestructive: true, startsGroup: true },
    )
  }

  return (
    <FolderButton
      ref={row}
      folder={folder}
      place={place}
      onSave={(name) => folders.rename(folder, name)}
      onKeyDown={press}
      data-drop={folder.folderId}
      data-over={isOver || undefined}
      actions={
        <>
          {canHaveSubfolders && (
            <IconButton size="sm" label={t('sivu2313', '新建子文件夹')} onClick={onAddSubfolder}>
              <Plus size={16} />
            </IconButton>
          )}
          <ActionMenu actions={actions} />
        </>
      }
      {...(isInTree && entryDragProps(folder))}
    />
  )
}
