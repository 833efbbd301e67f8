// Requests that download audio and video from media sites with the downloader plugin.
import { join } from 'node:path'
import { CodedError, failedReply, toSentError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { MediaDownloadReply, MediaDownloadRequest } from '../../../bridge/plugins'
import { appLogger, createUuid, ensureFolder, entryOf, getAppPaths, type Handlers } from '../../host'
import { sanitizeFileName } from '../../library'
import { cancelYtdlpDownload, INVALID_URL, isUrlText, ytdlpAnalyze, ytdlpDownloadVideo } from '../downloads'

/**
 * The handlers turn errors into replies with `success: false`, so the window needs no handling of
 * its own for a rejected request.
 */
export const mediaDownloadRequests = {
  async 'plugin.getYtdlpDownloadInfo'(url) {
    // An invalid address is answered here, before the plugin is involved.
    if (!isUrlText(url)) {
      appLogger.error('[dl] get-ytdlp-download-info: Invalid URL provided:', url)
      return {
        success: false,
        error: toSentError(new CodedError('addressInvalid', {}, { message: INVALID_URL })),
      }
    }
    try {
      return { success: true, data: await ytdlpAnalyze(url) }
    } catch (error) {
      appLogger.error('[dl] get-ytdlp-download-info failed:', error)
      return { success: false, error: toSentError(error) }
    }
  },

  'plugin.ytdlpDownloadVideo': downloadVideo,

  async 'plugin.ytdlpCancelDownload'(uuid) {
    // Without an id there is no telling which download to stop, so an empty one is refused.
    if (!uuid) return { success: false, error: 'uuid is required' }
    try {
      await cancelYtdlpDownload(uuid)
      return { success: true }
    } catch (error) {
      appLogger.error('[dl] ytdlp-cancel-download failed:', error)
      return failedReply(error)
    }
  },
} satisfies Handlers

async function downloadVideo(request: MediaDownloadRequest): Promise<MediaDownloadReply> {
  const { url, localFilename, thumbnail } = request
  // The id names the download's folder and is also what a later cancel request refers to. An empty
  // id is replaced like a missing one.
  const uuid = request.uuid || createUuid()
  appLogger.info('[ytdlp-trace][ipc:download:start]', { taskId: uuid, url, localFilename })
  // This check comes before the folder is made, so a bad address leaves nothing on the disk.
  if (!isUrlText(url))
    return {
      success: false,
      error: toSentError(new CodedError('addressInvalid', {}, { message: INVALID_URL })),
    }
  try {
    // The id comes from the request and becomes a folder name. One such as `..` must not lead out
    // of the `ytdlp` folder, and the error for it becomes a reply because this stands inside the
    // `try`.
    const destination = entryOf(join(getAppPaths().temp.path, 'ytdlp'), uuid)
    await ensureFolder(destination)
    // The name comes from the title of a web page, so it may contain characters that a file name can't.
    const filename = textOf(localFilename) ? sanitizeFileName(textOf(localFilename)) : undefined
    // By now the name is a single file name: `../a/b` has become `-a-b`. It is undefined if the
    // request gave none.
    return { success: true, data: await ytdlpDownloadVideo({ url, filename, destination, uuid, thumbnail }) }
  } catch (error) {
    appLogger.error('ytdlp-download-video onError', error)
    return failedReply(error)
  }
}
