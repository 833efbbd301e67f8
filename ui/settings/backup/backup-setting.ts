import { host } from '../../common/host'
import type { SettingStore } from '../../common/setting-store'
import type { BackupSetting } from '../../common/types'

export const withDefaults = (stored: BackupSetting | undefined): Required<BackupSetting> => ({
  enabled: stored?.enabled ?? false,
  targetPath: stored?.targetPath ?? '',
  restorePath: stored?.restorePath ?? stored?.targetPath ?? '',
  backupType: stored?.backupType ?? 'files',
  lastBackupTime: stored?.lastBackupTime ?? 0,
  nextBackupTime: stored?.nextBackupTime ?? 0,
})

/** Starts from the host's value, since the host sets `lastBackupTime` at each import without telling the window. */
export async function changeBackupSetting(settingStore: SettingStore, change: BackupSetting) {
  const stored = (await host.setting.getSetting('backup')) as BackupSetting | undefined
  settingStore.updateSetting('backup', { ...withDefaults(stored), ...change })
}
