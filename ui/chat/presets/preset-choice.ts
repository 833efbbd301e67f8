// Which preset goes before the questions. It is chosen for all chats at once, and stays chosen.
import { reaction } from 'mobx'
import type { AgentPreset } from '../../../bridge/ai'
import type { SettingStore } from '../../common/setting-store'
import type { PluginStore } from '../../plugins'
import type { ChatMode } from '../types'

/** Agents always work with this preset, and only they do. */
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

  /** Without a preset, and with the agents' own, questions go out as they are. */
  choose(preset?: AgentPreset) {
    const id = preset?.id === DEFAULT_CHAT_AGENT_ID ? undefined : preset?.id
    this.#settings.updateSetting('chatAgentID', id ?? null)
  }

  /** Ends when the preset for the next question is known. Without the presets questions go out as they are. */
  async load() {
    await this.#presets.loadPresets().catch((error) => console.error('The presets could not be read:', error))
  }

  /** Forgets the choice when its preset is deleted. Returns its disposer. */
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
