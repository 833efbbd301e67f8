// The installed plugins and their settings, the list of plugins that can be installed, and the prompt presets.
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import { JobLimit } from '../../base/job-limit'
import { isRecord } from '../../base/values'
import type { AgentPreset, AgentPresetCategory } from '../../bridge/ai'
import type { InstalledPlugins, PluginList, PluginManifest, PluginSettings } from '../../bridge/plugins'
import { customEvents, eventBus } from '../common/events'
import type { HostChannel, Sivu } from '../common/host'
import type { SettingStore } from '../common/setting-store'
import { storeMessage } from '../common/texts'
import type { OpenRecord } from '../common/types'
import { toast } from '../kit'
import { runPluginUpdate } from './plugin-update'
import { inLanguage, type PresetLibrary, toLibrary } from './presets/preset-library'
import { fieldAt, type ProviderModelGroup, providerGroupOf } from './providers'
import { TaskFacade } from './task-facade'

export class PluginStore extends TaskFacade {
  // These four are replaced as a whole with every change, never changed in place.
  mainConfig: InstalledPlugins = new Map()
  /** One entry for each plugin id, and the reserved entries `disablePlugins` and `newModels`. */
  pluginConfig: PluginSettings = {}
  onlinePluginList: PluginManifest[] = []
  aiAgentConfig: PresetLibrary = []
  arePluginsLoaded = false
  /** While false, a preset that is not found may still be loading. */
  arePresetsLoaded = false

  readonly #host: Sivu
  readonly #channel: HostChannel
  readonly #settings: Pick<SettingStore, 'settings'>
  /** The host stores the settings of all plugins as one record, so reads and changes must not overlap. */
  readonly #configQueue = new JobLimit(1)
  #presetsLoading: Promise<void> | undefined
  #pluginListRequestVersion = 0

  constructor(host: Sivu, channel: HostChannel, settings: Pick<SettingStore, 'settings'>) {
    super()
    this.#host = host
    this.#channel = channel
    this.#settings = settings
    makeObservable(this, {
      mainConfig: observableRef,
      pluginConfig: observableRef,
      onlinePluginList: observableRef,
      aiAgentConfig: observableRef,
      arePluginsLoaded: observableRef,
      arePresetsLoaded: observableRef,
      presets: computed,
    })
    channel.on('renderer-message', (_event, { type }) => {
      if (type !== 'presets:change') return
      this.#presetsLoading = undefined
      this.loadPresets().catch((error) => console.error('The synced presets were not loaded:', error))
    })
  }

  async initData() {
    await this.initPluginsConfig()
    await this.getOnlinePluginList()
  }

  // Installed plugins and their settings

