// Brings back what a full backup holds beside the libraries.
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { omit } from 'es-toolkit'
import { isRecord } from '../../../base/values'
import type { OpenRecord, SettingsRecord } from '../../../bridge/records'
import {
  getAppPaths,
  parseSettings,
  readEncryptedJson,
  readEncryptedPluginConfig,
  replaceSettings,
  settingsPath,
  userDataFolder,
  writeEncryptedJson,
} from '../../host'
import { runLibraryJob } from '../workspaces/library-jobs'
import { pluginConfigFiles } from './folder-copy'
import { type FolderRestore, restoreFolder } from './restore-folder'

/** The list of workspaces is merged instead of replaced. */
export async function restoreSivuData(source: string) {
  let settings: SettingsRecord | undefined
  await restoreIntoUserData({
    source,
    target: getAppPaths().sivuData.path,
    filter: (entry) => !(entry.isDirectory() && entry.name === 'workspace'),
    async beforeMoving(staging, files) {
      const name = basename(settingsPath())
      if (!files.includes(name)) return
      settings = parseSettings(await readFile(join(staging, name), 'utf8'))
      if (!settings) throw new Error(`${name} is damaged`)
    },
  })
  // The host keeps the settings in memory, and would write the old ones back with the next change.
  if (settings) await replaceSettings(settings)
}

export const restorePluginData = (source: string) =>
  restoreIntoUserData({
    source,
    target: getAppPaths().aiPlugin.path,
    filter: pluginConfigFiles,
    async beforeMoving(staging, files) {
      for (const name of files.filter((one) => one.toLowerCase() === 'config.json'))
        await keepProgramPaths(join(staging, name))
    },
  })

function restoreIntoUserData(restore: Omit<FolderRestore, 'root'>) {
  const root = userDataFolder()
  return runLibraryJob(root, 'restore', () => restoreFolder({ ...restore, root }))
}

/** A plugin runs the program that its `programPath` names, so a backup must not choose it. */
async function keepProgramPaths(stagedConfig: string) {
  // A parser's message would quote the credentials around the fault.
  const restored = await readEncryptedJson(stagedConfig).catch(() => undefined)
  if (!isRecord(restored)) throw new Error(`${basename(stagedConfig)} is damaged`)
  const sections = new Map(Object.entries(restored).map(([id, one]) => [id, withoutProgramPath(one)]))
  for (const [id, local] of Object.entries(await readEncryptedPluginConfig())) {
    if (isRecord(local) && 'programPath' in local)
      sections.set(id, { ...(sections.get(id) as OpenRecord | undefined), programPath: local.programPath })
  }
  await writeEncryptedJson(stagedConfig, Object.fromEntries(sections))
}

const withoutProgramPath = (section: unknown) =>
  isRecord(section) ? omit(section, ['programPath']) : section
