// Collects the plugins for one kind of service, whether they are installed or only listed.

import type { PluginManifest } from '../../../bridge/plugins'
import { compareNames } from '../../common/name-order'
import { getPluginId, getPluginLabel, hasPluginCategory, supportsCurrentPlatform } from '../plugin-records'
import type { PluginStore } from '../plugin-store'

export type PluginRegistry = Pick<PluginStore, 'mainConfig' | 'onlinePluginList' | 'isDisabled'>

export interface PluginServiceOption {
  id: string
  label: string
  /** Installed and not disabled. */
  installed: boolean
  /** Known only from the plugin list. */
  isOnline: boolean
  manifest: PluginManifest
}

interface ServiceQuery {
  pluginStore: PluginRegistry
  matcher(record: PluginManifest): boolean
  excludeIds?: readonly string[]
  sort?(a: PluginServiceOption, b: PluginServiceOption): number
}

const HIDDEN_LEGACY_PDF_PARSE_PLUGIN_IDS = ['Mineru']

export function collectPluginServiceOptions({
  pluginStore,
  matcher,
  excludeIds = [],
  sort = installedFirst,
}: ServiceQuery): PluginServiceOption[] {
  const { mainConfig, onlinePluginList } = pluginStore
  const enabled = [...mainConfig.values()].filter((record) => !pluginStore.isDisabled(getPluginId(record)))
  const ids = new Set([...enabled, ...onlinePluginList].filter(matcher).map(getPluginId))
  for (const id of ['', ...excludeIds]) ids.delete(id.trim())
  return [...ids]
    .flatMap((id) => {
      const manifest = resolvePluginManifest(pluginStore, id)
      if (!manifest || !supportsCurrentPlatform(manifest)) return []
      const isOnline = !mainConfig.has(id)
      const installed = !isOnline && !pluginStore.isDisabled(id)
      return { id, label: getPluginLabel(manifest), installed, isOnline, manifest }
    })
    .sort(sort)
}

export const collectPdfParsePluginOptions = (pluginStore: PluginRegistry) =>
  collectPluginServiceOptions({
    pluginStore,
    matcher: (record) => hasPluginCategory(record, 'pdfParse'),
    excludeIds: HIDDEN_LEGACY_PDF_PARSE_PLUGIN_IDS,
  })

/** Whether there is a plugin for the conversion, even if it still has to be installed. */
export const hasPdfParsePlugin = (pluginStore: PluginRegistry) =>
  collectPdfParsePluginOptions(pluginStore).length > 0

/** Returns the installed manifest laid over the entry of the plugin list, or whichever of the two exists. */
export function resolvePluginManifest(pluginStore: PluginRegistry, pluginId: string): PluginManifest | null {
  const installed = pluginStore.mainConfig.get(pluginId)
  const listed = pluginStore.onlinePluginList.find((entry) => getPluginId(entry) === pluginId)
  if (!installed || !listed) return installed ?? listed ?? null
  return {
    ...listed,
    ...installed,
    platforms: installed.platforms?.length ? installed.platforms : listed.platforms,
  }
}

const installedFirst = (a: PluginServiceOption, b: PluginServiceOption) =>
  Number(b.installed) - Number(a.installed) || compareNames(a.label, b.label)
