// Calls the downloader plugin. The window gets the progress through the plugin's own events.
import { CodedError } from '../../../base/errors/coded-error'
import type { PluginInstance } from '../../../base/plugin/instance'
import { promiseWithTimeout } from '../../../base/timeout'
import { isRecord, messageOf } from '../../../base/values'
import type { DownloadedVideo, MediaAnalysis } from '../../../bridge/plugins'
import { readEncryptedPluginConfig, resolveProxyAgent } from '../../host'
import { callPluginInstances, loadConfiguredPlugin } from '../instances'
import { errorTextOf, requireSuccess } from '../instances/results'
import { getDownloaderProxyUrl } from './downloader-proxy'
import { cleanDownloadUrl, INVALID_URL, isUrlText } from './media-sites'

const PLUGIN_ID = 'Ytdlp'
const ANALYSIS_TIMEOUT_MS = 30_000

export interface VideoDownload {
  url: string
  /** The target folder. */
  destination: string
  /**
   * Passed to the plugin as it is, even when undefined.
   */
  filename?: string
  quality?: string
  uuid?: string
  signalId?: string
  thumbnail?: string
}

export interface SubtitleDownload {
  url: string
  outputDir: string
  lang?: string
  formats?: string[]
  uuid?: string
  signalId?: string
}

export type SubtitleResult =
  | { success: true; path: unknown; title: unknown; jsonSubs: unknown; pureTexts: unknown }
  | { success: false; error: string }

/**
 * The time limit covers only the plugin's analysis. Loading the plugin and resolving the proxy are
 * awaited before it starts, so a call can take longer than `timeoutMs`.
 */
export async function ytdlpAnalyze(url: string, timeoutMs = ANALYSIS_TIMEOUT_MS): Promise<MediaAnalysis> {
  if (!isUrlText(url)) throw new CodedError('addressInvalid', {}, { message: INVALID_URL })
  const plugin = await getYtdlpPlugin()
  // The plugin is loaded at run time, so the compiler can't promise that it has this method.
  if (typeof plugin.analyze !== 'function') throw new Error('Ytdlp plugin does not implement analyze()')
  const analysis = plugin.analyze(await sourceOptions(url))
  // The plugin defines the shape of this result, so it can't be checked here.
  return (await promiseWithTimeout(
    analysis,
    timeoutMs,
    `Request timed out after ${timeoutMs}ms`,
  )) as MediaAnalysis
}

export async function ytdlpDownloadVideo(download: VideoDownload): Promise<DownloadedVideo> {
  const { url, filename, destination, quality, uuid, signalId, thumbnail } = download
  if (!isUrlText(url)) throw new CodedError('addressInvalid', {}, { message: INVALID_URL })
  const source = await sourceOptions(url)
  const plugin = await getYtdlpPlugin()
  if (typeof plugin.downloadVideo !== 'function')
    throw new Error('Ytdlp plugin does not implement downloadVideo()')
  // The target folder goes to the plugin under two keys, `destination` and `outputPath`.
  const options = { ...source, filename, destination, outputPath: destination, quality, uuid, signalId }
  const answer = requireSuccess(await plugin.downloadVideo(options), 'mediaNotDownloaded')
  const path = pickDownloadedFilePath(answer)
  if (!path) throw new CodedError('downloadFailed', {}, { message: 'No download file generated' })
  // A thumbnail from the plugin wins over the caller's. The caller's is the fallback when the
  // answer is not a record or its thumbnail is not text.
  return { path, thumbnail: isRecord(answer) && isText(answer.thumbnail) ? answer.thumbnail : thumbnail }
}

/** Reports a failure in the result instead of throwing. */
export async function ytdlpDownloadSubtitles(download: SubtitleDownload): Promise<SubtitleResult> {
  // The default formats apply only when `formats` is undefined. An empty list is passed on as it
  // is.
  const { url, outputDir, lang, formats = ['vtt', 'srt'], uuid, signalId } = download
  if (!isUrlText(url)) return { success: false, error: 'Invalid URL' }
  if (!outputDir) return { success: false, error: 'No output directory specified' }
  // Loading the plugin and resolving the proxy can throw too, so both happen inside this block and
  // end up as a failed result.
  try {
    const plugin = await getYtdlpPlugin()
    // The plugin may offer the method under either name. The singular one is used when both exist.
    const operation = plugin.downloadSubtitle ?? plugin.downloadSubtitles
    if (typeof operation !== 'function')
      return { success: false, error: 'Ytdlp plugin does not implement subtitle download method' }
    const outputs = {
      outputPath: outputDir,
      lang,
      formats,
      uuid,
      signalId,
      generateJson: true,
      generateTxt: true,
    }
    // The method was taken off its object, so `call` restores `this`. Without it, a method that
    // uses the plugin's own state would break.
    const answer = await operation.call(plugin, { ...(await sourceOptions(url)), ...outputs })
    // An answer that is not a record counts as a failure here, whereas a video download also
    // accepts a bare path or a list.
    const result = isRecord(answer) ? answer : {}
    if (!result.success) return { success: false, error: errorTextOf(result) || 'Subtitle download failed' }
    const { path, data, title, jsonSubs, pureTexts } = result
    // `||` also skips an empty `path`, so `data` takes its place.
    return { success: true, path: path || data, title, jsonSubs, pureTexts }
  } catch (error) {
    return { success: false, error: messageOf(error) }
  }
}

/** Cancels on all instances of the plugin, because every download runs on its own instance. */
export async function cancelYtdlpDownload(uuid: string): Promise<void> {
  // An empty id does nothing, and instances without a `cancel` method are passed over.
  if (uuid) await callPluginInstances(PLUGIN_ID, (plugin) => plugin.cancel?.({ uuid }))
}

/** Returns a new instance for every call, with `ffmpegPath` and `getSystemProxyConfig` in its context. */
export const getYtdlpPlugin = async (): Promise<PluginInstance> =>
  loadConfiguredPlugin(PLUGIN_ID, { ...(await readEncryptedPluginConfig(PLUGIN_ID)) })

/**
 * For `{ data: ['a.vtt', 'b.mp4'] }` this returns 'b.mp4', and for a bare 'a.mp4' the text itself.
 * A textual `path` wins even when it is empty, which the video download then rejects as no file.
 */
export function pickDownloadedFilePath(answer: unknown): string | undefined {
  if (!isRecord(answer)) return lastText(answer)
  return isText(answer.path) ? answer.path : lastText(answer.data)
}

/**
 * The proxy is resolved again for every call, so no earlier result is reused.
 */
const sourceOptions = async (url: string) => ({
  url: cleanDownloadUrl(url),
  proxy: getDownloaderProxyUrl(await resolveProxyAgent()),
})

/**
 * TypeScript infers a type guard from this body. `lastText` and the thumbnail check need it to get
 * a string out of an unknown value.
 */
const isText = (value: unknown) => typeof value === 'string'

/**
 * Wrapping and flattening treats a single value and a list alike. Without any text in it, the
 * result is undefined.
 */
const lastText = (value: unknown): string | undefined => [value].flat().findLast(isText)
