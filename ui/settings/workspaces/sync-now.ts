// Runs a sync that the user has started with the button "Sync".
import { observable, runInAction } from 'mobx'
import type { Stores } from '../../common/inject'
import { storeMessage } from '../../common/texts'
import type { WebdavProfile, WorkspaceRecord } from '../../common/types'
import { toast } from '../../kit'
import { profilesOf } from '../sync/profiles'
import { conflictStrategyOf } from './webdav-config'

type SyncStores = Pick<Stores, 'settingStore' | 'syncStore' | 'workspaceStore'>

/** Kept outside the page, since a sync continues after the settings are closed. */
export const runningSync = observable({ isRunning: false })

export async function syncNow(stores: SyncStores, workspace: WorkspaceRecord) {
  const { webdavConfig } = workspace
  const profile = profilesOf(stores.settingStore.settings).find(({ id }) => id === webdavConfig?.id)
  if (!webdavConfig?.syncEnabled) return reportFailure(storeMessage('sivu1024', '请先启用空间同步'))
  if (!profile) return reportFailure(storeMessage('sivu1025', '请先选择 WebDAV 配置'))
  setRunning(true)
  try {
    await syncAndReport(stores, workspace, profile)
  } finally {
    setRunning(false)
  }
}

async function syncAndReport(stores: SyncStores, workspace: WorkspaceRecord, profile: WebdavProfile) {
  const { workspaceId, path, webdavConfig } = workspace
  const { url, username, password } = profile
  const settings = {
    url,
    username,
    password,
    path,
    remotePath: webdavConfig?.remotePath || '',
    strategy: webdavConfig?.syncStrategy || 'both',
    conflictStrategy: conflictStrategyOf(webdavConfig),
  }
  const result = await stores.syncStore.syncSpace(settings, workspaceId)
  const isSynced = result !== false && result.success
  if (isSynced)
    toast.success(storeMessage('sivu1026', '同步成功'), storeMessage('sivu1027', '空间数据已成功同步'))
  else if (result) reportFailure(result)
  else reportFailure(storeMessage('sivu1028', '同步过程中发生错误'))

  const latest = stores.workspaceStore.getWorkspaceFromId(workspaceId)
  if (!latest) return
  await stores.workspaceStore
    .createWorkspace({
      ...latest,
      webdavConfig: { ...latest.webdavConfig, syncStatus: isSynced ? 'idle' : 'error' },
    })
    .catch((error) => console.error('The outcome of a sync was not stored:', error))
}

function reportFailure(reason: unknown) {
  toast.error(storeMessage('sivu1023', '同步失败'), reason)
}

function setRunning(isRunning: boolean) {
  runInAction(() => {
    runningSync.isRunning = isRunning
  })
}
