// The records of the plugin requests and their pushes.
import type { ModelLimits, PluginChatOptions } from '../base/plugin/chat'
import type { InstalledPlugin, PluginManifest } from '../base/plugin/manifest'
import type { AgentPresetCategory } from './ai'
import type { DocumentPlace, Failure, OpenRecord } from './records'

export type * from '../base/plugin/manifest'

// Lists, installs and settings

/** The installed table, by plugin id. */
export type InstalledPlugins = Map<string, InstalledPlugin>

export interface PluginList {
  success: boolean
  data: PluginManifest[]
}

export interface OnlinePluginList extends PluginList {
  source: 'online' | 'local'
}

export type PluginInstallResult =
  /** `plugin` comes with imports only. */
  | { success: true; pluginsConfig: InstalledPlugins; plugin?: InstalledPlugin }
  | { success: false; error: string }

/** An install that failed says why as text; a request that failed around it has the short error. */
export type PluginInstallReply = PluginInstallResult | Failure

/** The stored settings of all plugins, by plugin id. */
export type PluginSettings = OpenRecord

export interface PluginsConfig {
  mainConfig: InstalledPlugins
  config: PluginSettings
  aiAgentConfig: AgentPresetCategory[] | null
}

// Chats

/** The choice of service and model. Further fields are passed on to the plugin. */
export interface PluginChatConfig extends ModelLimits, OpenRecord {
  serviceId?: string
  modelId?: string
  embeddingServiceId?: string
  embeddingModelId?: string
}

export interface PluginChatRequest
  extends Pick<
    PluginChatOptions,
    'query' | 'modelName' | 'prompt' | 'historyMessages' | 'contexts' | 'temperature'
  > {
  fileList?: (DocumentPlace & { name: string; fileId: string })[]
  config?: PluginChatConfig
  /** The caller's tag, which comes back in each push. */
  from?: string
}

export type PluginChatReply = { success: true; data: string; chatId: string; contextUsed: true } | Failure

export interface PluginExplainRequest
  extends Pick<PluginChatRequest, 'query' | 'modelName' | 'prompt' | 'config'> {
  signalId: string
}

export interface PluginStopRequest {
  pluginId: string
  /** The kind of request to stop, such as "chat" or "translate". */
  type?: string
  signalId: string
}

// Pushes

export interface PluginNotifications {
  /** `percentage` has two decimals; it is "-1.00" when the server gives no length. */
  'plugin-update:progress': { signalId: string; pluginId: string; percentage: string }
  /** The downloader plugin's own event data, and the id of its job. */
  'ytdlp:progress': OpenRecord & { signalId: unknown }
}