  /** Loads the presets in parallel, since the table of installed plugins may have to wait for packages to be unpacked. */
  async initPluginsConfig() {
    const loadInstalled = async () => {
      const { mainConfig, config } = await this.#host.plugin.getPluginsConfig()
      runInAction(() => {
        this.mainConfig = mainConfig ?? new Map()
        this.pluginConfig = config ?? {}
        this.arePluginsLoaded = true
      })
    }
    await Promise.all([this.#configQueue.run(loadInstalled), this.loadPresets()])
  }

  /** Replaces the plugin's settings. */
  async updatePluginConfig(pluginId: string, config: OpenRecord) {
    await this.#changeConfig(pluginId, () => config)
  }

  /** Changes some of the plugin's settings. Returns the stored settings of all plugins. */
  mergePluginConfig(pluginId: string, changes: OpenRecord): Promise<PluginSettings> {
    return this.#changeConfig(pluginId, (stored) => ({ ...stored, ...changes }))
  }

  /** Returns the plugin's stored settings, after all earlier changes are done. */
  readPluginConfig(pluginId: string): Promise<OpenRecord> {
    return this.#configQueue.run(async () =>
      entryOf((await this.#host.plugin.getPluginsConfig()).config, pluginId),
    )
  }

  isDisabled(pluginId: string): boolean {
    return Boolean(entryOf(this.pluginConfig, 'disablePlugins')[pluginId])
  }

  /** Returns null for a plugin that is not installed. */
  getPluginField(pluginId: string, path: string[]): unknown {
    const manifest = this.mainConfig.get(pluginId)
    return manifest ? fieldAt(manifest, path) : null
  }

  getPluginProviders(feature?: string, modelType?: string): ProviderModelGroup[] {
    const addedModels = entryOf(this.pluginConfig, 'newModels')
    return [...this.mainConfig.values()]
      .filter(
        ({ pluginId, features }) => !this.isDisabled(pluginId) && (!feature || features?.includes(feature)),
      )
      .map((manifest) => providerGroupOf(manifest, { feature, modelType, addedModels }))
  }

  // Installing and removing

  /** Resolves with the local list in place; the server's list replaces it when it arrives. Never rejects. */
  async getOnlinePluginList() {
    const version = ++this.#pluginListRequestVersion
    await this.#applyList('local', version, this.#host.plugin.getLocalPluginList())
    void this.#applyList('online', version, this.#host.plugin.getOnlinePluginList())
  }

  /** Returns undefined if the user has cancelled the dialog. */
  async importPlugin() {
    const reply = await this.#host.plugin.importAIPlugin()
    if (reply?.success) {
      this.#setMainConfig(reply.pluginsConfig)
      this.notifyTranslateWindowRefreshSources()
    }
    return reply
  }

  async uninstallPlugin(pluginId: string) {
    const { success } = await this.#host.plugin.uninstallAIPlugin(pluginId)
    if (!success) return
    this.#setMainConfig(new Map([...this.mainConfig].filter(([id]) => id !== pluginId)))
    this.notifyTranslateWindowRefreshSources()
  }

  /**
   * Queues a task that installs the listed version, and returns the id, or "" for a plugin that is not listed. The
   * outcome is announced as `plugin:update:completed` or `plugin:update:failed`.
   */
  updatePlugin(pluginId: string): string {
    const entry = this.#listedPlugin(pluginId)
    return entry ? this.createPluginUpdateTask(entry) : ''
  }

  /** Returns the plugin's entry in the list. Loads the list first if it is not loaded yet. */
  async findListedPlugin(pluginId: string): Promise<PluginManifest | undefined> {
    if (!this.onlinePluginList.length) await this.getOnlinePluginList()
    return this.#listedPlugin(pluginId)
  }

  /**
   * Installs a plugin at once, outside the queue of tasks. A failure after `signal` has aborted is thrown but not
   * announced.
   */
  async installPlugin(entry: PluginManifest, signal?: AbortSignal) {
    await runPluginUpdate(entry, {
      host: this.#host,
      channel: this.#channel,
      signal,
      onMainConfigUpdated: (installed) => this.#setMainConfig(installed),
    })
  }

  notifyTranslateWindowRefreshSources() {
    this.#channel.send('send-to-translate-window', { type: 'refresh-translate-sources', data: null })
  }

  // Prompt presets

  /** Loads the presets once, and again after a sync has changed them. After a failure the next call tries again. */
  loadPresets(): Promise<void> {
    this.#presetsLoading ??= this.#host.plugin.getAgentInfo().then(
      (stored) => this.#setPresets(toLibrary(stored)),
      (error) => {
        this.#presetsLoading = undefined
        throw error
      },
    )
    return this.#presetsLoading
  }

  /** The presets in their order and in the user's language. */
  get presets(): AgentPreset[] {
    const { language = 'en' } = this.#settings.settings
    return this.aiAgentConfig.flatMap(({ icon, agents }) =>
      agents.map((preset) => ({ ...inLanguage(preset, language), icon: preset.icon || icon || '' })),
    )
  }

  getAgent(id: string): AgentPreset | undefined {
    return this.presets.find((preset) => preset.id === id)
  }

  /** Changes the presets at once. If they can't be stored, the next change stores them too. */
  setAiAgentConfig(library: PresetLibrary) {
    this.#setPresets(library)
    this.#host.plugin.setAgentConfig(library as AgentPresetCategory[]).catch((error: Error) => {
      console.error('The presets were not stored:', error)
      toast.error(storeMessage('sivu243', '保存失败'), error)
    })
  }

  /** Reads the stored settings before the change, since this store's copy may be out of date or not loaded yet. */
  #changeConfig(pluginId: string, change: (stored: OpenRecord) => OpenRecord): Promise<PluginSettings> {
    return this.#configQueue.run(async () => {
      const { config } = await this.#host.plugin.getPluginsConfig()
      const saved = await this.#host.plugin.setPluginsConfig({
        ...config,
        [pluginId]: change(entryOf(config, pluginId)),
      })
      runInAction(() => {
        this.pluginConfig = structuredClone(saved)
      })
      this.#channel.send('send-to-translate-window', {
        type: 'update-plugin-config',
        data: { pluginId, data: saved },
      })
      eventBus.emit(customEvents.updatePluginConfig, pluginId)
      return saved
    })
  }

  async #applyList(source: 'local' | 'online', version: number, request: Promise<PluginList>) {
    try {
      const { success, data } = await request
      if (version !== this.#pluginListRequestVersion) return
      if (!success || !Array.isArray(data)) {
        console.warn(`[pluginStore][getOnlinePluginList][${source}][invalid-response]`)
        return
      }
      runInAction(() => {
        this.onlinePluginList = data
      })
    } catch (error) {
      console.error(`[pluginStore][getOnlinePluginList][${source}][failed]`, error)
    }
  }

  /** Also searches the entries that are grouped under the `subItems` of another entry. */
  #listedPlugin(pluginId: string): PluginManifest | undefined {
    const grouped = this.onlinePluginList.flatMap(({ subItems }) =>
      Array.isArray(subItems) ? (subItems as PluginManifest[]) : [],
    )
    return [...this.onlinePluginList, ...grouped].find((entry) => entry.pluginId === pluginId)
  }

  #setMainConfig(installed: InstalledPlugins) {
    runInAction(() => {
      this.mainConfig = installed
    })
  }

  #setPresets(library: PresetLibrary) {
    runInAction(() => {
      this.aiAgentConfig = library
      this.arePresetsLoaded = true
    })
  }
}

function entryOf(settings: PluginSettings | undefined, key: string): OpenRecord {
  const entry = settings?.[key]
  return isRecord(entry) ? entry : {}
}
