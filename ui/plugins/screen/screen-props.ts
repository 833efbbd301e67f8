import type { PluginManifest } from '../../../bridge/plugins'
import type { Sivu } from '../../common/host'
import type { OpenRecord } from '../../common/types'
import type { ProviderModelGroup } from '../providers'
import type { PluginAPI } from './plugin-api'

/** What a plugin's screen gets. The records are copies: changing them changes nothing. */
export interface PluginComponentProps {
  preload: Sivu
  pluginAPI: PluginAPI
  /** As the plugin page lists it, with `needUpdate` and `newVersion` when there is a newer one. */
  pluginManifest: PluginManifest
  pluginConfig: unknown
  mainConfig: PluginManifest | undefined
  /** The enabled translation plugins with their chat models. */
  pluginList: ProviderModelGroup[]
  /** Replaces and saves the plugin's settings. */
  updateData(config: OpenRecord): Promise<void>
  lang: string
  locale: string
  isDark: boolean
}
