// The speakers of the page with their plugins and voices, and the preview of voices.
import { uniq } from 'es-toolkit'
import { compareStructural, makeAutoObservable, observableRef, reaction } from 'mobx'
import type { Sivu } from '../common/host'
import type { SettingStore } from '../common/setting-store'
import { type PluginServiceOption, type PluginStore, pluginSupportsTTSModels } from '../plugins'
import type { CachedSpeech } from './cached-speech'
import {
  ALL_SPEAKER_KEYS,
  MAX_SPEAKER_COUNT,
  MIN_SPEAKER_COUNT,
  resolveSpeakerConfig,
  type SpeakerChoice,
  type SpeakerKey,
  type TTSSpeakerConfig,
  validateSpeakerConfig,
} from './speakers'
import { CustomVoices } from './voices/custom-voices'
import { previewTTSVoice } from './voices/plugin-preview'
import { PreviewPlayer } from './voices/preview-player'
import { previewSentence } from './voices/preview-sentences'
import { installedModelOf, SpeechModels } from './voices/speech-models'
import { getVoiceOptionsForPlugin, listSpeechPlugins } from './voices/speech-plugins'
import type { SpeechVoice } from './voices/voice-assets'

export interface SpeakerServices {
  host: Sivu
  pluginStore: PluginStore
  settingStore: SettingStore
}

export class SpeakerStore {
  /** The current speakers, in the order in which they were added. */
  keys: SpeakerKey[]
  readonly customVoices: CustomVoices
  readonly models = new SpeechModels('voice-clone')
  readonly player: PreviewPlayer
  /** The choices of all speakers. Those of removed ones are kept, in case they are added again. */
  private choices: CachedSpeech['choices']
  readonly #services: SpeakerServices

  constructor(services: SpeakerServices, { speakerKeys, choices }: CachedSpeech) {
    const { host, settingStore } = services
    this.#services = services
    this.keys = speakerKeys
    this.choices = choices
    this.customVoices = new CustomVoices(host, settingStore)
    this.player = new PreviewPlayer(host)
    makeAutoObservable<this, 'choices'>(
      this,
      { customVoices: false, models: false, player: false, keys: observableRef, choices: observableRef },
      { autoBind: true },
    )
    reaction(
      () => this.pluginsWithModels,
      (pluginIds) => {
        for (const id of pluginIds) if (!this.models.get(id)) void this.models.load(id)
      },
      { fireImmediately: true, equals: compareStructural },
    )
  }

  get plugins(): PluginServiceOption[] {
    return listSpeechPlugins(this.#services.pluginStore)
  }

  /**
   * The complete settings of each speaker. They change with the plugins, their models and the custom voices, so a
   * choice is used again when a missing plugin comes back.
   */
  get configs(): Record<SpeakerKey, TTSSpeakerConfig> {
    const [speaker1, speaker2, speaker3, speaker4] = ALL_SPEAKER_KEYS.map((key) => this.#resolve(key))
    return { speaker1, speaker2, speaker3, speaker4 } as Record<SpeakerKey, TTSSpeakerConfig>
  }

  get canAdd(): boolean {
    return this.keys.length < MAX_SPEAKER_COUNT
  }

  pluginOf(key: SpeakerKey): PluginServiceOption | undefined {
    return this.plugins.find(({ id }) => id === this.configs[key].pluginId)
  }

  /** The voices that the speaker's plugin offers. */
  voicesOf(key: SpeakerKey): SpeechVoice[] {
    const plugin = this.pluginOf(key)
    return plugin ? getVoiceOptionsForPlugin(plugin.manifest, this.customVoices.list, this.#language) : []
  }

  /** Returns why the speaker can't be used, or "". */
  problemOf(key: SpeakerKey): string {
    return validateSpeakerConfig(this.configs[key], this.plugins)
  }

  choose(key: SpeakerKey, changes: SpeakerChoice) {
    this.choices = { ...this.choices, [key]: { ...this.choices[key], ...changes } }
  }

  add() {
    const key = ALL_SPEAKER_KEYS.find((one) => !this.keys.includes(one))
    if (key) this.keys = [...this.keys, key]
  }

  canRemove(key: SpeakerKey): boolean {
    return this.keys.indexOf(key) >= MIN_SPEAKER_COUNT
  }

  /** Removes a speaker and returns the one who takes over the paragraphs. */
  remove(key: SpeakerKey): SpeakerKey | undefined {
    if (!this.canRemove(key)) return undefined
    const successor = this.keys[this.keys.indexOf(key) - 1]
    this.keys = this.keys.filter((one) => one !== key)
    return successor
  }

  isPreviewing(key: SpeakerKey, { value }: SpeechVoice): boolean {
    return this.player.playing === previewKey(key, value)
  }

  /**
   * Plays a preview. A custom voice plays its own recording; voices of other languages than English read a sentence in
   * their language.
   */
  togglePreview(key: SpeakerKey, voice: SpeechVoice, englishText: string) {
    const { value, refAudioPath, locale, language } = voice
    const text = previewSentence(locale || language || '', englishText)
    const speaker = this.#resolve(key, { ...this.choices[key], voice: value })
    void this.player.toggle(
      previewKey(key, value),
      () => refAudioPath ?? previewTTSVoice(this.#services.host, speaker, text),
    )
  }

  private get pluginsWithModels(): string[] {
    const used = this.plugins.filter(
      ({ id, manifest }) =>
        pluginSupportsTTSModels(manifest) && this.keys.some((key) => this.configs[key].pluginId === id),
    )
    return uniq(used.map(({ id }) => id))
  }

  get #language(): string {
    return this.#services.settingStore.settings.language ?? 'en'
  }

  #resolve(key: SpeakerKey, choice: SpeakerChoice = this.choices[key] ?? {}): TTSSpeakerConfig {
    const { plugins, customVoices } = this
    const surroundings = { plugins, customVoices: customVoices.list, language: this.#language }
    const config = resolveSpeakerConfig(surroundings, choice, ALL_SPEAKER_KEYS.indexOf(key))
    const models = this.models.get(config.pluginId)
    return models ? { ...config, modelId: installedModelOf(models, config.modelId) } : config
  }
}

const previewKey = (key: SpeakerKey, voice: string) => `${key} ${voice}`
