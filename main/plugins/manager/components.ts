// Loads scripts of a plugin into the host by their names. The settings screen is not among them, because the window
// loads it.
import { messageOf, toError } from '../../../base/values'
import type { InstalledPlugin } from '../../../bridge/plugins'
import { entryOf, PluginError, pathExists } from '../../host'
import { loadScript } from './modules'

export async function loadComponent(manifest: InstalledPlugin, componentName: string) {
  const { pluginId, pluginDir } = manifest
  if (!(await pathExists(pluginDir)))
    throw new PluginError(pluginId, 'PATH_NOT_FOUND', 'Plugin path not found')
  const fileName = `${componentName}.js`
  const componentPath = entryOf(pluginDir, fileName)
  if (!(await pathExists(componentPath)))
    throw new PluginError(pluginId, 'COMPONENT_NOT_FOUND', `Component file not found: ${fileName}`)
  try {
    return { module: loadScript(pluginDir, componentPath), manifest, componentPath }
  } catch (error) {
    throw new Error(`Failed to load component script: ${messageOf(error)}`, { cause: toError(error) })
  }
}
