import type { PluginManifest } from '../../../bridge/plugins'
import type { Sivu } from '../../common/host'
import type { OpenRecord } from '../../common/types'
import type { ProviderModelGroup } from '../providers'
import type { PluginAPI } from './plugin-api'

/** The properties of a plugin's screen. The records are copies, so changing them has no effect. */
export interface PluginComponentProps {
  preload: Sivu
  pluginAPI: PluginAPI
  /** The plugin's entry on the plugin page, with `needUpdate` and `newVersion` if there is a newer version. */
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
