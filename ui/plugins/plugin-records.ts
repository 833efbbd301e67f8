// Reads the record of a plugin, which is the manifest of an installed one or an entry of the plugin list.
import { interfaceLanguages, toInterfaceLanguage } from '../../base/interface-languages'
import { textOf } from '../../base/values'
import type { LocalizedText, PluginManifest } from '../../bridge/plugins'
import { getLocalFileUrl } from '../common/addresses'
import { host } from '../common/host'
import { currentLanguage } from '../common/texts'

export type PluginRecord = Partial<PluginManifest>

const PLATFORMS = ['win32', 'darwin', 'linux']

export const getPluginId = (record: PluginRecord) => textOf(record.pluginId) || textOf(record.provider?.value)

/** The plugin's name in lists of providers. */
export const getPluginLabel = (record: PluginRecord) =>
  localized(record.titleLangs, currentLanguage()) ||
  textOf(record.provider?.label) ||
  textOf(record.title) ||
  getPluginId(record)

/** The plugin's name on the plugin page. */
export const getPluginTitle = (record: PluginRecord, language: string) =>
  localized(record.titleLangs, language) || textOf(record.title) || textOf(record.name) || getPluginId(record)

export const getPluginDescription = (record: PluginRecord, language: string) =>
  localized(record.descriptionLangs, language) || textOf(record.description)

export const getPluginCategories = (record: PluginRecord): string[] =>
  textOf(record.category)
    .split(',')
    .map((category) => category.trim().toLowerCase())
    .filter(Boolean)

export const hasPluginCategory = (record: PluginRecord, category: string) =>
  getPluginCategories(record).includes(category.trim().toLowerCase())

/** Whether the plugin recognises speech. Its features are checked only if it has no categories. */
export function isAsrPluginService({ category, categories, features, capabilities }: PluginRecord): boolean {
  const named = wordsOf(category, categories)
  if (named.length) return named.some((word) => word.includes('asr'))
  return wordsOf(features, capabilities).some((word) => /asr|speech|transcript/.test(word))
}

export const isPluginSupportedOnPlatform = (record: PluginRecord, platform: string) =>
  PLATFORMS.includes(platform) && platformsOf(record).includes(platform)

/** A record without platforms is offered on all of them. */
export const supportsCurrentPlatform = (record: PluginRecord) =>
  platformsOf(record).length === 0 || isPluginSupportedOnPlatform(record, host.platform)

export const resolvePluginIconUrl = ({ localIcon, icon }: PluginRecord) =>
  getLocalFileUrl(textOf(localIcon)) || textOf(icon).replaceAll('@', '%40')

function localized(texts: LocalizedText | undefined, language: string): string {
  const candidates = [language, ...interfaceLanguages[toInterfaceLanguage(language)].fallbacks]
  return candidates.map((code) => textOf(texts?.[code])).find(Boolean) ?? ''
}

const wordsOf = (...values: unknown[]) =>
  values
    .flat()
    .map((value) => textOf(value).toLowerCase())
    .filter(Boolean)

const platformsOf = ({ platforms }: PluginRecord) =>
  Array.isArray(platforms) ? platforms.filter(Boolean) : []
