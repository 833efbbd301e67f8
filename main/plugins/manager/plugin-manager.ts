// The plugin manager prepares the plugin folder at start, and delegates each operation to the responsible class.
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { noop } from 'es-toolkit'
import { CodedError } from '../../../base/errors/coded-error'
import type { PluginContext } from '../../../base/plugin/context'
import type { PluginInstance, PluginModule } from '../../../base/plugin/instance'
import { messageOf, toError } from '../../../base/values'
import type { InstalledPlugin, InstalledPlugins, PluginManifest } from '../../../bridge/plugins'
import type { OpenRecord } from '../../../bridge/records'
import {
  appLogger,
  ensureFolder,
  isUnconfiguredEndpoint,
  PluginError,
  type PluginErrorCode,
  type ProxyAgent,
  pathExists,
  pluginListUrl,
  removeInside,
  writeJson,
} from '../../host'
import { LiveInstances } from '../instances/live-instances'
import { BuiltinPackages } from './builtin-packages'
import { loadComponent } from './components'
import { InstalledTable } from './installed-table'
import { Installer, type InstallOptions, type LocalInstallOptions } from './installer'
import { type ListenerLogger, ManagerEvents } from './manager-events'
import { invalidManifest, MANIFEST_FILE, parseManifest } from './manifest'
import { PackageDownloads } from './package-downloads'
import { PluginFolder, toInstalledPlugin } from './plugin-folder'
import { getAvailablePlugins, installableCatalogueEntries, newestEntries } from './plugin-list'

export interface PluginManagerOptions {
  pluginDir: string
  /** This is an option because the members of the context come from modules that import the manager. */
  createContext(plugin: InstalledPlugin, configuration: OpenRecord, pluginDataDir: string): PluginContext
  buildInPluginDir?: string
  pluginListUrl?: string
  /** The proxy for the request of the plugin list at start. */
  agent?: ProxyAgent
  logger?: ListenerLogger
}

const MODELS_FOLDER = 'models'

export class PluginManager extends ManagerEvents {
  static #single: PluginManager | undefined

  static get current(): PluginManager | undefined {
    return PluginManager.#single
  }

