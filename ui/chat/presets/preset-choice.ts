// The preset whose instructions are sent with questions. The choice is stored, and applies to all chats.
import { reaction } from 'mobx'
import type { AgentPreset } from '../../../bridge/ai'
import type { SettingStore } from '../../common/setting-store'
import type { PluginStore } from '../../plugins'
import type { ChatMode } from '../types'

/** Agent mode always uses this preset, and normal mode never does. */
export const DEFAULT_CHAT_AGENT_ID = '1743460001009'

export class PresetChoice {
  readonly #settings: Pick<SettingStore, 'settings' | 'updateSetting'>
  readonly #presets: PluginStore

  constructor(settings: Pick<SettingStore, 'settings' | 'updateSetting'>, presets: PluginStore) {
    this.#settings = settings
    this.#presets = presets
  }

  presetFor(mode: ChatMode): AgentPreset | undefined {
    if (mode === 'agent') return this.#presets.getAgent(DEFAULT_CHAT_AGENT_ID)
    const id = this.#chosenId
    return id === DEFAULT_CHAT_AGENT_ID ? undefined : this.#presets.getAgent(id)
  }

  /** Without a preset, or with that of agent mode, questions are sent without instructions. */
  choose(preset?: AgentPreset) {
    const id = preset?.id === DEFAULT_CHAT_AGENT_ID ? undefined : preset?.id
    this.#settings.updateSetting('chatAgentID', id ?? null)
  }

  /** Resolves when the presets are loaded. When that fails, questions are sent without instructions. */
  async load() {
    await this.#presets.loadPresets().catch((error) => console.error('The presets could not be read:', error))
  }

  /** Clears the choice when its preset is deleted. Returns a function that ends this. */
  connect(): () => void {
    return reaction(
      () => this.#presets.arePresetsLoaded && this.#chosenId !== '' && !this.presetFor('service'),
      (isGone) => {
        if (isGone) this.choose()
      },
      { fireImmediately: true },
    )
  }

  get #chosenId(): string {
    return String(this.#settings.settings.chatAgentID ?? '').trim()
  }
}
