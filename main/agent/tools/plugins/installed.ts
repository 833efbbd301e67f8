// The installed plugins, and how the model's names for them and their parts are compared.
import type { InstalledPlugin } from '../../../../base/plugin/manifest'
import { textOf } from '../../../../base/values'
import { getPluginsConfig } from '../../../plugins'

export const normalizePluginValue = (value: unknown): string => textOf(value).toLowerCase()

export const listInstalledPlugins = async (): Promise<InstalledPlugin[]> => [
  ...(await getPluginsConfig()).values(),
]

export const findInstalledPlugin = async (pluginId: string): Promise<InstalledPlugin | undefined> =>
  (await getPluginsConfig()).get(pluginId.trim())
