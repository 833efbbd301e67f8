// The table of installed and loaded plugins. Changes to the same plugin run one after the other.
import { JobLimit } from '../../../base/job-limit'
import type { PluginModule } from '../../../base/plugin/instance'
import { messageOf, toError } from '../../../base/values'
import { isNewerVersion } from '../../../base/versions'
import type { InstalledPlugin, InstalledPlugins, PluginManifest } from '../../../bridge/plugins'
import { appLogger, PluginError } from '../../host'
import type { LiveInstances } from '../instances/live-instances'
import type { ManagerEvents } from './manager-events'
import { assertPlatformSupported, readManifest } from './manifest'
import { loadMainModule } from './modules'
import type { PluginFolder } from './plugin-folder'
import { UninstalledList } from './uninstalled-list'

export class InstalledTable {
  readonly uninstalled: UninstalledList
  readonly #plugins: InstalledPlugins = new Map()
  readonly #modules = new Map<string, PluginModule>()
  readonly #queues = new Map<string, JobLimit>()

  constructor(
    private readonly folder: PluginFolder,
    private readonly instances: LiveInstances,
    private readonly events: ManagerEvents,
  ) {
    this.uninstalled = new UninstalledList(folder.path)
  }

  /** Returns a copy of the table. */
  get plugins(): InstalledPlugins {
    return new Map(this.#plugins)
  }

  get modules(): ReadonlyMap<string, PluginModule> {
    return this.#modules
  }

  get(pluginId: string): InstalledPlugin | undefined {
    return this.#plugins.get(pluginId)
  }

  require(pluginId: string): InstalledPlugin {
    const plugin = this.get(pluginId)
    if (!plugin) throw new PluginError(pluginId, 'NOT_INSTALLED', 'Plugin not installed')
    return plugin
  }

  /** Returns true when the plugin is not installed, or only in an older version. */
  lacks({ pluginId, version }: Pick<PluginManifest, 'pluginId' | 'version'>): boolean {
    const installed = this.get(pluginId)
    return !installed || isNewerVersion(version, installed.version)
  }

  /** Reads the version folders. Never throws. */
  async read(): Promise<void> {
    try {
      for (const plugin of await this.folder.readInstalled()) {
        if (!this.#plugins.has(plugin.pluginId)) this.#plugins.set(plugin.pluginId, plugin)
      }
      appLogger.info('Installed plugins:', [...this.#plugins.keys()].join(', '))
    } catch (error) {
      appLogger.error('Failed to load plugins config:', error)
    }
  }

  /** Returns the main module, which is loaded when it is first used. */
  loadModule(pluginId: string): Promise<{ module: PluginModule; plugin: InstalledPlugin }> {
    return this.#inTurn(pluginId, async () => {
      const plugin = this.require(pluginId)
      assertPlatformSupported(plugin)
      return { module: this.#modules.get(pluginId) ?? (await this.#load(plugin)), plugin }
    })
  }

  /**
   * Installs the checked content of a work folder. The old version is only removed after the new one is in place.
   * Returns undefined, and changes nothing, when the version is not newer and `force` is not set.
   */
  install(workFolder: string, manifest: PluginManifest, force = false): Promise<InstalledPlugin | undefined> {
    const { pluginId, version } = manifest
    return this.#inTurn(pluginId, async () => {
      if (!force && !this.lacks(manifest)) return undefined
      const replaced = this.get(pluginId)
      await this.#unload(pluginId)
      const plugin = await this.folder.place(workFolder, manifest)
      this.#plugins.set(pluginId, plugin)
      await this.folder.removeOlderVersions(pluginId, version)
      // After a forced downgrade, the folder of the newer version must go, or it would be used again at the next start.
      if (replaced && isNewerVersion(replaced.version, version))
        await this.folder.removeVersionFolder(replaced.pluginDir)
      await this.uninstalled.remove(pluginId)
      return plugin
    })
  }

  uninstall(pluginId: string): Promise<void> {
    return this.#inTurn(pluginId, async () => {
      const plugin = this.require(pluginId)
      await this.#unload(pluginId)
      await this.folder.removeOlderVersions(pluginId, plugin.version)
      await this.folder.removeVersionFolder(plugin.pluginDir)
      this.#plugins.delete(pluginId)
      await this.uninstalled.add(plugin)
    })
  }

  /** Removes versions older than `keptVersion`, or the installed version when it is not given. Never throws. */
  removeOld(pluginId: string, keptVersion?: string): Promise<void> {
    return this.#inTurn(pluginId, async () => {
      const plugin = this.get(pluginId)
      this.#modules.delete(pluginId)
      if (keptVersion) await this.folder.removeOlderVersions(pluginId, keptVersion)
      else if (plugin) await this.folder.removeVersionFolder(plugin.pluginDir)
    }).catch((error) => appLogger.error(`Failed to remove old plugins for ${pluginId}:`, error))
  }

  replaceRecord(
    pluginId: string,
    change: (plugin: InstalledPlugin) => Promise<InstalledPlugin>,
  ): Promise<void> {
    return this.#inTurn(pluginId, async () => {
      this.#plugins.set(pluginId, await change(this.require(pluginId)))
    })
  }

  async #load({ pluginId, pluginDir, version }: InstalledPlugin): Promise<PluginModule> {
    try {
      const stored = await readManifest(pluginDir, version)
      assertPlatformSupported(stored)
      const module = loadMainModule(pluginDir, stored)
      this.#modules.set(pluginId, module)
      this.events.emitEvent('onPluginLoad', pluginId)
      return module
    } catch (error) {
      this.events.emitEvent('onPluginError', pluginId, messageOf(error))
      throw new PluginError(
        pluginId,
        'LOAD_ERROR',
        `Failed to load plugin: ${messageOf(error)}`,
        toError(error),
      )
    }
  }

  /** Stops the plugin's work, and removes its module and its instances. */
  #unload(pluginId: string): Promise<void> {
    const module = this.#modules.get(pluginId)
    this.#modules.delete(pluginId)
    return this.instances.drop(pluginId, module)
  }

  #inTurn<T>(pluginId: string, change: () => Promise<T>): Promise<T> {
    const queue = this.#queues.get(pluginId) ?? new JobLimit(1)
    this.#queues.set(pluginId, queue)
    return queue.run(change)
  }
}
