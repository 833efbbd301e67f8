/*
 * Looks the id up in the plugin config at each request and hands the entry, or undefined, to
 * `compileScreen`, which refuses undefined.
 */
import type { RequestGroup } from '../../host'
import { getPluginsConfig } from '../manager'
import { compileScreen } from './compile-screen'

export const screenRequests: RequestGroup = ({ window }) => ({
  'compile-plugin-screen': async (pluginId) =>
    compileScreen(window, (await getPluginsConfig()).get(pluginId)),
})
