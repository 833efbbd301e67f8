// Builds the list of cards on the plugin page, and filters it.
import { groupBy, upperFirst } from 'es-toolkit'
import { textOf } from '../../../base/values'
import { isNewerVersion } from '../../../base/versions'
import type { InstalledPlugins, PluginManifest } from '../../../bridge/plugins'
import type { LookUp } from '../../common/texts'
import { getPluginDescription, getPluginTitle } from '../../plugins'

export interface PluginEntry extends PluginManifest {
  /** The plugin is offered in the list, but not installed. */
  isOnline?: boolean
  /**
   * Set together with newVersion by entryOf, and only for installed plugins.
   */
  needUpdate?: boolean
  newVersion?: string
}

export interface PluginFilter {
  search: string
  category: string
}

// Categories are trimmed, so no real category begins with a space.
export const ALL_CATEGORY = ' all'
/**
 * Groups the plugins without a category. The leading space keeps it apart from a real category
 * called "none".
 */
const UNCATEGORIZED = ' none'

/**
 * Entries with these ids are left out whether they are listed, installed or both.
 */
const HIDDEN_LEGACY_PLUGIN_IDS = new Set(['Mineru'])

/** Returns the listed plugins in their order, followed by installed plugins that are not in the list. */
export function buildEntries(listed: PluginManifest[], installed: InstalledPlugins): PluginEntry[] {
  // A Map keeps the place where a key was first set. If an id is listed twice, the later offer
  // wins but stays at the earlier position.
  const entries = new Map<string, PluginEntry>()
  for (const offer of listed) entries.set(offer.pluginId, entryOf(offer, installed.get(offer.pluginId)))
  for (const [pluginId, plugin] of installed) if (!entries.has(pluginId)) entries.set(pluginId, plugin)
  return [...entries.values()].filter(({ pluginId }) => !HIDDEN_LEGACY_PLUGIN_IDS.has(pluginId))
}

export function filterEntries(entries: PluginEntry[], { search, category }: PluginFilter, language: string) {
  // An empty search needs no special case, because every text includes the empty string.
  const wanted = search.trim().toLowerCase()
  return entries.filter(
    (entry) =>
      (category === ALL_CATEGORY || category === categoryKeyOf(entry)) &&
      searchTextOf(entry, language).includes(wanted),
  )
}

export function categoryOptions(entries: PluginEntry[], t: LookUp): { value: string; label: string }[] {
  // The number in each label is the size of the group among the entries passed in, so the caller
  // decides whether a search affects it.
  const options = Object.entries(groupBy(entries, categoryKeyOf))
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([key, { length }]) => ({ value: key, label: `${categoryLabel(key, t)} (${length})` }))
  return [{ value: ALL_CATEGORY, label: t('sivu1068', '全部分类') }, ...options]
}

/**
 * Joins the offer with the installed plugin. Without an installed one, the offer itself becomes
 * the entry. With an installed 1.0.3 and an offered 1.0.11, the entry keeps the installed manifest
 * and only takes newVersion from the offer.
 */
function entryOf(offer: PluginManifest, installed: PluginManifest | undefined): PluginEntry {
  if (!installed) return { ...offer, isOnline: true }
  // An equal or older offer changes nothing, so a copy that is ahead of the list is never offered
  // a downgrade.
  if (!isNewerVersion(offer.version, installed.version)) return installed
  return { ...installed, needUpdate: true, newVersion: offer.version }
}

const categoryKeyOf = ({ category }: PluginEntry) => textOf(category) || UNCATEGORIZED

function categoryLabel(key: string, t: LookUp): string {
  // Turns 'pdfParse' into 'pdf Parse', which upperFirst makes 'Pdf Parse'. A key of nothing but
  // dashes ends up empty and gets the uncategorized label.
  const words = key.replace(/[_-]/g, ' ').replace(/([a-z])([A-Z])/g, '$1 $2')
  return (key !== UNCATEGORIZED && upperFirst(words.trim())) || t('sivu1065', '未分类')
}

/**
 * Includes the title in the user's language as well as the plain one, so either finds the plugin.
 * The space between the fields keeps the end of one and the start of the next from forming a word.
 */
function searchTextOf(entry: PluginEntry, language: string): string {
  const { title, name, pluginId, category } = entry
  return [
    getPluginTitle(entry, language),
    title,
    name,
    pluginId,
    category,
    getPluginDescription(entry, language),
  ]
    .map(textOf)
    .filter(Boolean)
    .join(' ')
    .toLowerCase()
}
