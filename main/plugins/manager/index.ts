// Installs, updates and removes plugins, and lists the installed ones.
import type { InstalledPlugins } from '../../../bridge/plugins'
import { getAppPaths, onShutdown, resolveResourcePath } from '../../host'
import { PluginManager, type PluginManagerOptions } from './plugin-manager'

export { getAvailablePlugins } from './plugin-list'
export { PluginManager }

/** Returns at once. The manager reads the plugin folder in the background. */
export function createPluginManager(createContext: PluginManagerOptions['createContext']): PluginManager {
  const manager = PluginManager.getInstance({
    pluginDir: getAppPaths().aiPlugin.path,
    buildInPluginDir:
      process.env.SIVU_BUILTIN_PLUGINS || resolveResourcePath('../AIPlugins', './resources/AIPlugins'),
    createContext,
  })
  onShutdown(() => manager.dispose())
  return manager
}

export const getPluginManager = (): PluginManager | undefined => PluginManager.current

/** Returns the installed table, by plugin id. */
export const getPluginsConfig = async (): Promise<InstalledPlugins> =>
  (await getPluginManager()?.getPluginsConfig()) ?? new Map()
