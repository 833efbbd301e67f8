// Follows links of the form sivu://…, from other programs or copied from the application's own menus.
import { reaction } from 'mobx'
import { useEffect } from 'react'
import type { Stores } from '../common/inject'
import { useStores } from '../common/inject'
import { navigate } from '../common/navigate'
import { storeMessage } from '../common/texts'
import type { DeepLinkNavigation } from '../common/types'
import { toast } from '../kit'
import { HOME_PARH, navigateToReader } from '../navigation'
import { followNoteLink, isNoteRoute } from '../notes'

type Library = Pick<Stores, 'dataStore' | 'workspaceStore'>

/** Follows each link that arrives, also the one that the application was started with. */
export function useDeepLinks() {
  const { dataStore, workspaceStore } = useStores()
  useEffect(() => {
    const follow = async (link: DeepLinkNavigation | null) => {
      if (!link) return
      await handleDeepLink(link, { dataStore, workspaceStore }).catch(reportError)
      if (dataStore.deepLinkData === link) dataStore.setDeepLinkData(null)
    }
    return reaction(() => dataStore.deepLinkData, follow, { fireImmediately: true })
  }, [dataStore, workspaceStore])
}

/**
 * Opens the document or folder that the link's parameters name, or the note of a note route. Any other link only brings up
 * the window.
 */
export async function handleDeepLink(link: DeepLinkNavigation, library: Library) {
  const { route, params } = link
  if (params.fileId) await openDocument(params, library)
  else if (params.folderId) openFolder(params.folderId, library)
  else if (isNoteRoute(route)) await followNoteLink(link, library).catch(reportUnsavedNote)
}

async function openDocument(params: Record<string, string>, { dataStore, workspaceStore }: Library) {
  const isHere = params.workspaceId === workspaceStore.curWorkspace?.workspaceId
  const file = dataStore.getFileData(params.fileId)
  if (!isHere) {
    const workspaceName = workspaceStore.getWorkspaceFromId(params.workspaceId ?? '')?.name ?? ''
    toast.error(
      storeMessage('sivu171', '文件不在当前空间下'),
      storeMessage('sivu172', '文件所在空间: {{workspaceName}}', { workspaceName }),
    )
  } else if (!file) {
    toast.error(storeMessage('sivu170', '当前空间下未找到文件'))
  } else if (!(await navigateToReader(file, forReader(params)))) {
    toast.error(storeMessage('sivu13', '文件不存在'), storeMessage('sivu14', '请检查文件是否存在'))
  }
}

function openFolder(folderId: string, { workspaceStore }: Library) {
  const folder = workspaceStore.getFolder(folderId)
  if (!folder) {
    toast.error(storeMessage('sivu173', '未找到文件夹'))
    return
  }
  const title = folder.name || storeMessage('sivu106', '未命名')
  navigate(`${HOME_PARH}/home/${folderId}`, { state: { target: 'homeFolder', title, folderId } })
}

function reportUnsavedNote(error: unknown) {
  console.error('The note of a link was not stored:', error)
  toast.error(storeMessage('sivu243', '保存失败'), error)
}

/** Passes the link's parameters to the reader, without those that would change the tab. */
function forReader(params: Record<string, string>) {
  const { url, isMenu, navMain, target, classify, title, ...rest } = params
  return rest
}
