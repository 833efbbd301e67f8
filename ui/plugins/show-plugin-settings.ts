import { customEvents, eventBus } from '../common/events'

/** Opens the settings at a plugin, or at the list of them all. */
export const showPluginSettings = (aiPluginId?: string) =>
  eventBus.emit(customEvents.showSetting, { tab: 'aiPlugin', ...(aiPluginId && { aiPluginId }) })
