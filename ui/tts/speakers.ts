// The voice settings of up to four speakers, and what requests take from them.
import { storeMessage } from '../common/texts'
import { type PluginServiceOption, pluginSupportsTTSModels, resolveTTSLanguage } from '../plugins'
import { getVoiceOptionsForPlugin } from './voices/speech-plugins'
import type { SpeechVoice, VoiceCloneAsset } from './voices/voice-assets'

export const ALL_SPEAKER_KEYS = ['speaker1', 'speaker2', 'speaker3', 'speaker4'] as const
export type SpeakerKey = (typeof ALL_SPEAKER_KEYS)[number]

export const MIN_SPEAKER_COUNT = 2
export const MAX_SPEAKER_COUNT = ALL_SPEAKER_KEYS.length
export const DEFAULT_SAMPLE_RATE = '24000'
export const TTS_PAGE_MODE_TYPE = 'voice-clone'

/** The settings that the user has chosen or that were stored. Undefined fields get a default. */
export interface SpeakerChoice {
  pluginId?: string
  voice?: string
  speed?: number
  sampleRate?: string
  modelId?: string
}

export interface TTSSpeakerConfig {
  pluginId: string
  /** The `value` of a plugin's or custom voice. */
  voice: string
  voiceLabel: string
  /** 0.5 to 2. */
  speed: number
  sampleRate: string
  modelId: string
  /** The recording of a custom voice. */
  refAudioPath: string
  refText: string
  /** The locale of the voice. */
  language: string
}

export const createSpeakerConfig = (): TTSSpeakerConfig => ({
  pluginId: '',
  voice: '',
  voiceLabel: '',
  speed: 1,
  sampleRate: DEFAULT_SAMPLE_RATE,
  modelId: '',
  refAudioPath: '',
  refText: '',
  language: resolveTTSLanguage({}),
})

export const getSpeakerKeys = (count: number): SpeakerKey[] =>
  ALL_SPEAKER_KEYS.slice(0, Math.max(MIN_SPEAKER_COUNT, count))

interface SpeakerSurroundings {
  /** The plugins that can speak. Those that are not installed are ignored. */
  plugins: PluginServiceOption[]
  customVoices: VoiceCloneAsset[]
  /** The interface language. */
  language: string
}

/** Completes a speaker's settings. `position` gives speakers without a choice different plugins and voices. */
export function resolveSpeakerConfig(
  { plugins, customVoices, language }: SpeakerSurroundings,
  choice: SpeakerChoice,
  position: number,
): TTSSpeakerConfig {
  const installed = plugins.filter((plugin) => plugin.installed)
  // A plugin with models may still lack a configured service.
  const ready = installed.filter(({ manifest }) => !pluginSupportsTTSModels(manifest))
  const candidates = ready.length ? ready : installed
  const plugin =
    installed.find(({ id }) => id === choice.pluginId) ?? candidates[position % candidates.length]
  if (!plugin) return createSpeakerConfig()

  const voices = getVoiceOptionsForPlugin(plugin.manifest, customVoices, language)
  const voice =
    voices.find(({ value }) => value === choice.voice) ??
    (choice.voice ? undefined : voices[position]) ??
    voices[0]
  return {
    pluginId: plugin.id,
    speed: choice.speed ?? 1,
    sampleRate: choice.sampleRate || DEFAULT_SAMPLE_RATE,
    modelId: choice.modelId ?? '',
    ...voiceFieldsOf(voice),
  }
}

const voiceFieldsOf = (voice: SpeechVoice | undefined) => ({
  voice: voice?.value ?? '',
  voiceLabel: voice?.label ?? '',
  refAudioPath: voice?.refAudioPath ?? '',
  // Only custom voices need their text, since a plugin knows the words of its own samples.
  refText: (voice?.sourceType === 'asset' && voice.refText) || '',
  language: resolveTTSLanguage(voice ?? {}),
})

/** Returns why the speaker can't be used, or "". */
export function validateSpeakerConfig(config: TTSSpeakerConfig, plugins: PluginServiceOption[]): string {
  const plugin = plugins.find(({ id }) => id === config.pluginId)
  if (!plugin || !(config.voice || config.refAudioPath))
    return storeMessage('sivu1252', '请先选择语音合成插件和声音')
  if (pluginSupportsTTSModels(plugin.manifest) && !config.modelId)
    return storeMessage('sivu1427', '请先选择可用模型')
  return ''
}

export const buildSpeakerVoiceFields = ({ voice, modelId, refAudioPath, refText }: TTSSpeakerConfig) => ({
  voice,
  modelId,
  modeType: TTS_PAGE_MODE_TYPE,
  refAudio: refAudioPath || voice,
  refText,
  instruct: '',
  voiceDesignInstruct: '',
})

export const getSpeakerLabel = (key: SpeakerKey) =>
  storeMessage('sivu1560', '角色 {{index}}', { index: key.replace(/\D/g, '') })
