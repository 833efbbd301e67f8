// Turns an installed plugin into skills: those that it ships, or else one that is generated from its manifest.
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { textOf } from '../../../../base/values'
import type { GenerateSkillRequest, PluginSkillResult } from '../../../../bridge/skills'
import { pathExists } from '../../../host'
import { findInstalledPlugin, readPluginCapabilityProfile } from '../../tools'
import { buildSkillTemplate, SKILL_FILE_NAME } from '../skill-file'
import { sanitizeFolderName } from '../skill-folder'
import { addUserSkill } from '../user-skills'
import { buildPluginSkill } from './plugin-skill'

/**
 * Shipped skills win: if at least one is installed, the function returns before it reads the
 * capability profile, and nothing is generated.
 */
export async function generateSkillFromPlugin(request: GenerateSkillRequest): Promise<PluginSkillResult> {
  const pluginId = textOf(request.plugin?.pluginId)
  if (!pluginId) throw new Error('plugin.pluginId is required')
  // Existing skills are overwritten unless the request says `false`; leaving the option out means
  // yes.
  const overwrite = request.overwrite !== false

  const installedSkills = []
  // Folders are added one after another. An error ends the call, and nothing here takes back those
  // added before it.
  for (const folder of await listPluginSkillFolders(pluginId)) {
    const origin = { mode: 'install-from-plugin', pluginId } as const
    const targetPath = await addUserSkill({ ...folder, origin, overwrite })
    installedSkills.push({ folderName: folder.folderName, targetPath })
  }
  // The result has room for one main path, so the first folder supplies it, while
  // `installedSkills` names them all.
  const [first] = installedSkills
  if (first) return { target: 'user', installMode: 'bundled', targetPath: first.targetPath, installedSkills }

  const capability = await readPluginCapabilityProfile(pluginId)
  // The checked id comes last in the spread, so it replaces the request's own value.
  const skill = buildPluginSkill({ ...request.plugin, pluginId }, capability)
  const { folderName, name, description } = skill
  const targetPath = await addUserSkill({
    folderName,
    origin: { mode: 'generate-from-plugin' },
    overwrite,
    skillText: () => buildSkillTemplate(skill),
  })
  return {
    target: 'user',
    installMode: 'generated',
    targetPath,
    skill: { name, description, folderName },
    capabilitySource: capability?.sourcePath,
  }
}

/**
 * A plugin that is not installed gives an empty list, not an error, so the caller goes on to
 * generate a skill from the request.
 */
async function listPluginSkillFolders(pluginId: string) {
  const plugin = await findInstalledPlugin(pluginId)
  if (!plugin) return []
  const parent = join(plugin.pluginDir, 'skills')
  // Most plugins ship no skills.
  const entries = await readdir(parent, { withFileTypes: true }).catch(() => [])
  const folders = []
  // A symbolic link is not a directory for `isDirectory`, so linked folders are skipped.
  for (const entry of entries.filter((entry) => entry.isDirectory())) {
    // The cleaned name is for the target only; the source path needs the name as it is on disk. A
    // name that cleans to nothing is skipped.
    const folderName = sanitizeFolderName(entry.name)
    const sourcePath = join(parent, entry.name)
    if (folderName && (await pathExists(join(sourcePath, SKILL_FILE_NAME))))
      folders.push({ folderName, sourcePath })
  }
  return folders
}
