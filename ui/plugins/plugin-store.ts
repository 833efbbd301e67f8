// The prompts that can go before a chat. The host keeps them; the window holds all of them and sends them back whole.
import { computed, makeObservable, observableRef, runInAction } from 'mobx'
import type { AgentPreset, AgentPresetCategory } from '../../bridge/ai'
import type { Sivu } from '../common/host'
import type { SettingStore } from '../common/setting-store'
import { storeMessage } from '../common/texts'
import { toast } from '../kit'
import { inLanguage, type PresetLibrary, toLibrary } from './presets/preset-library'

export class PluginStore {
  /** Replaced whole with every change, never changed in place. */
  aiAgentConfig: PresetLibrary = []
  /** Before that nobody can say that a preset is gone. */
  isLoaded = false
  readonly #host: Sivu
  readonly #settings: Pick<SettingStore, 'settings'>
  #loading: Promise<void> | undefined

  constructor(host: Sivu, settings: Pick<SettingStore, 'settings'>) {
    this.#host = host
    this.#settings = settings
    makeObservable(this, { aiAgentConfig: observableRef, isLoaded: observableRef, presets: computed })
  }

  /** The host is asked once; after a failure the next call asks again. */
  load(): Promise<void> {
    this.#loading ??= this.#host.plugin.getAgentInfo().then(
      (stored) => this.#show(toLibrary(stored)),
      (error) => {
        this.#loading = undefined
        throw error
      },
    )
    return this.#loading
  }

  /** In their order, as the user reads them. */
  get presets(): AgentPreset[] {
    const { language = 'en' } = this.#settings.settings
    return this.aiAgentConfig.flatMap(({ icon, agents }) =>
      agents.map((preset) => ({ ...inLanguage(preset, language), icon: preset.icon || icon || '' })),
    )
  }

  getAgent(id: string): AgentPreset | undefined {
    return this.presets.find((preset) => preset.id === id)
  }

  /** Shows at once. The next change sends again what could not be stored. */
  setAiAgentConfig(library: PresetLibrary) {
    this.#show(library)
    this.#host.plugin.setAgentConfig(library as AgentPresetCategory[]).catch((error: Error) => {
      console.error('The presets were not stored:', error)
      toast.error(storeMessage('sivu243', '保存失败'), error.message)
    })
  }

  #show(library: PresetLibrary) {
    runInAction(() => {
      this.aiAgentConfig = library
      this.isLoaded = true
    })
  }
}
