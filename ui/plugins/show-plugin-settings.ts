import { customEvents, eventBus } from '../common/events'

/** Opens the settings of a plugin, or the list of all plugins. */
export const showPluginSettings = (aiPluginId?: string) =>
  eventBus.emit(customEvents.showSetting, { tab: 'aiPlugin', ...(aiPluginId && { aiPluginId }) })
