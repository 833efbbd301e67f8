/*
 * Binds the backup requests to their handlers; a restore also has to bring the running app's theme
 * in line.
 */
import { type RequestGroup, readSetting } from '../../host'
import { checkBackupType } from './backup-folder'
import { backupFiles } from './document-backup'
import { backupAll } from './full-backup'
import { restoreBackup } from './restore'

export const backupRequests: RequestGroup = ({ platform }) => ({
  'file.backupFiles': backupFiles,
  'file.backupAll': backupAll,
  'file.checkBackupType': checkBackupType,
  async 'file.restoreBackup'(folder, chosen) {
    const result = await restoreBackup(folder, chosen)
    // The restore may have replaced the stored settings, so the theme is read only afterwards.
    if (result.success) platform.theme.source = readSetting('themeSource') ?? 'system'
    return result
  },
})
