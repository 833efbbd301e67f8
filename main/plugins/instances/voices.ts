// Finds the reference sample of a voice for speech plugins.
import { pathToFileURL } from 'node:url'
import type { VoiceInfo } from '../../../base/plugin/context'
import { isRecord, textOf } from '../../../base/values'
import type { InstalledPlugin } from '../../../bridge/plugins'
import { appLogger, inside, pathExists } from '../../host'
import { readVoiceAssets } from '../../library'
import { readManifest } from '../manager/manifest'

const TTS_VOICE_CLONE_ASSET_VALUE_PREFIX = 'sivu_'
/** The only plugin whose package may contain samples of its voices. */
const SAMPLED_PLUGIN_ID = 'Qwen3TTS'

interface VoiceSample {
  filePath: string
  refText: string
}

/** Returns the sample of a voice, or `audioUrl: null` without one. Never throws. */
export async function getVoiceInfoByValue(plugin: InstalledPlugin, voice: string): Promise<VoiceInfo> {
  const value = textOf(voice)
  let sample = await getVoiceInfoByValueFromManifest(value).catch(logged('getVoiceInfoByValueFromManifest'))
  if (!sample && value && plugin.pluginId === SAMPLED_PLUGIN_ID)
    sample = await getQwen3BuiltinVoiceInfo(plugin, value).catch(logged('getQwen3BuiltinVoiceInfo'))
  return sample
    ? { audioUrl: pathToFileURL(sample.filePath).href, refText: sample.refText }
    : { audioUrl: null }
}

async function getVoiceInfoByValueFromManifest(value: string): Promise<VoiceSample | null> {
  if (!value.startsWith(TTS_VOICE_CLONE_ASSET_VALUE_PREFIX)) return null
  const id = value.slice(TTS_VOICE_CLONE_ASSET_VALUE_PREFIX.length).trim()
  const asset = (await readVoiceAssets()).find((one) => id && isRecord(one) && textOf(one.id) === id)
  return asset ? existingSample(textOf(asset.filePath), asset.refText) : null
}

async function getQwen3BuiltinVoiceInfo(
  { pluginDir, version }: InstalledPlugin,
  value: string,
): Promise<VoiceSample | null> {
  const { voices } = await readManifest(pluginDir, version)
  const voice = voices?.find((one) => one.value.trim() === value)
  return voice ? existingSample(inside(pluginDir, `engine/voices/${value}.wav`), voice.refText) : null
}

const existingSample = async (filePath: string | undefined, refText: unknown) =>
  filePath && (await pathExists(filePath)) ? { filePath, refText: textOf(refText) } : null

const logged = (lookup: string) => (error: unknown) => {
  appLogger.error(`PluginManager: ${lookup} failed:`, error)
  return null
}
