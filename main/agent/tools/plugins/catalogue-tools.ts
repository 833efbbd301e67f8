// The tools that list the installed plugins and what they offer.
import { z } from 'zod'
import type { InstalledPlugin } from '../../../../base/plugin/manifest'
import { optionalFlag, optionalInteger, optionalText, requireText } from '../inputs'
import { readPluginCapabilityProfile } from './capability'
import { listInstalledPlugins, normalizePluginValue } from './installed'
import { definePluginTool } from './plugin-tool'

/**
 * Lets the model find out what it can call before it calls a plugin. One tool returns the
 * operations that a single plugin declares, the other filters the installed plugins and returns a
 * short record of each match. Neither calls a method of a plugin.
 */
export const pluginCapability = definePluginTool({
  name: 'plugin.capability',
  description: 'Load plugin capability profile from agent.capability.json/capability.json.',
  fallback: 'Failed to read plugin capability',
  input: { pluginId: z.string() },
  async run(input) {
    const pluginId = requireText(input.pluginId, 'pluginId')
    const profile = await readPluginCapabilityProfile(pluginId)
    if (profile) return { pluginId, profile }
    // An unknown plugin, a missing file and a file without a valid operation all end here, because
    // the reader returns undefined for each.
    return { success: false, pluginId, error: { message: 'Plugin capability file not found or invalid' } }
  },
})

export const pluginList = definePluginTool({
  name: 'plugin.list',
  description: 'List installed Sivu plugins and their basic metadata.',
  fallback: 'Failed to list installed plugins',
  input: {
    query: optionalText,
    category: optionalText,
    needModel: optionalFlag,
    limit: optionalInteger(1, 200),
  },
  async run({ needModel, limit = 60, ...input }) {
    const [query, category] = [normalizePluginValue(input.query), normalizePluginValue(input.category)]
    // A plugin must pass all three filters, and a filter without a value lets everything through.
    // `needModel: false` is a value: it keeps the plugins that set the flag to false or leave it
    // out.
    const plugins = (await listInstalledPlugins())
      .filter((plugin) => !category || normalizePluginValue(plugin.category) === category)
      .filter((plugin) => needModel === undefined || Boolean(plugin.needModel) === needModel)
      .filter((plugin) => searchTextOf(plugin).includes(query))
    // The total is taken before the cut, so 75 matches without a limit give a total of 75 and 60
    // items.
    return { total: plugins.length, items: plugins.slice(0, limit).map(summarize) }
  },
})

/**
 * Must be lower case, because the normalized query is. The translated descriptions are searched as
 * JSON, so a query can also match a language key.
 */
const searchTextOf = ({
  pluginId,
  title,
  name,
  category,
  description,
  descriptionLangs = {},
}: InstalledPlugin) =>
  [pluginId, title, name, category, description, JSON.stringify(descriptionLangs)]
    .filter(Boolean)
    .join(' ')
    .toLowerCase()

function summarize(plugin: InstalledPlugin) {
  const {
    pluginId,
    title,
    name,
    category,
    version,
    features = [],
    needModel = false,
    descriptionLangs = {},
  } = plugin
  return { pluginId, title, name, category, version, features, needModel, descriptionLangs }
}