  static getInstance(options?: PluginManagerOptions): PluginManager {
    if (PluginManager.#single) return PluginManager.#single
    if (!options) throw new Error('PluginManager config is required for first initialization')
    PluginManager.#single = new PluginManager(options)
    return PluginManager.#single
  }

  static resetInstance() {
    PluginManager.#single = undefined
  }

  readonly instances = new LiveInstances()
  /** Resolves when the forced updates have been installed at start. */
  readonly forcedUpdates: Promise<void>
  readonly #folder: PluginFolder
  readonly #table: InstalledTable
  readonly #builtins: BuiltinPackages
  readonly #downloads: PackageDownloads
  readonly #installer: Installer
  /** Resolves when the plugin folder is read and the built-in packages are installed. Never rejects. */
  readonly #ready: Promise<void>

  private constructor(private readonly options: PluginManagerOptions) {
    super(options.logger)
    this.#folder = new PluginFolder(options.pluginDir)
    this.#table = new InstalledTable(this.#folder, this.instances, this)
    this.#builtins = new BuiltinPackages(options.buildInPluginDir)
    this.#downloads = new PackageDownloads(this.#folder.path)
    this.#installer = new Installer(this.#folder, this.#table, this.#builtins, this.#downloads, this)
    const init = this.#init()
    this.#ready = init.catch((error) => appLogger.error('Failed to initialize PluginManager:', error))
    this.forcedUpdates = init.then(() => this.#installForcedUpdates(), noop)
  }

  /** Cancels the downloads, and stops the work and the services of all instances. */
  async dispose(): Promise<void> {
    this.cancelAllDownloads()
    await this.instances.dispose()
  }

  // What is installed

  async getPluginsConfig(): Promise<InstalledPlugins> {
    await this.#ready
    if (this.#table.plugins.size === 0) await this.#table.read()
    return this.#table.plugins
  }

  /** Part of the plugin manager's public interface; nothing calls it so far. */
  async checkHasPlugin(pluginId: string): Promise<boolean> {
    return (await this.getPluginsConfig()).has(pluginId)
  }

  /** Part of the plugin manager's public interface; nothing calls it so far. */
  async getUninstallPlugins(): Promise<ReadonlyMap<string, InstalledPlugin>> {
    await this.#ready
    return this.#table.uninstalled.read()
  }

  /** Returns the loaded main modules. Nothing calls it so far. */
  getPlugins(): ReadonlyMap<string, PluginModule> {
    return this.#table.modules
  }

  // Modules and instances

  async loadPlugin(pluginId: string): Promise<PluginModule> {
    return (await this.#loadModule(pluginId)).module
  }

  /**
   * Returns the plugin's existing instance, even if it has another configuration. With `force` it always creates a new
   * one.
   */
  getPluginInstance(
    pluginId: string,
    configuration: OpenRecord = {},
    force = false,
  ): Promise<PluginInstance> {
    const held = force ? undefined : this.instances.held(pluginId)
    return (
      held ?? this.instances.create(pluginId, configuration, () => this.#instantiate(pluginId, configuration))
    )
  }

  // Lists and installs

  /** Returns the plugins that can be installed without a list server. */
  async getAiTools(): Promise<PluginManifest[]> {
    return this.withBuiltinPackages(installableCatalogueEntries())
  }

  async withBuiltinPackages(entries: PluginManifest[]): Promise<PluginManifest[]> {
    return newestEntries([...(await this.#builtins.entries()), ...entries])
  }

  /** Never throws. A failure is part of the result. */
  async installFromLocal(path: string, options: LocalInstallOptions = {}) {
    await this.#ready
    return this.#installer.installFromLocal(path, options)
  }

  /** Never throws. A failure is part of the result. */
  async installFromOnline(entry: PluginManifest, options: InstallOptions = {}) {
    await this.#ready
    return this.#installer.installFromOnline(entry, options)
  }

  async uninstallPlugin(pluginId: string, cleanupModels = false) {
    await this.#ready
    try {
      await this.#table.uninstall(pluginId)
      if (cleanupModels) await removeInside(this.#folder.path, pluginId)
    } catch (error) {
      throw this.#reported(pluginId, 'UNINSTALL_ERROR', 'Failed to uninstall plugin: ', error)
    }
    this.emitEvent('onUninstall', pluginId)
    return { success: true as const, pluginsConfig: this.#table.plugins }
  }

  /** Part of the plugin manager's public interface; nothing calls it so far. */
  async removeOldPlugin(pluginId: string, keptVersion?: string): Promise<void> {
    await this.#ready
    await this.#table.removeOld(pluginId, keptVersion)
  }

  cancelDownload(pluginId: string): boolean {
    return this.#downloads.cancel(pluginId)
  }

  cancelAllDownloads() {
    this.#downloads.cancelAll()
  }

  /** Part of the plugin manager's public interface; only tests call it so far. */
  cleanupDownloadFiles(pluginId?: string): Promise<void> {
    return this.#downloads.cleanupFiles(pluginId)
  }

  // Components

  async loadPluginComponent(pluginId: string, containerId: string, componentName = 'config') {
    try {
      const component = await loadComponent(await this.#installed(pluginId), componentName)
      this.emitEvent('onComponentLoad', pluginId)
      return { ...component, containerId }
    } catch (error) {
      throw this.#reported(pluginId, 'COMPONENT_LOAD_ERROR', 'Failed to load component: ', error)
    }
  }

  unloadPluginComponent(pluginId: string, containerId: string) {
    this.emitEvent('onComponentUnload', pluginId)
    return { pluginId, containerId, message: 'Component unload event triggered' }
  }

  /** Part of the plugin manager's public interface; only tests call it so far. */
  reloadPluginComponent(pluginId: string, containerId: string, componentName?: string) {
    this.unloadPluginComponent(pluginId, containerId)
    return this.loadPluginComponent(pluginId, containerId, componentName)
  }

  // A plugin's own files

  /** Part of the plugin manager's public interface; only tests call it so far. */
  async hasPluginModels(pluginId: string): Promise<boolean> {
    try {
      const models = join(this.#folder.dataFolder(pluginId), MODELS_FOLDER)
      return (await pathExists(models)) && (await readdir(models)).length > 0
    } catch (error) {
      appLogger.error(`Failed to check models for plugin ${pluginId}:`, error)
      return false
    }
  }

  /** Part of the plugin manager's public interface; only tests call it so far. */
  async cleanupPluginModels(pluginId: string): Promise<void> {
    try {
      await removeInside(this.#folder.dataFolder(pluginId), MODELS_FOLDER)
    } catch (error) {
      appLogger.error(`Failed to cleanup models for plugin ${pluginId}:`, error)
      throw error
    }
  }

  /** Returns the `config.json` of the package, not the user's settings, or {} when it can't be read. */
  async getPluginConfig(pluginId: string): Promise<unknown> {
    const { pluginDir } = await this.#installed(pluginId)
    return readFile(join(pluginDir, 'config.json'), 'utf8')
      .then(JSON.parse)
      .catch(() => ({}))
  }

  /** Replaces the manifest of the installed version. Only tests call it so far. */
  async setPluginConfig(pluginId: string, record: PluginManifest): Promise<void> {
    await this.#ready
    await this.#table.replaceRecord(pluginId, async ({ pluginDir, version }) => {
      const manifest = parseManifest(record)
      if (manifest.pluginId !== pluginId) throw invalidManifest()
      await writeJson(join(pluginDir, MANIFEST_FILE), manifest, 2)
      return toInstalledPlugin(pluginDir, { ...manifest, version })
    })
  }

  async #init() {
    await ensureFolder(this.#folder.path)
    await this.#folder.removeLeftovers()
    await this.#downloads.cleanupFiles()
    await this.#table.read()
    for (const { pluginId, version } of this.#table.plugins.values())
      await this.#table.removeOld(pluginId, version)
    await this.#installer.installBuiltins()
  }

  async #installForcedUpdates() {
    const { pluginListUrl: url = pluginListUrl, agent } = this.options
    if (isUnconfiguredEndpoint(url)) return
    try {
      for (const entry of await getAvailablePlugins(url, { httpAgent: agent })) {
        if (entry.forceUpdate && this.#table.lacks(entry)) await this.#installForcedUpdate(entry)
      }
    } catch (error) {
      appLogger.warn('Failed to load online plugins, falling back to local plugins.', {
        error: messageOf(error),
      })
    }
  }

  async #installForcedUpdate(entry: PluginManifest) {
    const { pluginId } = entry
    const result = await this.installFromOnline(entry)
    if (result.success) return
    const installed = this.#table.get(pluginId)
    const message = installed
      ? `Failed to update ${pluginId}, using local version ${installed.version}`
      : `Failed to install ${pluginId} and no local version found`
    appLogger.warn(message, { error: result.error || 'Unknown error' }, pluginId)
  }

  async #installed(pluginId: string): Promise<InstalledPlugin> {
    await this.#ready
    return this.#table.require(pluginId)
  }

  async #loadModule(pluginId: string) {
    await this.#ready
    return this.#table.loadModule(pluginId).catch((error) => {
      appLogger.error(`Failed to load plugin ${pluginId}:`, error)
      throw error
    })
  }

  async #instantiate(pluginId: string, configuration: OpenRecord): Promise<PluginInstance> {
    const { module, plugin } = await this.#loadModule(pluginId)
    if (typeof module?.getInstance !== 'function')
      throw new CodedError('pluginNotInstalled', {}, { message: `Plugin ${pluginId} not found` })
    const dataFolder = this.#folder.dataFolder(pluginId)
    await ensureFolder(dataFolder)
    return module.getInstance(this.options.createContext(plugin, configuration, dataFolder))
  }

  /** Notifies the listeners, and returns the error for the caller to throw. */
  #reported(pluginId: string, code: PluginErrorCode, prefix: string, cause: unknown): PluginError {
    const message = prefix + messageOf(cause)
    this.emitEvent('onPluginError', pluginId, message)
    return new PluginError(pluginId, code, message, toError(cause))
  }
}
