// The actions for folders, wherever they are listed.
import { useMemo } from 'react'
import { removeFolder } from '../../common/folders'
import { useStores } from '../../common/inject'
import { navigate } from '../../common/navigate'
import { storeMessage } from '../../common/texts'
import type { FolderRecord } from '../../common/types'
import { copyText, toast } from '../../kit'
import { HOME_PAGE, tabsStore } from '../../navigation'
import type { FolderListType, WorkspaceStore } from '../stores'

export class FolderActions {
  constructor(private readonly workspaces: WorkspaceStore) {}

  /** `list` is the list of the sidebar in which the folder is then marked as open. */
  open = ({ folderId, name: title }: FolderRecord, list: FolderListType = 'homeFolder') => {
    this.workspaces.setSelectFolderType(list)
    navigate(`${HOME_PAGE}/${folderId}`, { state: { target: 'homeFolder', title, folderId } })
  }

  /** Adds a folder without a name, in front of the others. */
  add = async (parentId?: string) => {
    try {
      await this.workspaces.addFolder(parentId)
    } catch (error) {
      console.error('The folder could not be created:', error)
      toast.error(storeMessage('sivu243', '保存失败'), error)
    }
  }

  toggleFavourite = ({ favorateTime: _, ...folder }: FolderRecord) =>
    this.workspaces.updateFolder(
      folder.isFavorate
        ? { ...folder, isFavorate: false }
        : { ...folder, isFavorate: true, favorateTime: Date.now() },
    )

  rename = ({ folderId }: FolderRecord, name: string) => this.workspaces.updateFolderName(folderId, name)

  change = (folder: FolderRecord) => this.workspaces.updateFolder(folder)

  copyLink = ({ folderId, workspaceId }: FolderRecord) =>
    copyText(`sivu://#/sivu/home/${folderId}?workspaceId=${workspaceId}&folderId=${folderId}`)

  /** `pid` is the id of a folder at the top level, or empty for the top level itself. */
  move = async (folder: FolderRecord, pid: string) => {
    if ((folder.pid ?? '') === pid) return
    if (this.workspaces.allFolderList.some((other) => other.pid === folder.folderId)) {
      toast.error(storeMessage('sivu162', '目前只支持创建二级文件夹，当前移动文件夹包含子文件夹'))
      return
    }
    await this.workspaces.updateFolder({ ...folder, pid })
  }

  /** Deletes the folder with its content. When it was open, its parent or a neighbour is opened. */
  moveToTrash = async (folder: FolderRecord) => {
    const { allFolderList, selectFolderType } = this.workspaces
    const { data: remaining, ids } = removeFolder(allFolderList, folder.folderId, true)
    const shownId = tabsStore.lastActiveKey.split('/').at(-1) ?? ''
    const trashed = this.workspaces.softDeleteFolder(folder)
    if (ids.has(shownId)) {
      const from = allFolderList.findIndex(({ folderId }) => folderId === folder.folderId)
      const next =
        remaining.find(({ folderId }) => folderId === folder.pid) ??
        allFolderList.slice(from).find(({ folderId }) => !ids.has(folderId)) ??
        remaining.at(-1)
      if (next && selectFolderType === 'homeFolder') this.open(next)
      else navigate(HOME_PAGE)
    }
    await trashed
  }
}

export function useFolderActions(): FolderActions {
  const { workspaceStore } = useStores()
  return useMemo(() => new FolderActions(workspaceStore), [workspaceStore])
}
