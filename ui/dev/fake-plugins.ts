// The host's plugins in memory, for tests and for looking at the plugin page.
import type { InstalledPlugin, PluginManifest, PluginSettings } from '../../bridge/plugins'
import type { Answers } from './fake-host'

export const listed = (pluginId: string, fields: Partial<PluginManifest> = {}): PluginManifest => ({
  pluginId,
  version: '1.0.0',
  title: pluginId,
  ...fields,
})

/**
 * The folder and the mark come after the given fields, and the folder follows the `pluginId`
 * argument.
 */
export const installed = (pluginId: string, fields: Partial<PluginManifest> = {}): InstalledPlugin => ({
  ...listed(pluginId, fields),
  pluginDir: `/plugins/${pluginId}`,
  isInstalled: true,
})

/**
 * Tests set the three fields and read them back after requests. `list` answers both the local and
 * the online request, and installing or uninstalling leaves it unchanged.
 */
export class FakePlugins {
  installed: InstalledPlugin[] = []
  list: PluginManifest[] = []
  config: PluginSettings = {}

  readonly answers: Answers = {
    'app.actionTrack': () => undefined,
    'app.pageTrack': () => undefined,
    'plugin.getAgentInfo': () => [],
    'plugin.getPluginsConfig': () => ({ mainConfig: this.#table, config: this.config, aiAgentConfig: null }),
    'plugin.setPluginsConfig': (config) => {
      this.config = config
      return config
    },
    'plugin.getLocalPluginList': () => ({ success: true, data: this.list }),
    'plugin.getOnlinePluginList': () => ({ success: true, source: 'local', data: this.list }),
    'plugin.updateAIPlugin': (entry) => {
      // An update adds a second entry with the same id. The table is keyed by id and the later
      // entry wins, so the page sees only the new version; uninstalling removes both.
      this.installed.push(installed(entry.pluginId, entry))
      return { success: true, pluginsConfig: this.#table }
    },
    'plugin.uninstallAIPlugin': (id) => {
      this.installed = this.installed.filter(({ pluginId }) => pluginId !== id)
      return { success: true, pluginsConfig: this.#table }
    },
  }

  /**
   * Built anew at each read, so an answer holds the plugins as they are after the change.
   */
  get #table() {
    return new Map(this.installed.map((plugin) => [plugin.pluginId, plugin]))
  }
}
