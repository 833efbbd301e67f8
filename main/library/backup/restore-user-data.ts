// Restores the settings and the plugins' configuration. `main/library/foreign` decides which of them a backup may
// change.
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isRecord } from '../../../base/values'
import type { SettingsRecord } from '../../../bridge/records'
import {
  foldName,
  getAppPaths,
  parseSettings,
  protectPasswords,
  readEncryptedJson,
  readEncryptedPluginConfig,
  readSetting,
  replaceSettings,
  settingsPath,
  userDataFolder,
  writeEncryptedJson,
  writeJson,
} from '../../host'
import { restoredPluginOptions } from '../foreign/foreign-plugin-options'
import { hasServices, restoredServices } from '../foreign/foreign-services'
import { restoredSettings } from '../foreign/foreign-settings'
import { runLibraryJob } from '../workspaces/library-jobs'
import { type Filter, pluginConfigFiles } from './folder-copy'
import { type FolderRestore, restoreFolder } from './restore-folder'

/**
 * Restores the settings and the files beside them. The list of workspaces is left out, because it is merged instead of
 * replaced.
 */
export async function restoreSivuData(source: string) {
  let settings: SettingsRecord | undefined
  await restoreIntoUserData({
    source,
    target: getAppPaths().sivuData.path,
    filter: (entry) => !(entry.isDirectory() && entry.name === 'workspace'),
    async beforeMoving(staging, files) {
      const name = basename(settingsPath())
      if (!files.includes(name)) return
      const stored = parseSettings(await readFile(join(staging, name), 'utf8'))
      if (!stored) throw new Error(`${name} is damaged`)
      settings = restoredSettings(stored, readSetting(), hasServices(await readServiceFile()))
      // The file must have the right settings already, because the host may be killed before it stores them itself.
      await writeJson(join(staging, name), protectPasswords(settings), 2)
    },
  })
  // The host keeps the settings in memory, and would write the old ones back with the next change.
  if (settings) await replaceSettings(settings)
}

export const SERVICE_FILE = 'agent-services.json'

/** Functions that change the copies of these files before they are moved to their places. */
const pluginFiles: Record<string, (staged: string) => Promise<void>> = {
  'config.json': async (staged) => {
    // The parser's error isn't passed on, because it would quote the credentials around the damaged place.
    const options = await readEncryptedJson(staged).catch(() => undefined)
    if (!isRecord(options)) throw new Error(`${basename(staged)} is damaged`)
    const [present, services] = [await readEncryptedPluginConfig(), await readServiceFile()]
    await writeEncryptedJson(staged, restoredPluginOptions(options, present, hasServices(services)))
  },
  [SERVICE_FILE]: async (staged) => {
    await writeJson(staged, restoredServices(await readServiceFile(staged), await readServiceFile()), 2)
  },
}

/** Returns undefined for a missing or damaged file. */
export async function readServiceFile(path = join(getAppPaths().aiPlugin.path, SERVICE_FILE)) {
  try {
    return JSON.parse(await readFile(path, 'utf8'))
  } catch {
    return undefined
  }
}

export const restorePluginData = (source: string) =>
  restoreIntoUserData({
    source,
    target: getAppPaths().aiPlugin.path,
    filter: pluginConfigFiles,
    async beforeMoving(staging, files) {
      for (const name of files) await pluginFiles[name]?.(join(staging, name))
    },
  })

function restoreIntoUserData(restore: Omit<FolderRestore, 'root'>) {
  const root = userDataFolder()
  const filter: Filter = (entry, path) => !isMisspelt(entry.name) && restore.filter(entry, path)
  return runLibraryJob(root, 'restore', () => restoreFolder({ ...restore, root, filter }))
}

/**
 * Returns whether a disk would take this file or folder for one that is left out or changed by a restore, although it has
 * another name.
 */
const isMisspelt = (name: string) =>
  ['workspace', basename(settingsPath()), ...Object.keys(pluginFiles)].some(
    (known) => known !== name && foldName(known) === foldName(name),
  )
