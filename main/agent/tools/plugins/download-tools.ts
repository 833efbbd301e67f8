// The tools that use the downloader plugin.
import { z } from 'zod'
import { textOf } from '../../../../base/values'
import { createUuid } from '../../../host'
import { ytdlpAnalyze, ytdlpDownloadSubtitles, ytdlpDownloadVideo } from '../../../plugins'
import { optionalInteger, optionalText, requireText } from '../inputs'
import {
  downloadIdOf,
  isExplicitAbsoluteOutputDir,
  optionalPlainName,
  reportingEnd,
  requireWebAddress,
} from './download-input'
import { cancelAgentJobs, endWithTurn } from './jobs'
import { requirePluginSuccess } from './methods'
import { definePluginTool } from './plugin-tool'
import { findResultCover, findResultFile, importResult, NOT_IMPORTED } from './results'
import { sanitizeYtdlpInfoPayload } from './video-info'

/**
 * Checks the address, settles the output folder and only then starts the downloader. Downloads run
 * as jobs through `endWithTurn`, which stops them with the turn and remembers their `uuid`, and
 * the cancel tool finds them by it. The files of a finished download are added as temporary
 * outputs, and a video may also be imported. Fetching metadata isn't run as such a job, so the
 * cancel tool doesn't reach it.
 */
const DOWNLOADER = 'Ytdlp'

export const ytdlpInfo = definePluginTool({
  name: 'plugin.ytdlp_info',
  description: 'Get YouTube/video metadata with Ytdlp analyzer.',
  fallback: 'Failed to get ytdlp info',
  input: { url: z.string(), timeoutMs: optionalInteger(1000, 120_000) },
  async run(input) {
    const url = requireWebAddress(input.url)
    // A result that reports a failure must throw here, so that only a successful one is cleaned up
    // and returned as info.
    const info = requirePluginSuccess(await ytdlpAnalyze(url, input.timeoutMs))
    return { url, info: sanitizeYtdlpInfoPayload(info) }
  },
})

export const ytdlpVideo = definePluginTool({
  name: 'plugin.ytdlp_download_video',
  description: 'Download a video via Ytdlp. Returns local file path.',
  fallback: 'Failed to download video via ytdlp',
  input: {
    url: z.string(),
    filename: optionalText,
    outputDir: optionalText,
    uuid: optionalText,
    thumbnail: optionalText,
  },
  async run(input, files, context) {
    const url = requireWebAddress(input.url)
    const filename = optionalPlainName(input.filename)
    // Settled before the folder, which is chosen with it. The job and the notice to the window use
    // the same id, and it is returned so that the model can cancel by it.
    const uuid = downloadIdOf(input.uuid, context)
    const thumbnail = textOf((await files.checked({ thumbnail: input.thumbnail })).thumbnail) || undefined
    const outputDir = await files.downloadFolder(input.outputDir, uuid)
    // Comes after the checks, so a refused name or address stops the call first, and before the
    // download, which needs its folder.
    await files.makeFolders()
    const download = { url, filename, destination: outputDir, uuid, thumbnail }
    // The notice wraps the whole job, so the window also hears of an end when the turn was stopped
    // before the plugin was called.
    const result = await reportingEnd(uuid, context, () =>
      endWithTurn(DOWNLOADER, download, context, ytdlpDownloadVideo),
    )
    await files.addTemporaryOutputs(await findResultFile(result), await findResultCover(result))
    // Tests what the model passed, not the folder that was chosen from it. `/media/films` skips
    // the import, while `films` or no folder at all doesn't.
    const skippedAutoImport = isExplicitAbsoluteOutputDir(input.outputDir)
    const imported = skippedAutoImport ? NOT_IMPORTED : await importResult(result, filename ?? '', context)
    return { uuid, outputDir, skippedAutoImport, result, ...imported }
  },
})

export const ytdlpSubtitles = definePluginTool({
  name: 'plugin.ytdlp_download_subtitles',
  description: 'Download subtitles via Ytdlp.',
  fallback: 'Failed to download subtitles via ytdlp',
  input: {
    url: z.string(),
    outputDir: optionalText,
    lang: optionalText,
    formats: z.array(z.string()).optional(),
  },
  async run({ lang, formats, ...input }, files, context) {
    const url = requireWebAddress(input.url)
    // This tool takes no `uuid`, so a fresh id keeps the suggested folder names of two calls
    // apart.
    const outputDir = await files.downloadFolder(input.outputDir, `subtitles-${createUuid()}`)
    await files.makeFolders()
    const download = { url, outputDir, lang: textOf(lang) || undefined, formats }
    // The options hold no `uuid`, so `endWithTurn` uses its own job id for it. Stopping the turn
    // still cancels the job, but no end is reported to the window from here.
    const result = await endWithTurn(DOWNLOADER, download, context, ytdlpDownloadSubtitles)
    await files.addTemporaryOutputs(await findResultFile(result))
    return { success: result.success, outputDir, result }
  },
})

export const ytdlpCancel = definePluginTool({
  name: 'plugin.ytdlp_cancel',
  description: 'Cancel a Ytdlp download task by uuid.',
  fallback: 'Failed to cancel ytdlp task',
  input: { uuid: z.string() },
  async run(input) {
    const uuid = requireText(input.uuid, 'uuid')
    // Cancels each running job of the agent that has this `uuid`. When none has it, for instance
    // because the download is over, nothing happens and the tool returns as usual.
    await cancelAgentJobs(DOWNLOADER, uuid)
    return { uuid }
  },
})
