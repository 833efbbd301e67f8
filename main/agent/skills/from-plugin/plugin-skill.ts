// Generates the skill for a plugin that ships none, from its declared operations or else from the kinds of work that
// it does.
import { compact } from 'es-toolkit'
import type { SkillPluginInfo } from '../../../../bridge/skills'
import type { PluginCapabilityProfile } from '../../tools'
import { inferPluginSkillRouting } from '../infer-routing'
import type { SkillText } from '../skill-file'
import { sanitizeFolderName } from '../skill-folder'
import { buildCapabilitySkillContent, describeOperation } from './capability-content'
import { buildCategorySkillContent, detectPluginCategories } from './categories'

/**
 * Shortens the description only; the instructions list every operation.
 */
const MAX_DESCRIBED_OPERATIONS = 6

export interface GeneratedPluginSkill extends SkillText {
  folderName: string
}

/**
 * The presence of a profile decides, not its contents: one with no operations still takes the
 * first branch and gets the general wording of `listAbilities`.
 */
export function buildPluginSkill(
  plugin: SkillPluginInfo,
  capability?: PluginCapabilityProfile,
): GeneratedPluginSkill {
  const { pluginId } = plugin
  // An empty title or name falls through to the next choice, as `||` treats it like a missing one.
  const title = plugin.title || plugin.name || pluginId
  // An id that cleans to nothing gives `plugin-skill`.
  const folderName = `plugin-${sanitizeFolderName(pluginId).toLowerCase() || 'skill'}`
  // Routing is inferred from the plugin's own words, not from the generated content, whose fixed
  // paragraphs contain words such as `Transcript` that would match.
  const routing = inferPluginSkillRouting(selfDescriptionOf(plugin, capability))

  if (capability) {
    const ids = capability.operations.slice(0, MAX_DESCRIBED_OPERATIONS).map(({ id }) => id)
    return {
      folderName,
      name: sanitizeFolderName(capability.skill.name ?? '').toLowerCase() || folderName,
      description:
        capability.skill.description ?? `${title} 插件技能（capability），支持${listAbilities(ids)}`,
      content: buildCapabilitySkillContent(pluginId, title, capability),
      routing,
    }
  }
  const categories = detectPluginCategories(plugin)
  return {
    folderName,
    name: folderName,
    description: `${title} 插件技能，支持${listAbilities(categories.map(({ label }) => label))}`,
    content: buildCategorySkillContent(plugin, title, categories),
    routing,
  }
}

/**
 * Joining no names gives an empty string, so the fallback applies.
 */
const listAbilities = (names: string[]) => names.join(' / ') || '插件能力调用'

/**
 * Line breaks keep the fields apart: `download video` cannot match with one word in the title and
 * the other in the name. The features are joined with spaces, so there a phrase may span two.
 */
const selfDescriptionOf = (plugin: SkillPluginInfo, capability?: PluginCapabilityProfile) =>
  compact([
    plugin.pluginId,
    plugin.title,
    plugin.name,
    plugin.category,
    plugin.features?.join(' '),
    Object.values(plugin.descriptionLangs ?? {}).join(' '),
    capability?.skill.name,
    capability?.skill.description,
    ...(capability?.operations ?? []).map(describeOperation),
    ...(capability?.workflows ?? []).map((workflow) => JSON.stringify(workflow)),
  ]).join('\n')
