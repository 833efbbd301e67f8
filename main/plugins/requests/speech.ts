// Requests for speech synthesis by a plugin. Earlier outputs are reused, and new ones are converted down to the
// requested sample rate.
import { rm } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { CodedError, failedReply, toRequestFailure } from '../../../base/errors/coded-error'
import type { PluginInstance } from '../../../base/plugin/instance'
import { textOf } from '../../../base/values'
import type { GeneratedSpeech, TTSGenerateReply, TTSGenerateRequest } from '../../../bridge/plugins'
import {
  appLogger,
  ensureFolder,
  getAppPaths,
  isPlainName,
  pathExists,
  type RequestGroup,
  requireName,
} from '../../host'
import { requireOutsideFile } from '../../library'
import type { AppWindow } from '../../platform'
import { convertToWav, mergeAudioSegments, probeAudioSampleRate, writeSilence } from '../audio'
import { callPluginInstances, loadConfiguredPlugin } from '../instances'
import { requireSuccess } from '../instances/results'
import { getPluginsConfig } from '../manager'
import { callOperation } from './operations'
import { progressPusher } from './progress'

const DEFAULT_FORMAT = 'wav'
/** Long enough to be heard as the end of a scene. */
const PAUSE_SECONDS = 2

/** The running merges of audio files by signal id. */
const runningJoins = new Map<string, AbortController>()

interface Speaker {
  plugin: PluginInstance
  /** The window that gets the progress. */
  win: AppWindow
}

export const speechRequests: RequestGroup = ({ window }) => ({
  async 'plugin.ttsGenerate'(pluginId, request): Promise<TTSGenerateReply> {
    // This stands outside the `try`, so a plugin that can't be loaded rejects the request instead
    // of giving a failure reply.
    const plugin = await loadConfiguredPlugin(pluginId)
    try {
      const refAudio = await checkSample(textOf(request.refAudio))
      // An empty sample spreads nothing, which leaves the field as the request had it.
      const checked = { ...request, ...(refAudio && { refAudio }) }
      // A ready-made sample of the plugin comes first. Only without one does `generate` look at
      // the cache or call the plugin.
      return (await findPluginOutput(pluginId, checked)) ?? (await generate({ plugin, win: window }, checked))
    } catch (error) {
      appLogger.error('tts-generate failed:', error, pluginId)
      return failedReply(toRequestFailure(error, 'speechFailed'))
    }
  },

  'plugin.ttsCancel'(pluginId, signalId) {
    appLogger.info('tts-cancel', { pluginId, signalId })
    return callPluginInstances(pluginId, (plugin) => callOperation(plugin, 'cancelProcess', signalId))
  },

  async 'plugin.ttsParagraphSynthesis'(paths, { fileName, fileFormat, signalId = '' }) {
    // A refused name throws before the merge is registered, so it leaves no entry in the map.
    const output = join(await ensureSpeechFolder(), audioFileName(fileName, fileFormat))
    const stop = new AbortController()
    runningJoins.set(signalId, stop)
    try {
      return await mergeAudioSegments(paths, output, stop.signal)
    } finally {
      // A later merge with the same id may have replaced the entry. Deleting it regardless would
      // leave that merge without a way to be cancelled.
      if (runningJoins.get(signalId) === stop) runningJoins.delete(signalId)
    }
  },

  async 'plugin.ttsPause'(fileName) {
    const output = join(await ensureSpeechFolder(), audioFileName(fileName, DEFAULT_FORMAT))
    await writeSilence(output, PAUSE_SECONDS)
    return output
  },

  async 'plugin.ttsCancelParagraphSynthesis'(signalId) {
    // An unknown or finished id has no effect. The entry is removed by the merge itself when it
    // ends.
    runningJoins.get(signalId)?.abort()
  },
})

/** The sample of a voice is sent to a service, and a task from somebody else can name any file. It may also be a name. */
async function checkSample(sample: string): Promise<string> {
  // A file URL has to become a path first, because `isAbsolute` would take it for a name and the
  // check would be skipped.
  const path = sample.startsWith('file:') ? fileURLToPath(sample) : sample
  return isAbsolute(path) ? requireOutsideFile(path) : sample
}

