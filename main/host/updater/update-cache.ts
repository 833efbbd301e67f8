// The folder for a downloaded release until it is installed.
import { rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { hasOwnUserData, resolveUserDataPath } from '../paths'

const FOLDER_NAME = 'sivu-updater'
const systemCaches: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'Library/Caches',
  win32: 'AppData/Local',
}

/**
 * A separate user data folder keeps its downloads inside itself. Otherwise the cache folder of the
 * system is used, with `.cache` in the home folder for platforms that the table doesn't name, such
 * as Linux.
 */
export const updateCacheFolder = () =>
  hasOwnUserData
    ? resolveUserDataPath(FOLDER_NAME)
    : join(homedir(), systemCaches[process.platform] ?? '.cache', FOLDER_NAME)

/**
 * Logs a failure instead of throwing, so a caller goes on even if the files remain. A folder that
 * doesn't exist counts as cleared.
 */
export async function clearUpdaterCache() {
  try {
    console.log('Clearing update cache at:', updateCacheFolder())
    await rm(updateCacheFolder(), { recursive: true, force: true })
    console.log('Update cache cleared successfully')
  } catch (error) {
    console.error('Failed to clear update cache:', error)
  }
}
