import type { PluginContext } from '../../../base/plugin/context'
import type { AiServices } from '../../../base/plugin/host-tools'
import type { InstalledPlugin } from '../../../bridge/plugins'
import type { OpenRecord } from '../../../bridge/records'
import {
  ffmpeg,
  ffmpegPath,
  ffprobePath,
  getSystemProxyConfig,
  readSetting,
  resolveLibrary,
  runProcess,
  sevenZipPath,
  startProcess,
} from '../../host'
import { recognizeImage } from '../../ocr'
import type { AppWindow } from '../../platform'
import { downloadModel, getWhisperModelPath } from '../downloads'
import { createEventEmitter } from './events'
import { secretsOf } from './secrets'
import { getVoiceInfoByValue } from './voices'

/**
 * Creates the argument for a plugin's `getInstance`. The host's members come last, so that no setting can replace
 * them.
 */
export const createPluginContext = (
  { window, aiServices }: { window: AppWindow; aiServices: AiServices },
  plugin: InstalledPlugin,
  configuration: OpenRecord,
  pluginDataDir: string,
): PluginContext => ({
  ...configuration,
  pluginDataDir,
  ffmpeg,
  ffmpegPath,
  ffprobePath,
  path7za: sevenZipPath,
  eventEmitter: createEventEmitter(window, plugin.pluginId, secretsOf(configuration)),
  getSystemProxyConfig,
  getVoiceInfoByValue: (value) => getVoiceInfoByValue(plugin, value),
  getWhisperModelPath,
  downloadModel,
  resolveLibrary,
  getLanguage: () => readSetting('language') || 'en',
  recognizeImage,
  aiServices,
  startProcess,
  runProcess,
})
