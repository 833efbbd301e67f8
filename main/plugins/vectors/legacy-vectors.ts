import { cp } from 'node:fs/promises'
import { join } from 'node:path'
import { appLogger, getAppPaths, pathExists, removeInside } from '../../host'

const LEGACY_FOLDER = 'vector-store'

/**
 * Moves vectors out of the plugin folder, where earlier versions stored them. Files that exist in the new folder are
 * newer and are kept.
 */
export async function migrateLegacyVectors(folder: string): Promise<void> {
  const plugins = getAppPaths().aiPlugin.path
  const legacy = join(plugins, LEGACY_FOLDER)
  if (!(await pathExists(legacy))) return
  try {
    await cp(legacy, folder, { recursive: true, force: false })
    await removeInside(plugins, LEGACY_FOLDER)
    console.log(`Removed legacy vector database path: ${legacy}`)
  } catch (error) {
    appLogger.error('Failed to migrate legacy vector store:', error)
  }
}
