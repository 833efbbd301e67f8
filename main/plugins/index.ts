// Plugins, AI services, and the documents that questions to them rest on.
import type { RequestGroup } from '../host'
import { chatRequests } from './chat'
import { createPluginContext } from './instances/context'
import { createPluginManager } from './manager'
import { presetRequests } from './presets'
import { instanceRequests } from './requests/instances'
import { managementRequests } from './requests/management'
import { retrievalRequests } from './retrieval'

export * from './answers'
export * from './audio'
export { callPluginInstances, getPluginInstances, loadConfiguredPlugin } from './instances'
export { getPluginManager, getPluginsConfig } from './manager'
export * from './services'

export const pluginRequests: RequestGroup = ({ platform, window }) => {
  const manager = createPluginManager((...instance) => createPluginContext(window, ...instance))
  return {
    ...managementRequests(manager, platform, window),
    ...instanceRequests,
    ...chatRequests(window),
    ...retrievalRequests,
    ...presetRequests,
  }
}
