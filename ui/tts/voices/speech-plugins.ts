// Lists the plugins that can speak, and their voices.
import {
  collectPluginServiceOptions,
  hasPluginCategory,
  mapVoiceOptions,
  type PluginRecord,
  type PluginRegistry,
  type PluginServiceOption,
  pluginSupportsCloneVoice,
} from '../../plugins'
import { mapVoiceCloneAssetToOption, type SpeechVoice, type VoiceCloneAsset } from './voice-assets'

/** Returns installed plugins first, then those that can be installed. */
export const listSpeechPlugins = (pluginStore: PluginRegistry): PluginServiceOption[] =>
  collectPluginServiceOptions({ pluginStore, matcher: isSpeechPlugin })

const isSpeechPlugin = (record: PluginRecord): boolean =>
  hasPluginCategory(record, 'tts') ||
  Boolean(record.features?.includes('TTS')) ||
  [record.voices, record.voiceCloneVoices].some((voices) => Array.isArray(voices) && voices.length > 0)

/** Returns the plugin's voices. Custom voices come first if the plugin can clone. */
export const getVoiceOptionsForPlugin = (
  manifest: PluginRecord,
  customVoices: VoiceCloneAsset[],
  language: string,
): SpeechVoice[] => [
  ...(pluginSupportsCloneVoice(manifest) ? customVoices.map(mapVoiceCloneAssetToOption) : []),
  ...mapVoiceOptions(manifest.voices, language),
]