/** Throws when the plugin fails, or when its output is not an audio file. */
export async function runTtsGenerate(
  { plugin, win }: Speaker,
  request: TTSGenerateRequest,
): Promise<GeneratedSpeech> {
  const { signalId, newFile } = request
  appLogger.info('tts-generate start', { signalId })
  // The id comes last, so a report can't replace it.
  const onProgress = progressPusher(win, 'tts:progress', (report) => ({ ...report, signalId }))
  const path = requireSuccess(
    await callOperation(plugin, 'synthesize', { ...request, onProgress }),
    'speechFailed',
  )
  if (typeof path !== 'string' || !path) throw new CodedError('speechFailed', {})
  return { success: true, data: await limitSampleRate(path, request), newFile }
}

/** Looks for a ready-made sample, which plugins may have in the folder "temp" of their package. */
async function findPluginOutput(
  pluginId: string,
  { newFile, fileName, voice, speed, fileFormat = DEFAULT_FORMAT }: TTSGenerateRequest,
): Promise<GeneratedSpeech | undefined> {
  const pluginDir = (await getPluginsConfig()).get(pluginId)?.pluginDir
  // With the voice 'ann', the speed 1 and no file name or format, this gives 'ann_1.wav'.
  const name = `${fileName || `${voice}_${speed}`}.${fileFormat}`
  // A name that isn't plain just means that there is no sample. The error for it comes from
  // `generate`, which runs next.
  if (newFile || !pluginDir || !isPlainName(name)) return undefined
  const path = join(pluginDir, 'temp', name)
  return (await pathExists(path)) ? { success: true, data: path, newFile: false } : undefined
}

/**
 * With a file name the output path is known beforehand, so it can be looked up, cleared and
 * cleaned up after a failure. Without one the plugin chooses the path, and none of this applies.
 */
async function generate(speaker: Speaker, request: TTSGenerateRequest): Promise<GeneratedSpeech> {
  const { fileName, fileFormat, outputDir, useCache, newFile } = request
  // Checked before the plugin runs. Without a file name the format would otherwise be examined
  // only after the synthesis, and only if the rate has to be lowered.
  if (fileFormat) requireName(fileFormat)
  const speechFolder = await ensureSpeechFolder()
  if (!fileName) return runTtsGenerate(speaker, request)

  const outputPath = resolve(outputDir || speechFolder, audioFileName(fileName, fileFormat))
  if (useCache && (await pathExists(outputPath))) return { success: true, data: outputPath, newFile }
  await ensureFolder(dirname(outputPath))
  // An old file must not remain, or it could pass for the output of a plugin that wrote nothing.
  await rm(outputPath, { force: true })
  try {
    return await runTtsGenerate(speaker, { ...request, outputPath })
  } catch (error) {
    // The next request with `useCache` would return the incomplete file.
    await rm(outputPath, { force: true })
    throw error
  }
}

/**
 * Only lowers the rate: at 48,000 Hz a wish for 24,000 converts the file, while a wish for 48,000
 * or more returns it as it is. A missing rate becomes NaN, fails the comparison and also keeps the
 * file.
 */
async function limitSampleRate(path: string, request: TTSGenerateRequest): Promise<string> {
  const { fileName, fileFormat } = request
  const wantedRate = Number(request.sampleRate)
  // The probe runs even when no rate is wanted, because it is the step that fails for output that
  // isn't audio.
  const actualRate = await probeAudioSampleRate(path)
  if (!(wantedRate > 0) || actualRate <= wantedRate) return path

  // The base name keeps its extension, so own.wav becomes own.wav.wav beside the source. With a
  // file name the target can be the source itself.
  const target = resolve(dirname(path), audioFileName(fileName || basename(path), fileFormat))
  await convertToWav(path, target, wantedRate, fileFormat || DEFAULT_FORMAT)
  // When both paths are the same, the conversion has already replaced the source, and removing it
  // would delete the result.
  if (target !== resolve(path)) await rm(path)
  return target
}

/**
 * Ensures the folder on each call, so that callers can write at once even if the temporary files
 * were cleared in the meantime.
 */
async function ensureSpeechFolder(): Promise<string> {
  const folder = join(getAppPaths().temp.path, 'tts')
  await ensureFolder(folder)
  return folder
}

/**
 * Checks both parts, because a format such as 'wav/../../b' would lead out of the folder just as a
 * name could. An empty format counts as absent.
 */
const audioFileName = (name: string, format: string | undefined) =>
  `${requireName(name)}.${requireName(format || DEFAULT_FORMAT)}`
