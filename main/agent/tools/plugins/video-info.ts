// Reduces the downloader's information about videos to what a model needs.
import { summarizeMediaInfo, summarizeSubtitleTracks } from '../../../../base/media-info'
import { isRecord } from '../../../../base/values'
import { normalizePluginValue } from './installed'

export const isDownloader = (pluginId: string): boolean => normalizePluginValue(pluginId).includes('ytdlp')

/** `name` is the name of a function or of a declared operation. */
export function sanitizeYtdlpToolResult(pluginId: string, name: string, result: unknown): unknown {
  if (!isDownloader(pluginId)) return result
  const call = normalizePluginValue(name)
  if (call === 'video.info' || call === 'analyze') return sanitizeYtdlpInfoPayload(result)
  const listsSubtitles = call === 'subtitle.list' || call === 'getsubtitleslist'
  if (!listsSubtitles || !isRecord(result) || !isRecord(result.data)) return result
  const subtitles = summarizeSubtitleTracks(result.data.subtitles)
  return {
    ...result,
    data: { subtitles, automaticCaptions: summarizeSubtitleTracks(result.data.automaticCaptions) },
  }
}

export const sanitizeYtdlpInfoPayload = (info: unknown): unknown =>
  isRecord(info) ? summarizeMediaInfo(info) : info
